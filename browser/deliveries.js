// Brings what lies at addresses that hold a checksum, `name.0123abcd.bin`. Such a thing never changes: once it has come, the browser keeps
// it, whatever the host says about its age. A line may break or crawl: a delivery goes on where it was, and nothing cut or damaged is used.
const Deliveries = (() => {
  const second = 1000, hangs = 15 * second;
  const atOnce = [6, 3, 1], longestPause = [5 * second, 30 * second, 30 * second];  // by rank. 0: somebody waits for it
  // Over plain http a browser has only its ordinary cache.
  const shelf = (async () => self.caches?.open('zestoria'))().catch(() => null);  // some refuse already to name it
  const find = async address => (await (await shelf)?.match(address))?.arrayBuffer();
  const CUT = 416, gone = [403, 404, 410, CUT];  // some hosts say that what they don't have is forbidden
  const underWay = new Set();
  let resumes = false, broken = false;

  const table = new Int32Array(256).map((_, value) => {
    for (let bit = 0; bit < 8; ++bit) value = value & 1 ? value >>> 1 ^ 0xedb88320 : value >>> 1;
    return value;
  });
  function isRight(bytes, checksum) {
    let sum = -1;
    for (let i = 0; i < bytes.length; ++i) sum = sum >>> 8 ^ table[(sum ^ bytes[i]) & 255];
    return ~sum >>> 0 === parseInt(checksum, 16);
  }

  class Delivery {
    size; bytes = null;
    at = 0;               // the end of what is here
    #next = 0; #from = 0;  // the piece that comes now
    #running = null; #pause = 0; #rests = 0; #damaged = false; #packed = false;
    #asksHost = false;     // and not the browser, which keeps errors, too

    // `pieces` lie there one after the other, each with its size and checksum. `arrived` gets each as soon as all of it is here. `moved` is
    // called with each bit. `ended` tells whether all of it is in `bytes`, or the host doesn't have it and `insists` gives it up.
    constructor(address, pieces, rank, arrived = () => {}) {
      Object.assign(this, {address, pieces, rank, arrived, moved() {}, insists: async () => false});
      this.size = pieces.reduce((sum, {size}) => sum + size, 0);
      this.ended = new Promise(end => this.end = end);
    }
    get isReady() { return !this.#rests; }
    get isRunning() { return this.#running !== null; }
    get wasDamaged() { return this.#damaged; }
    interrupt() { this.#running.abort(); }
    wake() {
      clearTimeout(this.#rests);
      this.#rests = 0;
      start();
    }

    async run() {
      const stop = this.#running = new AbortController(), before = this.at;
      try {
        const kept = this.at || this.#asksHost ? null : await find(this.address).catch(() => null);
        if (kept) this.#take(new Uint8Array(kept));
        if (!this.#isWhole) await this.#receive(stop);
        this.#finish(true);
      } catch (error) {
        const isGone = gone.includes(error.status) && !stop.signal.aborted;
        if (isGone && this.at > before) this.#dropPiece();
        if (isGone && this.#asksHost && !await this.insists()) this.#finish(false);
        else if (!stop.signal.aborted || stop.hangs) {
          this.#asksHost = this.at <= before;
          this.#rest(error);
        }
      }
      this.#running = null;
      start();
    }
    get #isWhole() { return this.#next === this.pieces.length; }
    #finish(isHere) {
      underWay.delete(this);
      this.end(isHere);
    }
    #rest(error) {
      console.warn(`${this.address}: ${error.message}`);
      this.#pause = Math.min(2 * this.#pause || second / 2, longestPause[this.rank]);
      this.#rests = setTimeout(() => this.wake(), this.#pause) || -1;  // a page that has been left has no clock: it would ask for ever
      if (this.rank === 0 && this.#pause > second) tellBroken(true);
    }

    async #receive(stop) {
      let watch, isPage = false;
      const before = this.at;
      const lives = () => {
        clearTimeout(watch);
        watch = setTimeout(() => stop.abort(stop.hangs = true), hangs);
      };
      lives();
      try {
        // The rest of something packed would come unpacked, which takes longer than all of it.
        const headers = this.at && !this.#packed ? {Range: `bytes=${this.at}-`} : {};
        const answer = await fetch(this.address, {signal: stop.signal, cache: this.#asksHost ? 'reload' : 'force-cache', headers});
        if (!answer.ok) throw Object.assign(new Error(answer.status), {status: answer.status});
        this.#packed = answer.headers.has('Content-Encoding');
        resumes ||= answer.headers.get('Accept-Ranges') === 'bytes';
        isPage = answer.headers.get('Content-Type')?.startsWith('text/html');
        let known = answer.status === 206 ? 0 : this.at;
        const reader = answer.body.getReader();
        for (let part; !(part = await reader.read()).done;) {
          lives();
          if (!isPage) tellBroken(false);
          this.#take(part.value.subarray(known));
          known = Math.max(0, known - part.value.length);
        }
        if (!this.#isWhole) throw Object.assign(new Error('cut short'), {status: this.at > before ? 0 : CUT});
      } catch (error) {
        throw isPage ? Object.assign(error, {status: 404}) : error;  // a host's own page stood in place of the file
      } finally {
        clearTimeout(watch);
      }
      const kept = await shelf;
      kept?.put(this.address, new Response(this.bytes)).catch(() => {});  // a full disk costs only time
    }
    #take(part) {
      this.bytes ??= new Uint8Array(this.size);
      if (this.at + part.length > this.size) this.#beginPieceAnew();
      this.bytes.set(part, this.at);
      this.at += part.length;
      for (let size; !this.#isWhole && this.#from + (size = this.pieces[this.#next].size) <= this.at; ++this.#next) {
        const piece = this.bytes.subarray(this.#from, this.#from + size);
        if (!isRight(piece, this.pieces[this.#next].checksum)) this.#beginPieceAnew();
        this.#from += size;
        this.arrived(this.#next, piece);
      }
      this.moved();
    }
    #beginPieceAnew() {
      this.#dropPiece();
      throw new Error('damaged');
    }
    #dropPiece() {
      this.#damaged ||= this.at > this.#from;
      this.at = this.#from;
    }
  }

  // Whom somebody waits for overtakes the others. They go on later, if the host can resume.
  function start() {
    const ready = [...underWay].filter(delivery => delivery.isReady), running = ready.filter(delivery => delivery.isRunning);
    const rank = Math.min(...ready.map(delivery => delivery.rank));
    if (resumes) running.filter(delivery => delivery.rank > rank).forEach(delivery => delivery.interrupt());
    ready.filter(delivery => !delivery.isRunning && delivery.rank === rank)
        .slice(0, Math.max(0, atOnce[rank] - running.length)).forEach(delivery => delivery.run());
  }
  function tellBroken(now) {
    if (broken !== now) Deliveries.heardOffline(broken = now);
  }
  addEventListener('online', () => underWay.forEach(delivery => delivery.wake()));

  return {
    shelf,  // where the browser keeps things for good, if it does
    isRight,
    heardOffline() {},  // the page may put a function here: it hears whether somebody waits in vain
    bring(...what) {
      const delivery = new Delivery(...what);
      underWay.add(delivery);
      start();
      return delivery;
    },
    hurry(delivery, rank) {
      if (rank >= delivery.rank) return;
      delivery.rank = rank;
      delivery.wake();
    },
  };
})();
