// The program and the files of its package (src/platform/browser_package.cpp), each as soon as it is wanted. The build writes `listed`
// above this text: the program, all files in the order of the first visit, and the packs in which the first ones come (first_visit.txt).
const Package = (() => {
  const WANTED = 0, SOON = 1, AHEAD = 2, START = 0, MAP = 1, KITCHEN = 2, NEXT = 3, SOUNDS = 4;
  // A line for each file: its name, size and checksum, and where the page itself shows it, if it does. A line for each folder above those
  // that lie in it.
  function read(lines) {
    let folder = '';
    return lines.trim().split('\n').flatMap(line => {
      const [name, size, checksum, shownAt] = line.split(' ');
      if (size) return {name: folder + name, size: +size, checksum, shownAt};
      folder = name;
      return [];
    });
  }
  const files = read(listed.files);
  const addressOf = ({name, checksum, shownAt}) => shownAt ?? `files/${name.slice(name.lastIndexOf('/') + 1)}.${checksum}.bin`;
  const numbers = new Map(files.map(({name}, i) => [name, i]));
  const folders = new Set(files.flatMap(({name}) => [...name.matchAll(/\//g)].map(({index}) => name.slice(0, index))));
  const got = [], lost = new Set(), deliveries = [];  // by the number of the file
  // What comes with a pack that is just being looked for, or can wait until the packs are here: sounds.
  const later = new Set([...files.keys()].filter(i => files[i].name.endsWith('.mp3')));
  // The program comes packed, and is kept unpacked under an address of its own.
  const [packedAddress, packedSize, packedSum, programSize] = listed.program, programAddress = `game.${packedSum}.wasm`;
  const asProgram = bytes => new Response(bytes, {headers: {'Content-Type': 'application/wasm'}});
  const sizeOf = those => those.reduce((sum, {size}) => sum + size, 0);
  let playing = false;

  function want(i, rank) {
    if (deliveries[i]) return Deliveries.hurry(deliveries[i], rank);
    deliveries[i] = Deliveries.bring(addressOf(files[i]), [files[i]], rank, (_, bytes) => got[i] = bytes);
    const patience = i < listed.packs[START][1] ? Infinity : 10000, asked = performance.now();
    deliveries[i].insists = async () => await insist() && performance.now() - asked < patience;
    deliveries[i].ended.then(isHere => isHere || miss(i));
  }
  async function miss(i) {
    if (deliveries[i].rank < AHEAD) await followHost();
    lost.add(i);
  }

  const firstOf = (packs, number) => packs.slice(0, number).reduce((sum, [, count]) => sum + count, 0);
  // What an earlier version has left here: its first files, by their checksums.
  async function findOld() {
    const shelf = await Deliveries.shelf, old = await (await shelf?.match('listed'))?.json(), found = new Map();
    for (const [number, [address, count]] of old?.packs.entries() ?? []) {
      const pack = await (await shelf.match(address))?.arrayBuffer();
      let at = 0;
      for (const {size, checksum} of pack ? read(old.files).slice(firstOf(old.packs, number)).slice(0, count) : []) {
        found.set(checksum, new Uint8Array(pack, at, size));
        at += size;
      }
    }
    return found;
  }
  let old = null;

  // Most of a pack may be here: then the rest comes file by file.
  async function bringPack(number, rank) {
    const [address, count] = listed.packs[number], first = firstOf(listed.packs, number), those = files.slice(first, first + count);
    those.forEach((_, i) => later.add(first + i));
    const shelf = await Deliveries.shelf, isHere = await shelf?.match(address).catch(() => null);
    const known = isHere ? new Map() : await (old ??= findOld().catch(() => new Map()));
    const missing = those.filter(({checksum}) => !known.has(checksum));
    those.forEach((_, i) => later.delete(first + i));
    if (2 * sizeOf(missing) > sizeOf(those)) {
      const pack = Deliveries.bring(address, those, rank, (i, bytes) => got[first + i] = bytes);
      those.forEach((_, i) => deliveries[first + i] ??= pack);
      if (await pack.ended) return;
      those.forEach((_, i) => delete deliveries[first + i]);
    }
    those.forEach(({checksum}, i) => got[first + i] ??= known.get(checksum));
    await Promise.all(those.map((_, i) => got[first + i] || (want(first + i, rank), deliveries[first + i].ended)));
    if (those.every((_, i) => got[first + i]))
      await shelf?.put(address, new Response(new Blob(got.slice(first, first + count)))).catch(() => {});  // a full disk costs only time
  }
  // Into the browser's keeping, one by one. Fonts are for letters that few players ever see.
  async function bringTheRest() {
    for (const [i, {name}] of files.entries()) {
      if (got[i] || deliveries[i] || name.startsWith('fonts/')) continue;
      want(i, AHEAD);
      await deliveries[i].ended;
      if (deliveries[i].rank < AHEAD) continue;
      lost.delete(i);  // whoever wants it asks again, and may find another version
      delete got[i];
      delete deliveries[i];
    }
  }

  const version = document.currentScript.src;
  const isPage = text => /package\.[\da-f]{8}\.js/.test(text);  // and not somebody's who sells the line
  const isOurs = page => page.includes(version.slice(version.lastIndexOf('/') + 1));
  // Whether the host has another version of the page by now. Once for each version, so that no page loads itself for ever.
  async function isReplaced() {
    try {
      const answer = await fetch(location.pathname, {cache: 'no-cache'});
      const text = await answer.text();
      if (!answer.ok || !isPage(text) || isOurs(text)) return false;
      const known = sessionStorage.getItem('replaced') === version;
      sessionStorage.setItem('replaced', version);
      return !known;
    } catch {
      return false;
    }
  }
  let following = null;  // whoever misses something waits for the new version
  const followHost = () => following ??= (async () => {
    if (!await isReplaced()) return following = null;
    await Package.mayReload();
    location.reload();
    await new Promise(() => {});  // nothing more happens here
  })();
  // Without its first files the game can't begin. A host that is just being updated has them soon; the map is worth a moment.
  async function insist() {
    if (!playing) await followHost();
    return !playing;
  }
  // What the page itself needs to open without a line stays here, too, and what earlier versions have left goes.
  async function tidy() {
    const shelf = await Deliveries.shelf;
    if (!shelf) return;
    const whole = address => new URL(address, location).href, page = whole(location.pathname);
    const needed = new Set(['listed', programAddress, ...listed.packs.map(([address]) => address), ...files.map(addressOf)].map(whole));
    const own = [page];  // its texts name each other
    for (const address of own) {
      const answer = await (address === page ? fetch(page, {cache: 'no-cache'}) : bringOwn(address));
      const text = /\.(wasm|webp|png)$/.test(address) ? '' : await answer.clone().text();
      if (address === page && !(answer.ok && isOurs(text))) return;  // the next visit does it
      await shelf.put(address, new Response(answer.body, answer));  // one that was redirected couldn't open the page
      for (const [name] of text.matchAll(/[\w-]+\.[\da-f]{8}\.(?!bin)\w+/g))
        if (!needed.has(whole(name))) needed.add(whole(name)) && own.push(whole(name));
    }
    await shelf.put('listed', new Response(JSON.stringify(listed)));
    for (const {url} of await shelf.keys())
      if (!needed.has(url) && url !== page) await shelf.delete(url);
  }
  // What lies on the shelf is never asked for again, so it has to be right.
  async function bringOwn(address) {
    for (const cache of ['force-cache', 'reload']) {
      const answer = await fetch(address, {cache}), bytes = new Uint8Array(await answer.clone().arrayBuffer());
      if (answer.ok && Deliveries.isRight(bytes, address.split('.').at(-2))) return answer;
    }
    throw new Error(`${address} isn't right`);
  }

  // Some hosts let browsers show a page that they have kept. With worker.js that can't happen.
  const serviceWorker = (() => {
    try {
      return navigator.serviceWorker;
    } catch {  // this page may keep nothing
    }
  })();

  // The program as an earlier visit has left it. What a browser has compiled of it, it keeps only where worker.js has sent it.
  async function compileKept() {
    const kept = await (await Deliveries.shelf)?.match(programAddress);
    return kept && WebAssembly.compileStreaming(serviceWorker?.controller ? fetch(programAddress) : kept);
  }
  let program = null;
  async function compileComing() {
    let unpacker = lzmaUnpacker(programSize), fed = 0;
    program = Deliveries.bring(packedAddress, [{size: packedSize, checksum: packedSum}], WANTED);
    program.insists = insist;
    const stream = new ReadableStream({
      start(control) {
        program.moved = () => {
          if (program.at <= fed) return;
          control.enqueue(unpacker.take(program.bytes.subarray(fed, fed = program.at), fed === packedSize));
          if (fed === packedSize) control.close();
        };
      },
      cancel: () => program.moved = () => {},  // something else came in its place
    });
    const compiled = WebAssembly.compileStreaming(asProgram(stream)).catch(() => null);
    await program.ended;
    let result = !program.wasDamaged && await compiled;
    if (!result) {
      unpacker = lzmaUnpacker(programSize);
      unpacker.take(program.bytes, true);
      result = await WebAssembly.compile(unpacker.output);
    }
    program.bytes = null;
    const shelf = await Deliveries.shelf;
    shelf?.put(programAddress, asProgram(unpacker.output)).catch(() => {});  // a full disk costs only time
    return result;
  }
  const compiled = compileKept().catch(() => null).then(kept => kept ?? compileComing());
  async function bringShown() {
    const shown = [...files.keys()].filter(i => files[i].shownAt);
    shown.forEach(i => want(i, WANTED));
    await Promise.all(shown.map(i => deliveries[i].ended));
  }
  const start = Promise.all([bringPack(START, WANTED), bringShown()]), map = bringPack(MAP, SOON);
  const kitchen = map.then(() => bringPack(KITCHEN, SOON));  // while the game builds the map
  // Who comes back has more of the map, and may have no line.
  const isKept = async address => Boolean(await (await Deliveries.shelf)?.match(address));
  const next = isKept(listed.packs[NEXT][0]).catch(() => false).then(is => is && bringPack(NEXT, SOON).then(() => true));
  if (!serviceWorker?.controller) isReplaced().then(is => is && !playing && location.reload());

  return {
    // For the page. The program may begin when `start` has ended.
    start, compiled,
    async mayReload() {},  // the page may put a function here: it ends when nobody loses what he is doing
    loaded() {  // the share of what it needs until then
      const those = files.slice(0, listed.packs[START][1]);
      return ((program?.at ?? 0) + sizeOf(those.filter((_, i) => got[i]))) / (packedSize + sizeOf(those));
    },
    async mapShows() {
      playing = true;
      await kitchen;
      await bringPack(SOUNDS, SOON);
      await next || await bringPack(NEXT, SOON);
      later.clear();
      await tidy().catch(error => console.warn(`The next visit tidies up: ${error}`));
      serviceWorker?.register('worker.js').catch(error => console.warn(`The page needs a line to open: ${error}`));
      if (!navigator.connection?.saveData) await bringTheRest();
    },

    // Where a script of the program lies unpacked: not every host packs them. Nothing where the browser can't do it, either.
    async unpackedAddress(name) {
      const bytes = got[numbers.get(name)];
      if (!self.DecompressionStream || !bytes) return null;
      const script = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'));
      return URL.createObjectURL(await new Response(script, {headers: {'Content-Type': 'text/javascript'}}).blob());
    },

    // For the program: files go by their number.
    find: name => numbers.get(name) ?? -1,
    isFolder: name => folders.has(name) ? 1 : 0,
    // Whether it can be taken, or can't be had at all. Who wants it asks for it by that, again and again.
    here(i, wants) {
      if (got[i] || lost.has(i)) return 1;
      if (wants && !later.has(i)) want(i, files[i].name.endsWith('.mp3') ? AHEAD : WANTED);
      return 0;
    },
    // Its size, or -1. Who can't wait holds up the page.
    now(i) {
      if (got[i]) return got[i].length;
      const request = new XMLHttpRequest();
      request.open('GET', addressOf(files[i]), false);
      request.overrideMimeType('text/plain; charset=x-user-defined');
      try {
        request.send();
      } catch {
        return -1;
      }
      const bytes = Uint8Array.from(request.responseText, letter => letter.charCodeAt(0));
      if (request.status !== 200 || !Deliveries.isRight(bytes, files[i].checksum)) return -1;
      console.warn(`The page has waited for ${files[i].name}`);
      return (got[i] = bytes).length;
    },
    take: (i, to) => HEAPU8.set(got[i], to),
    bytes: i => got[i],  // for browser/pictures.js
  };
})();
