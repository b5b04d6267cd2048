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
  //   isLate     whoever comes back has waited long enough for it: the map opens rather with a hole than later
  //   mayWait    nobody needs to ask for it yet: it is a sound, and the packs aren't here
  // Each language has its texts in a file of its own. Of them only the player's are here, and the English ones, which stand in for all that
  // another language lacks.
  const everything = [...packs.flatMap(pack => pack.files), ...read(listed.others)];
  const textsIn = language => everything.find(({name}) => name.startsWith(`patches/strings_${language.split(/[-_]/)[0]}_`));
  const language = Words.languages.find(textsIn), ownTexts = textsIn(language);
  const isForeign = file => file.name.startsWith('patches/strings_') && file !== ownTexts && !forStart.files.includes(file);
  const files = everything.filter(file => !isForeign(file));
  for (const file of files) file.mayWait = file.name.endsWith('.mp3');
  const numbers = new Map(files.map(({name}, i) => [name, i]));
  const folders = new Set(files.flatMap(({name}) => [...name.matchAll(/\//g)].map(({index}) => name.slice(0, index))));
  const sizeOf = those => those.reduce((sum, {size}) => sum + size, 0);
  let playing = false, isWhole = false, isFull = false;
  const isMissing = ({isLost, isLate}) => isLost || isLate && !playing;

  // ---- The next version, which worker.js brings while somebody plays

  const serviceWorker = (() => {
    try {
      return navigator.serviceWorker;
    } catch {  // this page may keep nothing
    }
  })();
  // Looks whether the host has one, and ends when it is whole or can't be had now. It opens at the next visit, and at once only for those
  // who want a file that the host has lost, or don't get to the map.
  let lacksFile = false, looking = null;
  const followHost = () => looking ??= (async () => {
    if (isWhole && !isFull) await serviceWorker?.register('worker.js').catch(() => {});  // before, it would load all of this, too
    const registration = await serviceWorker?.getRegistration();
    await registration?.update().catch(() => {});
    const next = registration?.installing;
    if (next) await new Promise(done => next.onstatechange = done);
    if (!await hasNext() || playing && !lacksFile) return;  // over plain http a browser keeps the page that this has found
    await Page.momentToReload();
    Page.askNoMore();
    openNext();
    await new Promise(() => {});  // nothing more happens here
  })().catch(() => {}).finally(() => looking = null);
  // More and more seldom. A browser may end worker.js before it has all, and a host lose its old files before it has the new ones.
  (function watchHost(pause) {
    setTimeout(() => followHost().then(() => watchHost(2 * pause)), pause);
  })(15000);

  // ---- Files

  // Gives whether it is here, once that is certain.
  function want(file, rank) {
    if (file.delivery) Deliveries.hurry(file.delivery, rank);
    else bringAlone(file, rank);
    return file.delivery.ended;
  }
  function bringAlone(file, rank) {
    // A host that is just being updated has it soon, and the first map is worth a moment.
    const asked = performance.now(), hasPage = serviceWorker?.controller, patience = hasPage ? 2000 : 10000;
    file.delivery = Deliveries.bring(file.address, [file], rank, (_, bytes) => file.bytes = bytes);
    file.delivery.insists = forStart.files.includes(file) ? insist : async () => performance.now() - asked < patience;
    file.delivery.ended.then(isHere => isHere || miss(file));
    if (hasPage) setTimeout(() => file.isLate = true, patience);
  }
  async function miss(file) {
    lacksFile = true;
    await followHost();
    file.isLost = true;
  }
  async function bringPack({address, files}, rank) {
    const pack = Deliveries.bring(address, files, rank, (i, bytes) => files[i].bytes = bytes);
    for (const file of files) file.delivery ??= pack;
    if (await pack.ended) return;  // else the host has lost it, and may still have its files
    for (const file of files) if (file.delivery === pack) file.delivery = null;
    await Promise.all(files.map(file => file.bytes || want(file, rank)));
  }
  // Who comes back without a line, and speaks another language than before, plays in English.
  async function bringTexts() {
    if (forStart.files.includes(ownTexts)) return;
    const isHere = want(ownTexts, WANTED), late = new Promise(done => setTimeout(done, 2000));
    await (serviceWorker?.controller ? Promise.race([isHere, late]) : isHere);
    if (!ownTexts.bytes) numbers.delete(ownTexts.name);
  }
  // Into the browser's keeping, one by one. Fonts are for letters that few players ever see.
  async function bringTheRest() {
    const rest = files.filter(({bytes, name}) => !bytes && !name.startsWith('fonts/'));
    const {quota, usage} = await navigator.storage?.estimate() ?? {};
    if (quota - usage < 2 * sizeOf(rest)) return;  // progress needs room, too
    for (const file of rest) {
      if (isFull) return;
      if (file.bytes || file.delivery) continue;
      file.delivery = Deliveries.bring(file.address, [file], AHEAD);
      await file.delivery.ended;
      file.delivery = null;  // whoever wants it finds it there
    }
  }

  // ---- The program, which comes packed, and is kept unpacked under an address of its own

  const {program} = listed, programAddress = `game.${program.checksum}.wasm`;
  const asProgram = bytes => new Response(bytes, {headers: {'Content-Type': 'application/wasm'}});

  // As an earlier visit has left it. What a browser has compiled of it, it keeps only where worker.js has sent it.
  async function compileKept() {
    const kept = await (await Deliveries.shelf)?.match(programAddress);
    return kept && WebAssembly.compileStreaming(serviceWorker?.controller ? fetch(programAddress) : kept);
  }
  let coming = null;  // the delivery that brings it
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
    keepProgram(unpacker.output).catch(() => {});  // a full disk costs only time
    coming.bytes = unpacker = null;  // megabytes
    return result;
  }
  async function keepProgram(unpacked) {
    const shelf = await Deliveries.shelf;
    await shelf?.put(programAddress, asProgram(unpacked));
    await shelf?.delete(program.address);
  }

  // ---- The visit

  const compiled = compileKept().catch(() => null).then(kept => kept ?? compileComing());
  const shown = files.filter(({shownAt}) => shownAt).map(file => want(file, WANTED));
  const start = Promise.all([bringPack(forStart, WANTED), bringTexts(), ...shown]), map = bringPack(forMap, SOON);
  const kitchen = map.then(() => bringPack(forKitchen, SOON));  // while the game builds the map
  const nextLevels = serviceWorker?.controller && bringPack(forNextLevels, SOON);  // who comes back has it, and more of the map

  return {
    // For the page. The program may begin when `start` has ended.
    start, compiled, language,
    loaded() {  // the share of what it needs until then
      const here = sizeOf(forStart.files.filter(({bytes}) => bytes)) + (coming?.at ?? 0);
      return here / (sizeOf(forStart.files) + program.size);
    },
    async mapShows() {
      playing = true;
      await kitchen;
      await bringPack(sounds, SOON);
      await (nextLevels || bringPack(forNextLevels, SOON));
      for (const file of files) file.mayWait = false;
      isWhole = true;
      followHost();
      if (!navigator.connection?.saveData) await bringTheRest();
    },
    // For progress, which can't be loaded again. First goes what the page can open without, the next time all else. Gives whether there was
    // something.
    async makeRoom() {
      isFull = true;
      const shelf = await Deliveries.shelf, all = await shelf?.keys() ?? [];
      const spare = all.filter(({url}) => /\/files\/(?!pack\.|game\.wasm|strings_)/.test(url));
      if (shelf && !spare.length) {
        shelf.put = async () => { throw new Error('Progress needs the room'); };  // else half of it came back
        serviceWorker?.getRegistration().then(registration => registration?.unregister()).catch(() => {});  // the next visit is like the first
      }
      await Promise.all((spare.length ? spare : all).map(request => shelf.delete(request)));
      return all.length > 0;
    },

    // A text, or nothing where the browser can't unpack it.
    unpacked(name) {
      const {bytes} = files[numbers.get(name)];
      return self.DecompressionStream && new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text();
    },

    // For the program: files go by their number.
    find: name => numbers.get(name) ?? -1,
    isFolder: name => folders.has(name) ? 1 : 0,
    // Whether it can be taken, or can't be had at all. Who wants it asks for it by that, again and again.
    here(i, wants) {
      const file = files[i];
      if (file.bytes || isMissing(file)) return 1;
      if (wants && !file.mayWait) want(file, file.name.endsWith('.mp3') ? AHEAD : WANTED);
      return 0;
    },
    // Its size, or -1 when it can't be had. If it isn't here yet, the whole page waits for it.
    now(i) {
      const file = files[i];
      if (file.bytes || isMissing(file)) return file.bytes?.length ?? -1;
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
    // For browser/pictures.js.
    bytes: i => files[i].bytes,
    isLost: i => files[i].isLost,
    isLate: () => files.some(({isLate, isLost, bytes}) => isLate && !isLost && !bytes),
  };
})();
