// Progress. What the game writes below its own folder lies in the browser's database, too: in blocks, and all that one turn has changed in
// one transaction. Nothing interrupts a turn, so a copy that is made between two of them holds whole turns only, and whatever befalls the
// page, the game finds the state after one of them. Each block of a file is an entry, [path, number], and so is its size, [path, -1].
const Progress = (() => {
  const top = '/own', blockSize = 16384;
  const passing = /-shm$|\/temporary\/|\/QZ\.log$/;  // worth nothing to the next start
  let database = null;  // none where the browser keeps nothing, and while it has taken it away

  // Browsers put a page aside for whoever goes back to it. One that was just claiming the database would do so for ever, and lock out
  // even the same tab. But what is aside can't hear, so a message makes the browser give it up.
  let others = null;
  try {
    others = new BroadcastChannel('zestoria');
    others.onmessage = () => {};
  } catch {  // this page may keep nothing, or the browser is an old one
  }

  // Only one tab may write, or they would mix. Whoever has made the database's latest version is the one: the browser lets nobody make
  // another as long as that tab has it open, and the next one gets its turn as soon as it has closed, however it ended. `waits` is called
  // when that takes long. A later layout of the data takes another name for its store, and takes this one over here.
  async function claim(waits) {
    for (let version; ;) {
      const request = indexedDB.open('zestoria', version);
      let mine = false, patience = setTimeout(waits, 3000);  // a browser that has put the other tab to sleep doesn't say so
      const calling = setInterval(() => others?.postMessage(''), 500);
      request.onblocked = () => {
        clearTimeout(patience);
        patience = setTimeout(waits, 300);
      };
      request.onupgradeneeded = () => {
        const {objectStoreNames} = request.result;
        if (objectStoreNames.length === 0) request.result.createObjectStore('blocks');
        else if (!objectStoreNames.contains('blocks')) throw new Error('A later version of the game has been here');
        mine = true;
      };
      try {
        const found = await answer(request);
        if (mine) return found;
        version = found.version + 1;
        found.close();
      } catch (error) {
        if (error.name === 'QuotaExceededError' && await Package.makeRoom()) continue;
        if (error.name !== 'VersionError') throw error;
        version = undefined;  // another one was quicker
      } finally {
        clearTimeout(patience);
        clearInterval(calling);
      }
    }
  }
  const answer = request => new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = event => {
      event.preventDefault();  // one entry that can't be read doesn't spoil the others
      event.stopPropagation();
      reject(request.error);
    };
  });
  const entriesOf = path => IDBKeyRange.bound([path], [path, []]);  // a list comes after all numbers

  // The files of the last visit, by their paths. Where an entry is missing there are zeros: the game saves what else a damaged file holds,
  // and tells the player.
  async function read(database) {
    const store = database.transaction('blocks').objectStore('blocks');
    const keys = await answer(store.getAllKeys());
    const entries = await Promise.all(keys.map(key => answer(store.get(key)).catch(() => undefined)));
    const found = new Map(), files = new Map();
    keys.forEach(([path, block], i) => {
      if (!found.has(path)) found.set(path, {size: undefined, blocks: []});
      if (block < 0) found.get(path).size = entries[i];
      else if (entries[i]) found.get(path).blocks.push([block * blockSize, entries[i]]);
    });
    for (const [path, {size, blocks}] of found) {
      const bytes = new Uint8Array(size ?? Math.max(0, ...blocks.map(([from, block]) => from + block.length)));
      for (const [from, block] of blocks)
        if (from < bytes.length) bytes.set(block.subarray(0, bytes.length - from), from);
      files.set(path, bytes);
    }
    return files;
  }

  // What the database may lack: by file, its blocks, each with the number of copies that had been begun when it last changed.
  const changed = new Map();
  let certain = new Map();    // the files of the last copy that is there for sure, by their paths; null when there may be none
  const written = new Set();  // paths that the database may have
  let copies = 0, underWay = 0, failures = 0;
  let midTurn = false;  // one that has changed something: files may be half written
  let waiting = [];    // who wants to know when a copy is there: [its number, whom to tell]
  let retry = 0;       // the timer of the next attempt, after one has failed

  function touch(node, from, to) {
    if (node.mount.mountpoint !== top || passing.test(FS.getPath(node))) return;
    midTurn = true;
    mark(node, from, to);
  }
  function mark(node, from, to) {
    if (!changed.has(node)) changed.set(node, new Map());
    for (let block = Math.floor(from / blockSize); block * blockSize < to; ++block) changed.get(node).set(block, copies);
  }
  // The game's files lie in memory. Whatever changes one passes here.
  function listen() {
    const {file, dir} = MEMFS.ops_table, {write} = file.stream, {setattr} = file.node;
    file.stream.write = (stream, buffer, offset, length, position, own) => {
      touch(stream.node, position, position + length);
      return write(stream, buffer, offset, length, position, own);
    };
    file.node.setattr = (node, to) => {
      if (to.size !== undefined) touch(node, Math.min(to.size, node.usedBytes), Math.max(to.size, node.usedBytes));
      return setattr(node, to);
    };
    for (const word of ['mknod', 'rename', 'unlink']) {
      const act = dir.node[word];
      dir.node[word] = (node, ...more) => {
        touch(node, 0, 0);
        return act(node, ...more);
      };
    }
  }
  function filesIn(folder, found = new Map()) {
    for (const node of Object.values(folder.contents))
      if (FS.isDir(node.mode)) filesIn(node, found);
      else if (!passing.test(FS.getPath(node))) found.set(FS.getPath(node), node);
    return found;
  }

  // Each copy has all that isn't there for certain, so it doesn't matter what becomes of another one that is under way.
  function copy() {
    if (!database || retry || midTurn || (certain && changed.size === 0)) return;
    let transaction;
    try {
      transaction = database.transaction('blocks', 'readwrite', {durability: 'relaxed'});
    } catch (error) {
      return reconnect();
    }
    const store = transaction.objectStore('blocks'), files = filesIn(FS.lookupPath(top).node);
    for (const path of written)
      if (!files.has(path)) store.delete(entriesOf(path));
    for (const [path, node] of files) {
      if (certain?.get(path) !== node) {
        store.delete(entriesOf(path));
        mark(node, 0, node.usedBytes);
      }
      if (changed.has(node)) put(store, path, node);
    }
    const number = ++copies;  // what changes from now on is for the next one
    transaction.commit?.();
    ++underWay;
    transaction.oncomplete = () => {
      --underWay;
      certain = files;
      forget(number);
      failures = 0;
      Words.takeBack('notKept');
      tellWaiting(changed.size === 0 ? Infinity : number);
      copy();
    };
    transaction.onabort = () => {
      --underWay;
      tryAgain(transaction.error);
    };
  }
  function put(store, path, node) {
    written.add(path);
    for (const block of changed.get(node).keys()) {
      const from = block * blockSize, to = Math.min(from + blockSize, node.usedBytes);
      if (from < to) store.put(node.contents.slice(from, to), [path, block]);
      else store.delete([path, block]);
    }
    store.put(node.usedBytes, [path, -1]);
  }
  function forget(number) {
    for (const [node, blocks] of changed) {
      for (const [block, before] of blocks)
        if (before < number) blocks.delete(block);
      if (blocks.size === 0) changed.delete(node);
    }
  }

  function tellWaiting(number) {
    for (const [copy, tell] of waiting)
      if (copy <= number) tell();
    waiting = waiting.filter(([copy]) => copy > number);
  }

  // The disk is full, or the browser has trouble of its own. The game plays on, and all that has changed meanwhile is kept once it can be.
  function tryAgain(error) {
    tellWaiting(Infinity);
    if (error?.name === 'QuotaExceededError') Package.makeRoom().catch(() => {});
    if (++failures === 1) console.warn(`Progress isn't kept at the moment: ${error}`);
    else Words.say('notKept');
    retry = retry || setTimeout(() => {
      retry = 0;
      if (database) copy();
      else connect();
    }, failures < 3 ? 500 : 3000);
  }
  // The browser has closed the database, and may have thrown away all that was in it.
  function reconnect() {
    if (!database) return;
    database.close();
    database = null;
    certain = null;
    connect();
  }
  async function connect() {
    let late = false;
    try {
      const found = await claim(() => {
        late = true;
        Page.stop('taken');  // what another tab has done since can't be put together with what was done here
      });
      if (late) found.close();
      else use(found);
    } catch (error) {
      tryAgain(error);
    }
  }
  function use(found) {
    database = found;
    database.onclose = reconnect;
    copy();
  }

  let files = new Map(), hasPlayed = false;
  return {
    // Finds what was kept. `waits` is called while another tab has it. Throws where the browser keeps nothing. A tab that nobody sees leaves
    // it to the one where somebody plays, which may just be loading anew.
    async open(waits) {
      let found;
      do {
        found?.close();
        while (document.hidden) await new Promise(seen => document.addEventListener('visibilitychange', seen, {once: true}));
        found = await claim(waits);
      } while (document.hidden);
      files = await read(found);
      hasPlayed = files.size > 0;
      database = found;
    },
    hasPlayed: () => hasPlayed,  // before this visit
    isKept: () => Boolean(database) && failures === 0,  // as far as is known
    // Before the program runs: lays the files where it looks for them.
    unpack() {
      FS.mkdirTree(top);
      FS.mount(MEMFS, {}, top);
      for (const [path, bytes] of files) {
        FS.mkdirTree(path.slice(0, path.lastIndexOf('/')));
        FS.writeFile(path, bytes, {canOwn: true});
        written.add(path);
      }
      certain = filesIn(FS.lookupPath(top).node);
      files = new Map();
      listen();
      if (database) use(database);
    },
    // While a copy is under way the next one waits for it.
    turnEnded() {
      midTurn = false;
      if (underWay === 0) copy();
    },
    // When the page may end, what waits goes at once. A turn that has broken off, as the program has failed, doesn't count.
    leave: copy,
    // When all that has been written by now is there, or can't be for the time being: no server may be ahead of what is kept here.
    kept: () => new Promise(done => database && !retry && changed.size > 0 ? waiting.push([copies + 1, done]) : done()),
  };
})();
