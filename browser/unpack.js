// The worker that unpacks pictures: a message brings the program and a file, the answer has its pixels as the graphics card takes them.
const nothing = new Proxy({}, {get: () => () => 0});  // the program asks the system for nothing
let program = null;

function begin(code) {
  program = new WebAssembly.Instance(code, {env: nothing, wasi_snapshot_preview1: nothing}).exports;
  program._initialize();
}

onmessage = ({data: {code, file, half, bytes}}) => {
  if (!program) begin(code);
  const {memory, malloc, free, unpack} = program, place = malloc(bytes.length);
  new Uint8Array(memory.buffer, place, bytes.length).set(bytes);
  const picture = unpack(place, bytes.length, half);
  free(place);
  if (!picture) return postMessage({file, pixels: null});
  const [width, height, start] = new Uint32Array(memory.buffer, picture, 3);
  const pixels = new Uint8Array(memory.buffer, start, width * height * 4).slice();
  postMessage({file, pixels}, [pixels.buffer]);
};
