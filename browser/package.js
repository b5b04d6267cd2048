// Brings the files of the package (src/platform/browser_package.cpp) and the program. The build puts `listed` above this text: all files, and
// the packs that the first visit needs, each made of many files.
//
// A name holds the checksum of what it stands for. So what has come once is right for ever, whatever the host says about its age, and
// files of two versions can't meet. Browsers keep it for pages that came over https; for others it lies in their ordinary cache.
const Package = (() => {
  const {files, packs, program} = listed;  // [name, size, checksum]; [address, how many files], in the order of the files; [address, size, checksum]
  const WANTED = 0, SOUND = 1, AHEAD = 2;   // who waits longest goes last
  const atOnce = [6, 3, 1];
  const hangs = 15000, longestPause = 30000;  // milliseconds
  const shelfName = 'zestoria';
  const shelf = self.caches ? caches.open(shelfName).catch(() => null) : Promise.resolve(null);

  const numbers = new Map(files.map(([name], i) => [name, i]));
  const folders = new Set(files.map(([name]) => name.slice(0, name.lastIndexOf('/'))));
  const got = [], lost = new Set(), jobs = new Set(), jobOf = [];
  let mapShows = false, resumes = false, offline = false;
  const listeners = {progress() {}, offline() {}};

  const table = new Int32Array(256).map((_, i) => {
    for (let bit = 0; bit < 8; ++bit) i = i & 1 ? i >>> 1 ^ 0xedb88320 : i >>> 1;
    return i;
  });
  function isRight(bytes, checksum) {
    let sum = -1;
    for (let i = 0; i < bytes.length; ++i) sum = sum >>> 8 ^ table[(sum ^ bytes[i]) & 255];
    return (~sum >>> 0) === parseInt(checksum, 16);
  }
  const addressOf = ([name, , checksum]) => `files/${name.slice(name.lastIndexOf('/') + 1)}.${checksum}.bin`;

  // A job brings one address: `pieces` are [size, checksum] of what lies in it, and `arrived` is called with each.
  function add(address, pieces, rank, arrived) {
    const size = pieces.reduce((sum, piece) => sum + piece[0], 0);
    const job = {address, pieces, rank, arrived, size, bytes: null, at: 0, checked: 0, next: 0, pause: 0, rests: 0, running: null, heard() {}};
    job.done = new Promise(done => job.end = done);
    jobs.add(job);
    return job;
  }
  function ask(i, rank) {
    const [, size, checksum] = files[i];
    jobOf[i] = add(addressOf(files[i]), [[size, checksum]], rank, (_, bytes) => got[i] = bytes);
    start();
  }

  // What somebody waits for overtakes the rest: that stops where it is, if the host can go on from there.
  function start() {
    const now = performance.now(), ready = [...jobs].filter(job => job.running || job.rests <= now);
    const rank = Math.min(...ready.map(job => job.rank));
    if (rank > WANTED && !mapShows) return;
    let free = atOnce[rank];
    for (const job of ready)
      if (job.running && job.rank > rank && resumes) job.running.abort();
      else if (job.running) --free;
    for (const job of ready)
      if (!job.running && job.rank === rank && free-- > 0) run(job);
  }
  async function run(job) {
    const stop = job.running = new AbortController();
    try {
      if (job.at === 0) await takeFromShelf(job);
      if (job.next < job.pieces.length) await receive(job, stop);
      jobs.delete(job);
      job.end(job.bytes);
      tell(false);
    } catch (error) {
      if (error.status >= 400 && error.status < 500) {
        jobs.delete(job);
        job.end(null);
        isOutdated(job);
      } else if (!stop.signal.aborted || stop.hung) {
        job.pause = Math.min(2 * job.pause || 500, longestPause);
        job.rests = performance.now() + job.pause;
        setTimeout(start, job.pause + 1);
        if (job.rank === WANTED && job.pause > 500) tell(true);
      }
    }
    job.running = null;
    start();
  }
  function tell(now) {
    if (offline !== now) listeners.offline(offline = now);
  }
  addEventListener('online', () => {
    for (const job of jobs) job.rests = job.pause = 0;
    start();
  });

  async function takeFromShelf(job) {
    const kept = await (await shelf)?.match(job.address);
    if (kept) take(job, new Uint8Array(await kept.arrayBuffer()));
  }
  // Goes on where it was interrupted.
  async function receive(job, stop) {
    let watch;
    const alive = () => {
      clearTimeout(watch);
      watch = setTimeout(() => stop.abort(stop.hung = true), hangs);
    };
    alive();
    try {
      const answer = await fetch(job.address, {
        signal: stop.signal,
        cache: job.damaged ? 'reload' : 'force-cache',
        headers: job.at ? {Range: `bytes=${job.at}-`} : {},
      });
      if (!answer.ok) throw Object.assign(new Error(job.address), {status: answer.status});
      resumes ||= answer.status === 206 || answer.headers.get('Accept-Ranges') === 'bytes' && !answer.headers.get('Content-Encoding');
      let skip = answer.status === 206 ? 0 : job.at;  // the host began anew
      const reader = answer.body.getReader();
      for (let part; !(part = await reader.read()).done;) {
        alive();
        const fresh = part.value.subarray(Math.min(skip, part.value.length));
        skip -= part.value.length - fresh.length;
        take(job, fresh);
      }
      if (job.next < job.pieces.length) throw new Error(`${job.address} was cut short`);
    } finally {
      clearTimeout(watch);
    }
    const kept = await shelf;
    if (kept) kept.put(job.address, new Response(job.bytes)).catch(() => {});  // a full disk only costs time
  }
  // Each piece counts once its last byte is here and its checksum is right.
  function take(job, part) {
    job.bytes ||= new Uint8Array(job.size);
    if (job.at + part.length > job.size) damaged(job);
    job.bytes.set(part, job.at);
    job.at += part.length;
    for (; job.next < job.pieces.length && job.checked + job.pieces[job.next][0] <= job.at; ++job.next) {
      const [size, checksum] = job.pieces[job.next], piece = job.bytes.subarray(job.checked, job.checked + size);
      if (!isRight(piece, checksum)) damaged(job);
      job.checked += size;
      job.arrived(job.next, piece);
    }
    job.heard();
    listeners.progress();
  }
  function damaged(job) {
    job.at = job.checked;
    job.damaged = true;
    throw new Error(`${job.address} is damaged`);
  }

  // The host has another version now, and what this one lacks is gone.
  async function isOutdated(job) {}

  return {
    find: name => numbers.get(name) ?? -1,
    isFolder: name => folders.has(name) ? 1 : 0,
    // Whether it can be taken, or can't be had at all. Who wants it asks for it by that.
    here(i, wants) {
      if (got[i] || lost.has(i)) return 1;
      return 0;
    },
  };
})();
