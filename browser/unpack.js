// The worker that unpacks pictures: a message brings a file, the answer has its pixels as the graphics card takes them.
const nothing = new Proxy({}, {get: () => () => 0});  // the program asks the system for nothing
const program = fetch('unpack.wasm')
  .then(answer => answer.arrayBuffer())
  .then(code => WebAssembly.instantiate(code, {env: nothing, wasi_snapshot_preview1: nothing}))
  .then(({instance: {exports}}) => (exports._initialize(), exports));

onmessage = async ({data: {file, half, bytes}}) => {
  try {
    const {memory, malloc, free, unpack} = await program;
    const place = malloc(bytes.length);
    new Uint8Array(memory.buffer, place, bytes.length).set(bytes);
    const picture = unpack(place, bytes.length, half);
    free(place);
    if (!picture) return postMessage({file, pixels: null});
    const [width, height, start] = new Uint32Array(memory.buffer, picture, 3);
    const pixels = new Uint8Array(memory.buffer, start, width * height * 4).slice();
    postMessage({file, pixels}, [pixels.buffer]);
  } catch (error) {
    setTimeout(() => { throw error; });  // the page hears of it
  }
};
