// The files of the package, for the game (src/platform/package_on_the_web.cpp). `files` and `packs` are written by package.py.
var Package = (function () {
  var numbers = new Map(), folders = new Set(), got = [], state = [], tries = [], queue = [[], [], []], running = [0, 0, 0], shown = false, stats = {bytes: 0, requests: 0, blocking: [], read: []};
  var WAITS = 1, HERE = 2, LOST = 3;
  files.forEach(function (f, i) {
    numbers.set(f[0], i);
    for (var p = f[0].lastIndexOf('/'); p > 0; p = f[0].lastIndexOf('/', p - 1)) folders.add(f[0].slice(0, p));
  });
  function address(i) { return 'package/' + files[i][0]; }
  function rank(i) { return /\.mp3$/.test(files[i][0]) ? 1 : 0; }
  function put(i, bytes) { got[i] = bytes; state[i] = HERE; }
  function next() {
    for (var r = 0; r < (shown ? 3 : 1); r++)  // sounds and all that follows leave the line to the map
      while (queue[r].length && running[0] + running[1] + running[2] < [8, 3, 1][r]) start(queue[r].shift(), r);
  }
  function start(i, r) {
    if (state[i] == HERE) return;
    running[r]++; stats.requests++;
    fetch(address(i), {priority: r ? 'low' : 'high'}).then(function (a) {
      if (a.status >= 400 && a.status < 500) { state[i] = LOST; return; }
      if (!a.ok) throw a.status;
      return a.arrayBuffer().then(function (b) { stats.bytes += b.byteLength; if (r < 2) put(i, new Uint8Array(b)); });
    }).catch(function () {  // away from the network: again, with growing pauses
      tries[i] = (tries[i] || 0) + 1;
      setTimeout(function () { queue[r].push(i); next(); }, Math.min(30000, 500 << tries[i]));
    }).then(function () { running[r]--; next(); });
  }
  // Many files in one answer; each is there as soon as its last byte is.
  function pack(number, keep) {
    stats.requests++;
    var all = files.map(function (f, i) { return i; }).filter(function (i) { return files[i][2] == number && state[i] != HERE; });
    all.forEach(function (i) { state[i] = WAITS; });
    var whole = files.filter(function (f) { return f[2] == number; }), at = 0, next = 0, bytes = whole.length && new Uint8Array(whole[0][1]);
    return fetch(packs[number]).then(function (a) {
      if (!a.ok) throw a.status;
      var reader = a.body.getReader();
      return reader.read().then(function more(part) {
        if (part.done) { if (next < whole.length) throw 'cut short'; return; }
        stats.bytes += part.value.length;
        for (var from = 0; from < part.value.length;) {
          var count = Math.min(bytes.length - at, part.value.length - from);
          bytes.set(part.value.subarray(from, from + count), at);
          from += count; at += count;
          if (at < bytes.length) break;
          var f = whole[next++], i = numbers.get(f[0]);
          if (keep || /img_friend/.test(f[0])) f.keep = true;
          if (state[i] == WAITS) put(i, bytes);
          at = 0; bytes = next < whole.length && new Uint8Array(whole[next][1]);
        }
        return reader.read().then(more);
      });
    }).catch(function () {
      if (keep) return new Promise(function (r) { setTimeout(r, 1000); }).then(function () { return pack(number, keep); });
      all.forEach(function (i) { if (state[i] == WAITS) { state[i] = 0; } });  // asked for again, one by one
    });
  }
  return {
    stats: stats, pack: pack,
    find: function (name) { var i = numbers.get(name); return i === undefined ? -1 : i; },
    isFolder: function (name) { return folders.has(name) ? 1 : 0; },
    // Whether it can be taken, or can't be had at all. Who wants it asks for it by that.
    here: function (i, wants) {
      if (!state[i] && wants) { state[i] = WAITS; queue[rank(i)].push(i); next(); }
      return state[i] == HERE || state[i] == LOST ? 1 : 0;
    },
    bytes: function (i) { return state[i] == HERE ? got[i] : null; },
    now: function (i) {  // somebody can't wait
      if (state[i] == HERE) return got[i].length;
      var r = new XMLHttpRequest(), t = performance.now();
      r.open('GET', address(i), false); r.overrideMimeType('text/plain; charset=x-user-defined');
      try { r.send(); } catch (e) { return -1; }
      if (r.status >= 400) return -1;
      var text = r.responseText, bytes = new Uint8Array(text.length);
      for (var k = 0; k < bytes.length; k++) bytes[k] = text.charCodeAt(k);
      stats.bytes += bytes.length; stats.requests++; stats.blocking.push(files[i][0] + ' ' + Math.round(performance.now() - t) + ' ms');
      console.log('blocking ' + files[i][0]);
      put(i, bytes);
      return bytes.length;
    },
    take: function (i, to) { stats.read.push(files[i][0]); HEAPU8.set(got[i], to); if (!files[i].keep && !/\.png$|\.art\.\d+$/.test(files[i][0])) { got[i] = null; state[i] = 0; } },
    // The rest, one by one, while somebody plays: into the browser's cache.
    follow: function (names) { shown = true; names.forEach(function (n) { var i = numbers.get(n); if (i !== undefined && !state[i]) queue[2].push(i); }); next(); },
  };
})();
