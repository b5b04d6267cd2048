// Unpacks pictures: in a worker of the page, or in the page itself while it has none. `code` is the program for that (unpack.cpp), and the
// answer has the pixels as the graphics card takes them. No damaged file comes here, so what fails lacks memory.
const unpack = (() => {
  const nothing = new Proxy({}, {get: () => () => 0});  // the program asks the system for nothing
  let program = null;

  return async ({code, bytes, half}) => {
    if (!program) {
      program = (await WebAssembly.instantiate(code, {env: nothing, wasi_snapshot_preview1: nothing})).exports;
      program._initialize();
    }
    const {memory, malloc, free, unpack} = program, place = malloc(bytes.length);
    if (!place) throw new Error('too little memory');
    new Uint8Array(memory.buffer, place, bytes.length).set(bytes);
    const picture = unpack(place, bytes.length, half);
    free(place);
    if (!picture) throw new Error('too little memory');
    const [width, height, start] = new Uint32Array(memory.buffer, picture, 3);
    return new Uint8Array(memory.buffer, start, width * height * 4).slice();
  };
})();

if (!self.document)
  onmessage = async ({data}) => {
    try {
      const pixels = await unpack(data);
      postMessage(pixels, [pixels.buffer]);
    } catch (error) {
      setTimeout(() => { throw error; });  // the page hears of it
    }
  };
