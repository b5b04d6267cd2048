// What the game writes below `top` lies in IndexedDB, too: in blocks, and all that has changed since the last copy in one transaction.
// Nothing interrupts a turn of the loop, so a copy that is made between two of them holds whole turns only.
function keeper(top, name) {
  const size = 16384, passing = /-shm$|\/temporary\/|\/QZ\.log$/;  // each start begins a new log
  let db = null, known = new Map();  // the files of the last copy that is there for certain: path → node
  const changed = new Map();         // what it may lack: node → {block → number of the copy before which it changed}
  let copies = 0, underWay = 0, touched = false, within = false, failed = false, again = 0;
  const stats = {blocks: 0, bytes: 0, spent: [], waited: []};

  function touch(node, from, to) {
    if (node.mount.mountpoint !== top) return;
    touched = within = true;
    if (!changed.has(node)) changed.set(node, new Map());
    for (let block = Math.floor(from / size); block * size < to; ++block) changed.get(node).set(block, copies);
  }
  function listen() {
    const {file, dir} = MEMFS.ops_table, {write} = file.stream, {setattr} = file.node;
    file.stream.write = (stream, buffer, offset, length, position, own) => {
      if (failed && stream.node.mount.mountpoint === top && !passing.test(stream.path)) throw new FS.ErrnoError(51);  // ENOSPC
      touch(stream.node, position, position + length);
      return write(stream, buffer, offset, length, position, own);
    };
    file.node.setattr = (node, to) => {
      if (to.size !== undefined) touch(node, Math.min(to.size, node.usedBytes), Math.max(to.size, node.usedBytes));
      return setattr(node, to);
    };
    for (const word of ['mknod', 'rename', 'unlink']) {
      const real = dir.node[word];
      dir.node[word] = (...all) => (touched = within = true, real(...all));
    }
  }
  function files(folder, found = new Map()) {
    for (const node of Object.values(folder.contents))
      if (FS.isDir(node.mode)) files(node, found);
      else if (!passing.test(FS.getPath(node))) found.set(FS.getPath(node), node);
    return found;
  }

  // At the end of each turn of the loop. While a copy is under way the next one waits for it.
  function turnEnded() {
    within = false;
    if (underWay === 0 && !failed) copy();
  }
  // When the page may end: what waits goes now. A turn that broke off (the program has failed) doesn't count.
  function leave() {
    if (!within) copy();
  }
  // Has all that isn't there for certain, so it doesn't matter what becomes of one that is under way.
  function copy() {
    if (!db || !touched) return;
    const start = performance.now(), now = files(FS.lookupPath(top).node);
    for (const [path, node] of now)
      if (known.get(path) !== node) touch(node, 0, node.usedBytes);
    const number = ++copies;
    touched = within = false;
    let transaction;
    try {
      transaction = db.transaction('blocks', 'readwrite', {durability: 'relaxed'});
    } catch (error) { return fail(error); }
    const store = transaction.objectStore('blocks');
    if (failed) store.clear();
    for (const [path, node] of known)
      if (now.get(path) !== node) store.delete(IDBKeyRange.bound([path], [path, []]));
    for (const [path, node] of now) {
      if (!changed.has(node)) continue;
      for (const block of changed.get(node).keys()) {
        const end = Math.min((block + 1) * size, node.usedBytes);
        if (block * size >= end) { store.delete([path, block]); continue; }
        store.put(node.contents.slice(block * size, end), [path, block]);
        ++stats.blocks; stats.bytes += end - block * size;
      }
      store.put(node.usedBytes, [path, -1]);
    }
    if (transaction.commit) transaction.commit();
    ++underWay;
    transaction.oncomplete = () => {
      --underWay; failed = false; known = now;
      for (const [node, blocks] of changed) {
        for (const [block, before] of blocks) if (before < number) blocks.delete(block);
        if (blocks.size === 0) changed.delete(node);
      }
      stats.waited.push(performance.now() - start);
      if (!within) copy();
    };
    transaction.onabort = () => { --underWay; fail(transaction.error); };
    stats.spent.push(performance.now() - start);
  }
  // Until a copy succeeds, the disk is full for the game: it tells the player, and keeps what it couldn't write. The browser may have
  // closed the connection, or thrown all away, so the next copy is a whole one.
  function fail(error) {
    if (!failed) console.error(`Progress can't be kept at the moment: ${error}`);
    failed = true;
    db.onclose = null;
    db.close();
    clearTimeout(again);
    again = setTimeout(() => connect(fail, fresh => { use(fresh); known = new Map(); touched = true; leave(); }), 2000);
  }
  function use(connection) {
    db = connection;
    db.onclose = () => fail('the browser has closed it');
  }
  function connect(refused, then) {
    let request;
    try { request = indexedDB.open(name, 1); } catch (error) { return refused(error); }
    request.onupgradeneeded = () => request.result.createObjectStore('blocks');
    request.onerror = event => { event.preventDefault(); refused(request.error); };
    request.onsuccess = () => then(request.result);
  }

  // Brings back what was kept. `done` hears of an error when nothing can be kept.
  function open(done) {
    listen();
    connect(done, connection => {
      const begun = performance.now(), store = connection.transaction('blocks').objectStore('blocks');
      const keys = store.getAllKeys(), values = store.getAll();
      values.onerror = event => { event.preventDefault(); done(values.error); };
      values.onsuccess = () => {
        const contents = new Map();  // of each file, its size comes first
        keys.result.forEach(([path, block], i) => {
          if (block < 0) contents.set(path, new Uint8Array(values.result[i]));
          else contents.get(path).set(values.result[i], block * size);
        });
        for (const [path, bytes] of contents) {
          FS.mkdirTree(path.slice(0, path.lastIndexOf('/')));
          FS.writeFile(path, bytes, {canOwn: true});
        }
        changed.clear(); touched = within = false;
        known = files(FS.lookupPath(top).node);
        use(connection);
        stats.opened = performance.now() - begun;
        done();
      };
    });
  }
  return {open, turnEnded, leave, stats};
}
