// Opens the page at once, without asking anybody, and brings the next version behind it. At each visit the browser looks whether the host
// has another text here. It has one with each version: above this the build writes browser/deliveries.js, and `own`, the page's own files
// with their sizes. All versions share one shelf, where './' is the page that opens next: so the worker before opens this one, too, and
// stays until no page of an earlier version is open.
const ownScript = 'package.js';

const scriptIn = page => /'(package\.[\da-f]{8}\.js)'.*<\/script>/s.exec(page)?.[1];  // none in half a page
const listedIn = script => JSON.parse(/const listed = (.*);/.exec(script)[1]);  // what browser/package.js needs
const filesIn = lines => Array.from(lines.matchAll(/^(\S+) (\d+) (\S+)$/gm), ([, name, size, checksum]) =>
  ({name, size: +size, checksum, address: `files/${name}.${checksum}.bin`}));
const textAt = async (shelf, address) => (await shelf.match(address))?.text();
const waiting = new Map();  // what finds no room beside the version before, until all of this one is here

async function bring(address, pieces) {
  const delivery = Deliveries.bring(address, pieces, 2), line = navigator.locks ?? {request: async (name, act) => act()};
  const end = () => {
    delivery.wake();
    return delivery.ended;
  };
  const share = () => {
    delivery.standBack();  // as long as the page has the line: somebody waits for something there
    return line.request('line', end).catch(share);
  };
  if (!await share()) throw new Error(`The host doesn't give ${address}`);
  await delivery.kept?.catch(() => waiting.set(address, delivery.answer));
  return delivery.bytes;
}
// What the version before has in its packs, by checksums.
async function findOld(shelf) {
  const found = new Map(), {packs} = listedIn(await textAt(shelf, scriptIn(await textAt(shelf, './'))));
  for (const {address, files} of packs) {
    const pack = await (await shelf.match(address)).arrayBuffer();
    let at = 0;
    for (const {size, checksum} of filesIn(files)) {
      const bytes = new Uint8Array(pack, at, size);
      if (Deliveries.isRight(bytes, checksum)) found.set(checksum, bytes);
      at += size;
    }
  }
  return found;
}
// Most of it may be here, or the host doesn't give it whole: then the rest comes file by file.
async function bringPack(shelf, {address, files}, old) {
  const pieces = filesIn(files), missing = pieces.filter(({checksum}) => !old.has(checksum));
  const sizeOf = those => those.reduce((sum, {size}) => sum + size, 0);
  if (2 * sizeOf(missing) > sizeOf(pieces) && await bring(address, pieces).catch(() => null)) return;
  for (const file of missing) old.set(file.checksum, await bring(file.address, [file]));
  const pack = new Response(new Blob(pieces.map(({checksum}) => old.get(checksum))));
  await shelf.put(address, pack.clone()).catch(() => waiting.set(address, pack));
}
// What he has seen of other files he sees in this version, too, if the host gives it. Without his language he would play in English.
async function bringSeen(shelf, files) {
  const kept = (await shelf.keys()).map(({url}) => url).join(), isText = ({name}) => name.startsWith('strings_');
  const textsIn = language => files.find(({name}) => name.startsWith(`strings_${language.slice(0, 2).toLowerCase()}_`));
  const own = textsIn(navigator.languages.find(one => /^en/i.test(one) || textsIn(one)) ?? 'en');  // the English ones have come already
  const seen = files.filter(file => (kept.includes(`/${file.name}.`) || file === own) && !kept.includes(file.address));
  for (const file of seen.filter(isText)) await bring(file.address, [file]);
  for (const file of seen)
    if (waiting.size || !isText(file) && !await bring(file.address, [file]).catch(() => null)) return;
}
// As the host has it by now, with what it adds. It may have another one, or a page of its own there.
async function findPage(findScript) {
  const ask = address => fetch(address, {cache: 'no-cache', signal: AbortSignal.timeout?.(30000)});
  let answer = await ask('./');
  if (!answer.ok) answer = await ask('index.html');  // some hosts have no page for a folder
  const text = await answer.text(), script = scriptIn(text);
  if (!answer.ok || !script || (await findScript() ?? script) !== script) throw new Error('The host has another page, or half of it');
  const headers = new Headers(answer.headers);
  headers.delete('Vary');  // it is for all requests
  headers.set('Found', Date.now());
  return new Response(text, {headers});
}
async function remove(shelf, isSpare) {
  for (const {url} of await shelf.keys())
    if (isSpare(url)) await shelf.delete(url);
}
// Names hold the checksums of what this version needs.
const isForeign = script => url => !(Object.keys(own) + script).includes(/\.([\da-f]{8})\.\w+$/.exec(url)?.[1] ?? '');

// What has come stays, so a broken line costs only time. With the page itself, which comes last, the version is whole.
addEventListener('install', event => event.waitUntil((async () => {
  const shelf = await Deliveries.shelf, old = await findOld(shelf).catch(() => new Map());
  const bringOwn = address => bring(address, [{size: own[address], checksum: address.split('.').at(-2)}]);
  const script = new TextDecoder().decode(await bringOwn(ownScript)), {program, packs, others} = listedIn(script);
  for (const address in own) await bringOwn(address).catch(() => {});  // no visit fails for a picture
  if (!await shelf.match(`game.${program.checksum}.wasm`)) await bring(program.address, [program]);
  for (const pack of packs) await bringPack(shelf, pack, old);
  await bringSeen(shelf, filesIn(others));
  const page = await findPage(() => ownScript);
  for (const isSpare of [url => /\/files\/(?!pack\.|game\.wasm|strings_)/.test(url), isForeign(script)]) {
    if (!waiting.size) break;
    await remove(shelf, isSpare);
    for (const [address, answer] of waiting) await shelf.put(address, answer.clone()).then(() => waiting.delete(address), () => {});
  }
  if (waiting.size) throw new Error('There is no room for this version');
  await shelf.put('./', page);
})()));

addEventListener('activate', () => Deliveries.shelf.then(async shelf => {
  if (!registration.installing) await remove(shelf, isForeign(await textAt(shelf, ownScript)));  // else the next one clears up
}));

// As the host has it by now. Whom it has sent elsewhere for a week goes there the next time: the site has moved.
async function look() {
  const shelf = await Deliveries.shelf, page = await findPage(async () => scriptIn(await textAt(shelf, './'))).catch(() => null);
  if (page) return shelf.put('./', page);
  const {headers} = await shelf.match('./'), {type} = await fetch('./', {cache: 'no-cache', redirect: 'manual'});
  if (type === 'opaqueredirect' && Date.now() - headers.get('Found') > 7 * 24 * 60 * 60 * 1000) await shelf.delete('./');
}

addEventListener('fetch', event => {
  const {request} = event, address = request.url.replace(/[?#].*/, '');
  const find = async what => await (await Deliveries.shelf)?.match(what).catch(() => null) ?? fetch(request);
  if (request.mode === 'navigate' && address.replace(/index\.html$/, '') === registration.scope) {
    event.respondWith(find('./'));
    event.waitUntil(look().catch(() => {}));
  } else if (request.cache !== 'reload' && /\.[\da-f]{8}\.(?!bin)\w+$/.test(address)) event.respondWith(find(address));
});
