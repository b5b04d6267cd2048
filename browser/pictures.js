// Pictures of the package are unpacked by a worker of the page (unpack.js), as that takes longer than a frame: one after the other, since
// their pixels take much memory. The worker gives its own back when there is nothing to do.
const Pictures = (() => {
  const untilIdle = 3000, untilTriedAgain = 10000;  // milliseconds
  const untilForgotten = 600, whileOthersWait = 30;  // turns of the game: a slow one comes back later for what it wants
  const mostAhead = 16e6;                            // bytes that the game hasn't taken yet
  let code = null, worker = null, broken = false, running = null, ending = 0, turns = 0;
  const waiting = [], done = new Map();

  function begin() {
    try {
      worker = new Worker('unpack.js');
      worker.onmessage = ({data}) => finish(data);
      worker.onerror = ({message}) => doWithout(message || 'it didn\'t come');
    } catch ({message}) {  // this page may have none
      doWithout(message);
    }
  }
  function doWithout(why) {
    console.warn(`The page unpacks pictures without a worker for a while: ${why}`);
    worker = worker?.terminate();
    broken = true;
    setTimeout(() => broken = false, untilTriedAgain);
    if (running) unpackHere();
  }
  function unpackHere() {
    unpack(running).then(finish, ({message}) => {
      console.warn(`A picture has to wait: ${message}`);  // until there is memory for it
      setTimeout(unpackHere, untilTriedAgain);
    });
  }
  function finish(pixels) {
    const {file} = running;
    done.set(file, {pixels, size: pixels.length, asked: turns});
    running = null;
    next();
  }
  const isFull = () => [...done.values()].reduce((sum, {size}) => sum + size, 0) > mostAhead;
  function next() {
    clearTimeout(ending);
    if (!code || running || isFull()) return;
    if (!waiting.length) {
      ending = setTimeout(() => worker = worker?.terminate(), untilIdle);
      return;
    }
    const one = waiting.shift(), bytes = Package.bytes(one.file);
    if (!bytes) return next();  // they have gone meanwhile: who still wants it asks for them again
    running = {...one, code, bytes: bytes.slice()};  // it may be a part of something larger
    if (broken) return unpackHere();
    if (!worker) begin();
    worker?.postMessage(running);
  }
  function forget(file) {
    done.delete(file);
    next();
  }

  // The stage is 2048 units wide and at least 1152 high, and pictures have two pixels for each.
  const [short, long] = [screen.width, screen.height].sort((a, b) => a - b);
  const pixelsPerUnit = Math.min(long / 2048, short / 1152) * devicePixelRatio;

  begin();  // it has come by the time that the program wants it

  return {
    // Forgets what nobody asks for any more, such as pictures of a popup that has closed before they came.
    turnEnded() {
      const patience = waiting.length && isFull() ? whileOthersWait : untilForgotten;
      ++turns;
      for (const [file, {asked}] of done)
        if (turns - asked > patience) forget(file);
    },

    half: pixelsPerUnit < 1.1 ? 1 : 0,  // the screen shows no more than every second pixel
    async unpackWith(program) {  // unpack.cpp, which the package has
      code = await WebAssembly.compile(program);
      next();
    },

    // Whether the game can have it now. Asks for it.
    here(file, half) {
      const picture = done.get(file);
      if (picture) picture.asked = turns;
      if (file < 0 || picture || Package.isLost(file)) return 1;  // the game will find out
      if (!Package.here(file, 1) || !Package.bytes(file)) return 0;
      if (running?.file !== file && !waiting.some(one => one.file === file)) {
        waiting.push({file, half});
        next();
      }
      return 0;
    },
    // In bytes; 0 while it isn't here, -1 when it can't be had.
    size: file => done.get(file)?.size ?? (file < 0 || Package.isLost(file) ? -1 : 0),
    take(file, to) {
      HEAPU8.set(done.get(file).pixels, to);
      forget(file);
    },
  };
})();
