// Opens the page at once, without asking anybody, and brings the next version behind it. At each visit the browser looks whether the host
// has another text here. It has one with each version: above this the build writes browser/deliveries.js, and `own`, the page's own files
// with their sizes.
const ownScript = 'package.js';

// What browser/package.js needs, in one version or another.
const listedIn = async (shelf, script) => JSON.parse(/const listed = (.*);/.exec(await (await shelf.match(script)).text())[1]);
const filesOf = ({files}) =>
  Array.from(files.matchAll(/^(\S+) (\d+) (\S+)/gm), ([, name, size, checksum]) => ({name, size: +size, checksum}));

async function bring(address, pieces) {
  const delivery = Deliveries.bring(address, pieces, 2);  // one after the other
  if (!await delivery.ended) throw new Error(`The host doesn't have ${address}`);
  await delivery.kept;
  return delivery.bytes;
}
// What the version before has in its packs, by checksums.
async function findOld(shelf) {
  const found = new Map(), page = await (await shelf.match('./')).text();
  for (const pack of (await listedIn(shelf, /package\.[\da-f]{8}\.js/.exec(page)[0])).packs) {
    const bytes = await (await shelf.match(pack.address)).arrayBuffer();
    let at = 0;
    for (const {size, checksum} of filesOf(pack)) {
      found.set(checksum, new Uint8Array(bytes, at, size));
      at += size;
    }
  }
  return found;
}
// Most of it may be here: then the rest comes file by file.
async function bringPack(shelf, pack, old) {
  if (await shelf.match(pack.address)) return;
  const files = filesOf(pack), missing = files.filter(({checksum}) => !old.has(checksum));
  const sizeOf = those => those.reduce((sum, {size}) => sum + size, 0);
  if (2 * sizeOf(missing) > sizeOf(files)) return bring(pack.address, files);
  for (const file of missing) old.set(file.checksum, await bring(`files/${file.name}.${file.checksum}.bin`, [file]));
  await shelf.put(pack.address, new Response(new Blob(files.map(({checksum}) => old.get(checksum)))));
}
// The host may have another one by now, or a page of its own there. It may also add to ours.
async function bringPage(shelf) {
  const answer = await fetch('./', {cache: 'no-cache', signal: AbortSignal.timeout?.(30000)}), text = await answer.text();
  if (!answer.ok || !text.slice(text.indexOf(ownScript)).includes('</script>')) throw new Error('The host has another page, or half of it');
  const headers = new Headers(answer.headers);
  headers.delete('Vary');  // it is for all requests
  await shelf.put('./', new Response(text, {headers}));
}
// What has come stays, so a broken line costs only time. With the page itself, which comes last, the version is whole.
async function bringAll() {
  const shelf = await Deliveries.shelf, old = await findOld(shelf).catch(() => new Map());
  for (const [address, size] of Object.entries(own)) await bring(address, [{size, checksum: address.split('.').at(-2)}]);
  const {program, packs} = await listedIn(shelf, ownScript);
  if (!await shelf.match(`game.${program.checksum}.wasm`)) await bring(program.address, [program]);
  for (const pack of packs) await bringPack(shelf, pack, old);
  await bringPage(shelf);
}
async function remove(isSpare) {
  const shelf = await Deliveries.shelf;
  for (const {url} of await shelf.keys())
    if (isSpare(url)) await shelf.delete(url);
}

addEventListener('install', event => event.waitUntil(bringAll().catch(async error => {
  if (error.name !== 'QuotaExceededError') throw error;
  await remove(() => true);  // there is no room for two versions
  await bringAll();
}).then(skipWaiting)));

// Names hold the checksums of what this version needs.
addEventListener('activate', event => event.waitUntil((async () => {
  const needed = Object.keys(own) + await (await (await Deliveries.shelf).match(ownScript)).text();
  await remove(url => !needed.includes(/\.([\da-f]{8})\.\w+$/.exec(url)?.[1] ?? ''));
})()));

addEventListener('fetch', event => {
  const {request} = event, address = request.url.replace(/[?#].*/, '');
  const find = async what => await (await Deliveries.shelf)?.match(what).catch(() => null) ?? fetch(request);
  if (request.mode === 'navigate' && address.replace(/index\.html$/, '') === registration.scope) {
    event.respondWith(find('./'));
    event.waitUntil(Deliveries.shelf.then(bringPage).catch(() => {}));  // as the host has it by now
  } else if (/\.[\da-f]{8}\.(?!bin)\w+$/.test(address)) event.respondWith(find(address));
});
