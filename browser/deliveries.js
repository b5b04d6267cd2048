// Brings what lies at addresses that hold a checksum, `name.0123abcd.bin`. Such a thing never changes: once it has come, the browser keeps
// it, whatever the host says about its age. A line may break or crawl: a delivery goes on where it was, and nothing cut or damaged is used.
const Deliveries = (() => {
  const second = 1000, hangs = 15 * second, keepsPart = 10 * second;
  const atOnce = [6, 3, 1], longestPause = [5 * second, 30 * second, 30 * second];  // by rank. 0: somebody waits for it
  // Over plain http a browser has only its ordinary cache.
  const shelf = (async () => self.caches?.open('zestoria'))().catch(() => null);  // some refuse already to name it
  const isAskedFor = address => Boolean(self.document) && !address.endsWith('.bin');  // worker.js looks there itself then
  const find = async address => isAskedFor(address) ? null : (await (await shelf)?.match(address))?.arrayBuffer();
  const gone = why => Object.assign(new Error(why), {isGone: true});  // the host doesn't have it
  const underWay = new Set();
  let resumes = false, broken = false, letGo = null;

  // CRC-32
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
    size; bytes = null; type = '';
    kept = null;          // ends when the browser has it for good
    at = 0;               // the end of what is here
    #next = 0; #from = 0;  // the piece that comes now
    #running = null; #rests = false; #alarm = 0; #pause = 0; #vain = 0; #damages = 0; #damaged = false; #packed = false;
    #receives = false;     // from the host
    #interrupted = false;  // since somebody waits for something else
    #asksHost = false;     // and not the browser, which keeps errors, too

    // `pieces` lie there one after the other, each with its size and checksum. `arrived` gets each as soon as all of it is here. `moved` is
    // called whenever something has come. Where the host doesn't have it, or only something else, `insists` tells whether to try again.
    // `ended` tells whether all of it is in `bytes`.
    constructor(address, pieces, rank, arrived = () => {}) {
      Object.assign(this, {address, pieces, rank, arrived, moved() {}, insists: async () => false});
      this.size = pieces.reduce((sum, {size}) => sum + size, 0);
      this.ended = new Promise(end => this.end = end);
    }
    get isReady() { return !this.#rests; }
    get isRunning() { return this.#running !== null; }
    get isAwaited() { return this.#receives && this.rank < 2; }
    get wasDamaged() { return this.#damaged; }
    get answer() { return new Response(this.bytes.subarray(0, this.at), {headers: {'Content-Type': this.type}}); }
    interrupt() {
      this.#interrupted = true;
      this.#running?.abort();
    }
    standBack() {  // until it is woken
      if (this.at && !resumes) return;  // all of it would come anew
      this.#rests = true;
      this.interrupt();
    }
    wake() {
      clearTimeout(this.#alarm);
      this.#rests = false;
      start();
    }

    async run() {
      const stop = this.#running = new AbortController();
      let before = this.at;
      this.#interrupted = false;
      try {
        const kept = this.at || this.#asksHost ? null : await find(this.address).catch(() => null);
        if (kept) this.#take(new Uint8Array(kept));  // all of it, or what had come when a visit ended
        before = this.at;
        if (!this.#isWhole) await this.#receive(stop);
        this.#finish(true);
      } catch (error) {
        if (!this.#interrupted) await this.#fail(error, before);
      }
      this.#running = null;
      start();
    }
    async #fail(error, before) {
      if (error.isGone && this.at > before) this.#dropPiece();  // a page of the host lies in it
      const isInVain = error.isDamaged ? this.#damages > 1 : error.isGone && this.#asksHost;
      if (isInVain && !await this.insists(error)) return this.#finish(false);
      this.#vain = this.at <= before ? this.#vain + 1 : 0;
      if (this.rank === 2 && this.#vain > 3) return this.#finish(false);  // nobody waits for it, but others may come behind it
      this.#asksHost = this.at <= before;  // nothing came: the browser may have kept an error
      this.#rest(error);
    }
    get #isWhole() { return this.#next === this.pieces.length; }
    #finish(isHere) {
      underWay.delete(this);
      this.end(isHere);
    }
    #rest(error) {
      console.warn(`${this.address}: ${error.message}`);
      this.#pause = Math.min(2 * this.#pause || second / 2, longestPause[this.rank]);
      this.#rests = true;  // for good on a page that has been left: it has no clock, and must not ask for ever
      this.#alarm = setTimeout(() => this.wake(), this.#pause);
      if (this.rank === 0 && this.#pause > second) tellBroken(true);
    }

    async #receive(stop) {
      let watch, isPage = false, keepsNext = Date.now() + keepsPart;
      const before = this.at;
      const lives = () => {
        clearTimeout(watch);
        watch = setTimeout(() => stop.abort(new Error('nothing came for a while')), hangs);
      };
      lives();
      this.#receives = true;
      shareLine();
      try {
        // The rest of something packed would come unpacked, which takes longer than all of it.
        const headers = this.at && !this.#packed ? {Range: `bytes=${this.at}-`} : {};
        const answer = await fetch(this.address, {signal: stop.signal, cache: this.#asksHost ? 'reload' : 'force-cache', headers});
        if (answer.status === 416) throw this.#dropPiece();
        if ([403, 404, 410].includes(answer.status)) throw gone(answer.status);  // some hosts say that it is forbidden
        if (!answer.ok) throw new Error(answer.status);
        this.#packed = answer.headers.has('Content-Encoding');
        resumes ||= answer.headers.get('Accept-Ranges') === 'bytes';
        this.type = answer.headers.get('Content-Type') ?? '';
        isPage = this.type.startsWith('text/html');
        let known = answer.status === 206 ? 0 : this.at;
        const reader = answer.body.getReader();
        for (let part; !(part = await reader.read()).done;) {
          lives();
          if (!isPage) tellBroken(false);
          this.#take(part.value.subarray(known));
          known = Math.max(0, known - part.value.length);
          if (isPage || Date.now() < keepsNext) continue;
          this.#keep();
          keepsNext = Date.now() + keepsPart;
        }
        if (this.#isWhole) return this.#keep();
        if (this.at > before) throw new Error('cut short');
        throw before && !isPage ? this.#dropPiece() : gone('nothing came');  // what the host has may be shorter
      } catch (error) {
        throw isPage ? gone('a page of the host stood in its place') : error;
      } finally {
        clearTimeout(watch);
        this.#receives = false;
      }
    }
    #keep() {
      const {answer} = this;
      this.kept = Promise.all([shelf, this.kept?.catch(() => {})]).then(([shelf]) => shelf?.put(this.address, answer));
      this.kept.catch(() => {});  // a full disk costs only time
    }
    #take(part) {
      this.bytes ??= new Uint8Array(this.size);
      if (this.at + part.length > this.size) throw this.#dropPiece();
      this.bytes.set(part, this.at);
      this.at += part.length;
      while (!this.#isWhole && this.#from + this.pieces[this.#next].size <= this.at) this.#endPiece();
      this.moved();
    }
    #endPiece() {
      const {size, checksum} = this.pieces[this.#next], piece = this.bytes.subarray(this.#from, this.#from + size);
      if (!isRight(piece, checksum)) throw this.#dropPiece();
      this.#from += size;
      this.arrived(this.#next++, piece);
    }
    #dropPiece() {  // it comes anew
      this.#damaged ||= this.at > this.#from;
      ++this.#damages;
      this.at = this.#from;
      return Object.assign(new Error('damaged'), {isDamaged: true});
    }
  }

  // What somebody waits for overtakes all else. What is under way is interrupted only if the host can resume it.
  function start() {
    const ready = [...underWay].filter(delivery => delivery.isReady), running = ready.filter(delivery => delivery.isRunning);
    const rank = Math.min(...ready.map(delivery => delivery.rank));
    if (resumes) running.filter(delivery => delivery.rank > rank).forEach(delivery => delivery.interrupt());
    ready.filter(delivery => !delivery.isRunning && delivery.rank === rank)
        .slice(0, Math.max(0, atOnce[rank] - running.length)).forEach(delivery => delivery.run());
    shareLine();
  }
  // Takes the line away from worker.js as long as somebody here waits for the host. The browser gives it back if this page ends.
  function shareLine() {
    const isAwaited = [...underWay].some(delivery => delivery.isAwaited);
    if (isAwaited === Boolean(letGo)) return;
    if (letGo) return letGo = letGo();
    const end = new Promise(done => letGo = done);
    self.navigator?.locks?.request('line', {steal: true}, () => end).catch(() => {});  // another page may take it, too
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
