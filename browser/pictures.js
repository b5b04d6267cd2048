// Pictures of the package are unpacked by a worker of the page (unpack.js), as that takes longer than a frame: one after the other, since
// their pixels take much memory. The worker gives its own back when there is nothing to do.
const Pictures = (() => {
  const untilIdle = 3000, untilForgotten = 10000, untilTriedAgain = 1000;  // milliseconds
  const mostAhead = 16e6;                          // bytes that the game hasn't taken yet
  const NEVER = -1;
  let worker = null, running = null, ending = 0;
  const waiting = [], done = new Map();

  // Compiled once for all workers: each goes on as fast as the last one has ended.
  async function compile() {
    try {
      const answer = await fetch('unpack.wasm');
      return await WebAssembly.compile(await answer.arrayBuffer());
    } catch {
      await new Promise(done => setTimeout(done, untilTriedAgain));
      return compile();
    }
  }
  const program = compile();

  function begin() {
    worker = new Worker('unpack.js');
    worker.onmessage = ({data: {file, pixels}}) => {
      done.set(file, {pixels, size: pixels?.length ?? NEVER, asked: performance.now()});
      forgetLater(file);
      running = null;
      next();
    };
    worker.onerror = ({message}) => {
      console.warn(`Pictures wait for another worker: ${message || 'this one didn\'t come'}`);
      if (running) waiting.push(running);
      worker = worker.terminate() ?? null;
      running = {};  // nothing begins meanwhile
      setTimeout(() => {
        running = null;
        next();
      }, untilTriedAgain);
    };
  }
  async function next() {
    clearTimeout(ending);
    if (running || [...done.values()].reduce((sum, {size}) => sum + size, 0) > mostAhead) return;
    if (!waiting.length) {
      ending = setTimeout(() => worker = worker?.terminate(), untilIdle);
      return;
    }
    if (!worker) begin();
    const one = running = waiting.shift(), code = await program;
    if (running !== one) return;  // the worker has failed meanwhile
    const bytes = Package.bytes(one.file).slice();  // it may be a part of something larger
    worker.postMessage({...one, code, bytes}, [bytes.buffer]);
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
      if (!Package.bytes(file)) return 1;  // it can't be had: the game will find out
      if (running?.file !== file && !waiting.some(one => one.file === file)) {
        waiting.push({file, half});
        next();
      }
      return 0;
    },
    // In bytes; 0 while it isn't here, -1 when it can't be had.
    size: file => done.get(file)?.size ?? (file < 0 || Package.here(file, 0) && !Package.bytes(file) ? NEVER : 0),
    take(file, to) {
      HEAPU8.set(done.get(file).pixels, to);
      forget(file);
    },
  };
})();
