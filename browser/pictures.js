// Pictures of the package are unpacked by a worker of the page (unpack.js), as that takes longer than a frame: one after the other, since
// their pixels take much memory. The worker gives its own back when there is nothing to do.
const Pictures = (() => {
  const untilIdle = 3000, untilForgotten = 10000, untilTriedAgain = 10000;  // milliseconds
  const mostAhead = 16e6;                          // bytes that the game hasn't taken yet
  let worker = null, broken = false, running = null, ending = 0;
  const waiting = [], done = new Map();

  function begin() {
    worker = new Worker('unpack.js');
    worker.onmessage = ({data: {file, pixels}}) => {
      done.set(file, {pixels, size: pixels?.length ?? 0, asked: performance.now()});  // without pixels it is damaged: the game will say so
      forgetLater(file);
      running = null;
      next();
    };
    worker.onerror = ({message}) => {
      console.warn(`The game unpacks its pictures itself for a while: ${message || 'the worker didn\'t come'}`);
      worker = running = worker.terminate() ?? null;
      waiting.length = 0;
      broken = true;
      setTimeout(() => broken = false, untilTriedAgain);
    };
  }
  function next() {
    clearTimeout(ending);
    if (running || [...done.values()].reduce((sum, {size}) => sum + size, 0) > mostAhead) return;
    if (!waiting.length) {
      ending = setTimeout(() => worker = worker?.terminate(), untilIdle);
      return;
    }
    if (!worker) begin();
    running = waiting.shift();
    const bytes = Package.bytes(running.file).slice();  // it may be a part of something larger
    worker.postMessage({...running, bytes}, [bytes.buffer]);
  }
  function forget(file) {
    done.delete(file);
    next();
  }
  // Once nobody asks for it any more. The timer knows only its number: what the game has taken meanwhile must go.
  function forgetLater(file) {
    setTimeout(() => {
      if (done.has(file)) performance.now() - done.get(file).asked > untilForgotten ? forget(file) : forgetLater(file);
    }, untilForgotten);
  }

  // The stage is 2048 units wide and at least 1152 high, and pictures have two pixels for each.
  const [short, long] = [screen.width, screen.height].sort((a, b) => a - b);
  const pixelsPerUnit = Math.min(long / 2048, short / 1152) * devicePixelRatio;

  begin();  // it has come by the time that the program wants it

  return {
    half: pixelsPerUnit < 1.1 ? 1 : 0,  // the screen shows no more than every second pixel

    // Whether the game can have it now. Asks for it.
    here(file, half) {
      const picture = done.get(file);
      if (picture) picture.asked = performance.now();
      if (file < 0 || picture) return 1;
      if (!Package.here(file, 1)) return 0;
      if (broken || !Package.bytes(file)) return 1;  // or it can't be had: the game will find out
      if (running?.file !== file && !waiting.some(one => one.file === file)) {
        waiting.push({file, half});
        next();
      }
      return 0;
    },
    size: file => done.get(file)?.size ?? 0,
    take(file, to) {
      HEAPU8.set(done.get(file).pixels, to);
      forget(file);
    },
  };
})();
