// The program and the files of its package (src/platform/browser_package.cpp), each as soon as it is wanted. The build writes `listed`
// above this text: the program, the packs in which the first files come (first_visit.txt), and all other files.
const Package = (() => {
  const WANTED = 0, SOON = 1, AHEAD = 2;  // ranks

  // A line for each file: its name, size and checksum, and where the page itself shows it, if it does. A line for each folder above those
  // that lie in it.
  function read(lines) {
    let folder = '';
    return lines.trim().split('\n').flatMap(line => {
      const [name, size, checksum, shownAt] = line.split(' ');
      if (size) return {name: folder + name, size: +size, checksum, shownAt, address: shownAt ?? `files/${name}.${checksum}.bin`};
      folder = name;
      return [];
    });
  }
  const packs = listed.packs.map(({address, files}) => ({address, files: read(files)}));
  const [forStart, forMap, forKitchen, forNextLevels, sounds] = packs;
  // What becomes of each:
  //   bytes      once it is here
  //   delivery   which brings it, maybe with others
  //   isLost     it can't be had
  //   mayWait    nobody needs to ask for it yet: its pack is just being looked for, or it is a sound, and the packs aren't here
  const files = [...packs.flatMap(pack => pack.files), ...read(listed.others)];
  for (const file of files) file.mayWait = file.name.endsWith('.mp3');
  const numbers = new Map(files.map(({name}, i) => [name, i]));
  const folders = new Set(files.flatMap(({name}) => [...name.matchAll(/\//g)].map(({index}) => name.slice(0, index))));
  const sizeOf = those => those.reduce((sum, {size}) => sum + size, 0);
  let playing = false, isFull = false;

  // ---- Files

  // The host may have another version by now. Whoever misses something waits for it.
  let following = null;
  const followHost = () => following ??= (async () => {
    const other = await Versions.findOnHost();
    if (other?.version) {  // and not a page of somebody who sells the line
      await Package.momentToReload();
      await Versions.goOverTo(other);
    }
    following = null;
  })();

  // Gives whether it is here, once that is certain.
  function want(file, rank) {
    if (file.delivery) Deliveries.hurry(file.delivery, rank);
    else bringAlone(file, rank);
    return file.delivery.ended;
  }
  function bringAlone(file, rank) {
    const patience = forStart.files.includes(file) ? Infinity : 10000, asked = performance.now();
    file.delivery = Deliveries.bring(file.address, [file], rank, (_, bytes) => file.bytes = bytes);
    file.delivery.insists = async () => await insist() && performance.now() - asked < patience;
    file.delivery.ended.then(isHere => isHere || miss(file));
  }
  // Without its first files the game can't begin. A host that is just being updated has them soon; the map is worth a moment.
  async function insist() {
    if (!playing) await followHost();
    return !playing;
  }
  // A host may lose its old files before it has the new page: then the player would stay on a black map, unless somebody looks again.
  // It does so more and more seldom.
  let lookAgain = 0;
  function watchHost(pause) {
    lookAgain = setTimeout(() => followHost().then(() => watchHost(2 * pause)), pause);
  }
  async function miss(file) {
    if (!playing) await Versions.openKept();  // it is better than a map with holes
    await followHost();
    lookAgain || watchHost(15000);
    file.isLost = true;
  }

  // What an earlier version has left here: the files of its packs, by their checksums. `keep` has left its list, too.
  async function findOld() {
    const shelf = await Deliveries.shelf, old = await (await shelf?.match('listed'))?.json(), found = new Map();
    for (const {address, files} of old?.packs ?? []) {
      const pack = await (await shelf.match(address))?.arrayBuffer();
      let at = 0;
      for (const {size, checksum} of pack ? read(files) : []) {
        found.set(checksum, new Uint8Array(pack, at, size));
        at += size;
      }
    }
    return found;
  }
  let fromOldVersion = null;  // once it has been looked for

  // Most of a pack may be here: then the rest comes file by file.
  async function bringPack({address, files}, rank) {
    for (const file of files) file.mayWait = true;
    const shelf = await Deliveries.shelf, isKept = await shelf?.match(address).catch(() => null);
    const known = isKept ? new Map() : await (fromOldVersion ??= findOld().catch(() => new Map()));
    for (const file of files) file.mayWait = false;
    if (2 * sizeOf(files.filter(({checksum}) => !known.has(checksum))) > sizeOf(files)) {
      const pack = Deliveries.bring(address, files, rank, (i, bytes) => files[i].bytes = bytes);
      for (const file of files) file.delivery ??= pack;
      if (await pack.ended) return;  // else the host has lost it, and may still have its files
      for (const file of files) if (file.delivery === pack) file.delivery = null;
    }
    for (const file of files) file.bytes ??= known.get(file.checksum);
    await Promise.all(files.map(file => file.bytes || want(file, rank)));
  }
  // Into the browser's keeping, one by one. Fonts are for letters that few players ever see.
  async function bringTheRest() {
    const rest = files.filter(({bytes, name}) => !bytes && !name.startsWith('fonts/'));
    const {quota, usage} = await navigator.storage?.estimate() ?? {};
    if (quota - usage < 2 * sizeOf(rest)) return;  // progress needs room, too
    for (const file of rest) {
      if (isFull) return;
      if (!file.bytes && !file.delivery) await Deliveries.bring(file.address, [file], AHEAD).ended;
    }
  }

  // ---- The program, which comes packed, and is kept unpacked under an address of its own

  const {program} = listed, programAddress = `game.${program.checksum}.wasm`;
  const asProgram = bytes => new Response(bytes, {headers: {'Content-Type': 'application/wasm'}});
  const {serviceWorker} = Versions;

  // As an earlier visit has left it. What a browser has compiled of it, it keeps only where worker.js has sent it.
  async function compileKept() {
    const kept = await (await Deliveries.shelf)?.match(programAddress);
    return kept && WebAssembly.compileStreaming(serviceWorker?.controller ? fetch(programAddress) : kept);
  }
  let coming = null;          // the delivery that brings it
  let waitingProgram = null;  // until the browser has kept it
  async function compileComing() {
    let unpacker = lzmaUnpacker(program.unpackedSize), fed = 0;
    coming = Deliveries.bring(program.address, [program], WANTED);
    coming.insists = insist;
    const stream = new ReadableStream({
      start(control) {
        coming.moved = () => {
          if (coming.at <= fed) return;  // something damaged comes anew
          control.enqueue(unpacker.take(coming.bytes.subarray(fed, fed = coming.at), fed === program.size));
          if (fed === program.size) control.close();
        };
      },
      cancel: () => coming.moved = () => {},  // the browser has given up: what came is no program
    });
    const compiled = WebAssembly.compileStreaming(asProgram(stream)).catch(() => null);
    await coming.ended;
    let result = !coming.wasDamaged && await compiled;
    if (!result) {  // now that all of it is here and right
      unpacker = lzmaUnpacker(program.unpackedSize);
      unpacker.take(coming.bytes, true);
      result = await WebAssembly.compile(unpacker.output);
    }
    waitingProgram = unpacker.output;
    Deliveries.shelf.then(shelf => shelf?.put(programAddress, asProgram(waitingProgram))).then(() => waitingProgram = null, () => {});
    coming.bytes = unpacker = null;  // megabytes
    return result;
  }

  // ---- What the page needs to open without a line stays here. Only when it has all come, what earlier versions have left goes

  async function keep() {
    const shelf = await Deliveries.shelf, own = shelf && await bringPage();
    if (!own) return;  // the next visit does it
    const keepAll = async () => {
      for (const {address, files} of packs) {
        if (await shelf.match(address)) continue;
        if (!files.every(({bytes}) => bytes)) throw new Error(`${address} isn't whole`);
        await shelf.put(address, new Response(new Blob(files.map(({bytes}) => bytes))));
      }
      if (waitingProgram) await shelf.put(programAddress, asProgram(waitingProgram));
      await shelf.put('listed', new Response(JSON.stringify(listed)));
      for (const [address, answer] of [...own].reverse())  // the page itself comes last, and with it this version is the kept one
        await shelf.put(address, new Response(answer.clone().body, answer));  // one that was redirected couldn't open the page
    };
    const addresses = ['listed', programAddress, ...own.keys(), ...[...packs, ...files].map(({address}) => address)];
    const needed = new Set(addresses.map(address => new URL(address, location).href));
    const removeOthers = async () => {
      for (const {url} of await shelf.keys())
        if (!needed.has(url)) await shelf.delete(url);
    };
    await keepAll().catch(async error => {
      if (error.name !== 'QuotaExceededError') throw error;
      await removeOthers();  // there is no room for two versions
      await keepAll();
    });
    await removeOthers();
  }
  // The page, and all that its texts name: by their addresses. Nothing if the host has another version by now.
  async function bringPage() {
    const page = location.pathname, own = new Map([[page, await fetch(page, {cache: 'no-cache'})]]);
    for (const [address, answer] of own) {  // also those that are added meanwhile
      const text = /\.(wasm|webp|png)$/.test(address) ? '' : await answer.clone().text();
      if (address === page && !(answer.ok && Versions.isOurs(text))) return null;
      for (const [name] of text.matchAll(/[\w-]+\.[\da-f]{8}\.(?!bin)\w+/g))
        if (!own.has(name)) own.set(name, await bringOwn(name));
    }
    return own;
  }
  // What lies on the shelf is never asked for again, so it has to be right.
  async function bringOwn(address) {
    for (const cache of ['force-cache', 'reload']) {
      const answer = await fetch(address, {cache}), bytes = new Uint8Array(await answer.clone().arrayBuffer());
      if (answer.ok && Deliveries.isRight(bytes, address.split('.').at(-2))) return answer;
    }
    throw new Error(`${address} isn't right`);
  }

  // ---- The visit

  // Until the map shows, an earlier version is better than one that doesn't come.
  Deliveries.heardMore = () => Versions.otherwise(() => !playing && Deliveries.isAwaited() && Versions.openKept());
  const compiled = compileKept().catch(() => null).then(kept => kept ?? compileComing());
  const shown = files.filter(({shownAt}) => shownAt).map(file => want(file, WANTED));
  const start = Promise.all([bringPack(forStart, WANTED), ...shown]), map = bringPack(forMap, SOON);
  const kitchen = map.then(() => bringPack(forKitchen, SOON));  // while the game builds the map
  // Who comes back has more of the map, and may have no line.
  const isKept = async ({address}) => Boolean(await (await Deliveries.shelf)?.match(address));
  const nextLevels = isKept(forNextLevels).catch(() => false).then(is => is && bringPack(forNextLevels, SOON).then(() => true));
  // Some hosts let browsers show a page that they have kept. With worker.js that can't happen.
  if (!serviceWorker?.controller) Versions.findOnHost().then(other => other?.version && !playing && Versions.goOverTo(other));

  return {
    // For the page. The program may begin when `start` has ended.
    start, compiled,
    async momentToReload() {},  // the page may put a function here: it ends when nobody loses what he is doing
    loaded() {  // the share of what it needs until then
      const here = sizeOf(forStart.files.filter(({bytes}) => bytes)) + (coming?.at ?? 0);
      return here / (sizeOf(forStart.files) + program.size);
    },
    async mapShows() {
      playing = true;
      await kitchen;
      await bringPack(sounds, SOON);
      await nextLevels || await bringPack(forNextLevels, SOON);
      fromOldVersion = null;
      for (const file of files) file.mayWait = false;
      await keep().catch(error => console.warn(`The next visit keeps this version: ${error}`));
      waitingProgram = null;  // also where there was no room
      serviceWorker?.register('worker.js').catch(error => console.warn(`The page needs a line to open: ${error}`));
      if (!navigator.connection?.saveData) await bringTheRest();
    },
    // For progress, which can't be loaded again. First goes what the page can open without, the next time all else. Gives whether there was
    // something.
    async makeRoom() {
      isFull = true;
      const shelf = await Deliveries.shelf, all = await shelf?.keys() ?? [];
      const spare = all.filter(({url}) => /\/files\/(?!pack\.)/.test(url));
      if (shelf && !spare.length) shelf.put = async () => { throw new Error('Progress needs the room'); };  // else half of it came back
      await Promise.all((spare.length ? spare : all).map(request => shelf.delete(request)));
      return all.length > 0;
    },

    // Where a script of the program lies unpacked: not every host packs them. Nothing where the browser can't do it, either.
    async unpackedAddress(name) {
      const {bytes} = files[numbers.get(name)];
      if (!self.DecompressionStream || !bytes) return null;
      const script = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'));
      return URL.createObjectURL(await new Response(script, {headers: {'Content-Type': 'text/javascript'}}).blob());
    },

    // For the program: files go by their number.
    find: name => numbers.get(name) ?? -1,
    isFolder: name => folders.has(name) ? 1 : 0,
    // Whether it can be taken, or can't be had at all. Who wants it asks for it by that, again and again.
    here(i, wants) {
      const file = files[i];
      if (file.bytes || file.isLost) return 1;
      if (wants && !file.mayWait) want(file, file.name.endsWith('.mp3') ? AHEAD : WANTED);
      return 0;
    },
    // Its size, or -1 when it can't be had. If it isn't here yet, the whole page waits for it.
    now(i) {
      const file = files[i];
      if (file.bytes) return file.bytes.length;
      const request = new XMLHttpRequest();
      request.open('GET', file.address, false);
      request.overrideMimeType('text/plain; charset=x-user-defined');
      try {
        request.send();
      } catch {
        return -1;
      }
      const bytes = Uint8Array.from(request.responseText, letter => letter.charCodeAt(0));
      if (request.status !== 200 || !Deliveries.isRight(bytes, file.checksum)) return -1;
      console.warn(`The page has waited for ${file.name}`);
      return (file.bytes = bytes).length;
    },
    take: (i, to) => HEAPU8.set(files[i].bytes, to),
    bytes: i => files[i].bytes,  // for browser/pictures.js
  };
})();
