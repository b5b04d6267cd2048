// Pictures of the package are unpacked by a worker of the page (unpack.js), as that takes longer than a frame: one after the other, since
// their pixels take much memory. The worker gives its own back when there is nothing to do.
const Pictures = (() => {
  const untilIdle = 3000;  // milliseconds
  let worker = null, broken = false, running = null, ending = 0;
  const waiting = [], done = new Map();  // pixels that the game hasn't taken yet

  function begin() {
    worker = new Worker('unpack.js');
    worker.onmessage = ({data: {file, pixels}}) => {
      done.set(file, pixels);  // none when it is damaged: the game will say so
      setTimeout(() => done.get(file) === pixels && forget(file), untilIdle);  // nobody wants it any more
      running = null;
      next();
    };
    worker.onerror = ({message}) => {
      console.warn(`The game unpacks its pictures itself: ${message || 'there is no worker'}`);
      broken = true;
    };
  }
  function next() {
    clearTimeout(ending);
    if (running || done.size > 1) return;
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

  // The stage is 2048 units wide and at least 1152 high, and pictures have two pixels for each.
  const [short, long] = [screen.width, screen.height].sort((a, b) => a - b);
  const pixelsPerUnit = Math.min(long / 2048, short / 1152) * devicePixelRatio;

  return {
    half: pixelsPerUnit < 1.1 ? 1 : 0,  // the screen shows no more than every second pixel

    // Whether the game can have it now. Asks for it.
    here(file, half) {
      if (file < 0 || done.has(file)) return 1;
      if (!Package.here(file, 1)) return 0;
      if (broken || !Package.bytes(file)) return 1;  // or it can't be had: the game will find out
      if (running?.file !== file && !waiting.some(one => one.file === file)) {
        waiting.push({file, half});
        next();
      }
      return 0;
    },
    size: file => done.get(file)?.length ?? 0,
    take(file, to) {
      HEAPU8.set(done.get(file), to);
      forget(file);
    },
  };
})();
