// The start: what the page has to know and to have before the program runs, and then its turns. The program calls `Page` back, and the page
// calls what stands at the end of src/browser_main.cpp.
const Page = (() => {
  const address = new URLSearchParams(location.search);
  // A link must not change what a stranger plays, or with which server. Its words count for those who build the game.
  const forDevelopers = ['localhost', '127.0.0.1', '[::1]'].includes(location.hostname);
  const finger = matchMedia('(pointer: coarse)').matches;
  const shareOfPage = 60;  // percent of the load bar; the program goes on from there

  // A site names its player or has functions for the game, in this page or in one around it that comes from the same place: browsers let
  // nobody look into others. Its scripts may come late, so this is found out anew each time.
  const windows = [window];
  try {
    if (parent !== window && parent.document) windows.push(parent);
  } catch {}
  const isSite = () => Boolean(Zestoria.parameters?.authId) || windows.some(({KLV, PAGE}) => KLV || PAGE);
  const {serverUrl, ...parameters} = {nginxUrl: '', ...Zestoria.parameters};  // without an nginxUrl invitations have no links
  const host = document.querySelector('meta[name=game-server]'), server = Zestoria.server || serverUrl?.replace(/batch\/?$/, '') || host?.content;

  // The words with which the program would be started on a desktop.
  function commandLine() {
    const {clientWidth, clientHeight} = document.getElementById('game');
    const all = {
      // By finger it is laid out as on phones. The last one has no friends: there is neither a site nor a server that could know them, or sell.
      device: !finger ? 'web' : isSite() || host?.hasAttribute('data-world') ? 'webtouch' : 'desktop',
      size: [Math.max(320, clientWidth), Math.max(200, clientHeight)].map(side => Math.min(side, 8192)).join('x'),
      server: server && new URL(server, location).href,
      language: Package.language,
    };
    for (const [word, value] of address)
      if (forDevelopers && word !== 'language') all[word] = value;
    if (all.script) all.script = '/script';  // the address holds what stands in the file
    return Object.entries(all).flatMap(([word, value]) => value === undefined ? [] : value ? [`--${word}`, value] : [`--${word}`]);
  }

  function showLoaded(percent) {
    const way = -903 + (Math.min(Math.max(percent, 1), 99) - 1) / 98 * 894;
    document.getElementById('fill').style.transform = `translate(${way}px)`;
    document.getElementById('lemon').style.transform = `translate(${456 + way}px) rotate(${900 * percent / 99}deg)`;
  }

  const event = (target, name) => new Promise(done => target.addEventListener(name, done, {once: true}));
  const pause = milliseconds => new Promise(done => setTimeout(done, milliseconds));

  // ---- The program, while it runs

  let state = 'starting';  // then it is 'running', and in the end 'over'
  let nextTurn = 0;        // when it is due
  let isTapping = false;   // whoever plays a script
  // Much of the game is here before somebody wants it: he plays on, and hears of the line only when he has to wait.
  const second = 60;  // turns
  let offline = false, waited = 0;  // for so many turns
  const tellOffline = () => offline && (state !== 'running' || waited > second) ? Words.say('offline') : Words.takeBack('offline');
  function begin() {
    if (state !== 'starting') return;
    state = 'running';
    if (document.hidden) call('shows', false);
    requestAnimationFrame(turn);
  }
  // A call of the program that fails ends it: what it was doing is half done. All that was whole is kept.
  function call(name, ...more) {
    if (state !== 'running') return;
    try {
      const result = Module[`_${name}`](...more);
      Progress.turnEnded();
      return result;
    } catch (error) {
      console.error(error);
      stop('stopped');
    }
  }
  // Another screen may show the same window with more dots. The program counts them when the window changes its size.
  let dots = devicePixelRatio;
  function countDots() {
    if (dots === devicePixelRatio) return;
    dots = devicePixelRatio;
    dispatchEvent(new UIEvent('resize'));
  }
  function turn(now) {
    if (state !== 'running') return;
    requestAnimationFrame(turn);
    if (now < nextTurn - 4) return;  // the game turns 60 times a second, also on quicker screens
    nextTurn = Math.max(nextTurn, now - 1000 / 60) + 1000 / 60;
    countDots();
    if (call('turn') === 0) stop('left');
    Pictures.turnEnded();
    Hands.followField();
    waited = call('waits') ? waited + 1 : 0;
    if (offline) tellOffline();
  }
  function stop(why) {
    state = 'over';
    window.Module?.sound?.context?.suspend();
    Words.say(why, () => location.reload());
  }
  function giveUp(why) {
    console.error(why);
    state = 'over';
    Words.say('cannotRun');
  }
  // Whoever closes the page in the middle of a level would lose it, and the energy that it took. So the browser asks him, but not when the
  // page loads itself anew.
  let asksFirst = true;
  const askNoMore = () => asksFirst = false;
  addEventListener('beforeunload', event => {
    if (asksFirst && call('isAtStake')) event.returnValue = true;
  });
  // Ends when the page may load itself anew: not while somebody cooks, unless he would wait for ever.
  async function momentToReload() {
    while (waited < 3 * second && call('cooks')) await pause(200);
  }

  // ---- How it starts

  // Where the browser keeps nothing, the player knows before he begins.
  const openProgress = () => Progress.open(() => Words.say('running')).then(
    () => Words.takeBack('running'),
    error => {
      console.warn(`Nothing is kept: ${error}`);
      return new Promise(tapped => Words.say('nothingKept', tapped));
    });

  async function start() {
    // The program will find this one, and makes none of its own: without a graphics card that takes a second.
    const look = {alpha: false, depth: false, stencil: false, antialias: false};
    if (!document.getElementById('canvas').getContext('webgl', look)) return Words.say('noPicture');
    Deliveries.heardOffline = is => {
      offline = is;
      tellOffline();
    };
    const bar = setInterval(() => showLoaded(shareOfPage * Package.loaded()), 100);
    const [program] = await Promise.all([Package.compiled, Package.start, openProgress()]);
    clearInterval(bar);
    while (document.hidden) await event(document, 'visibilitychange');
    window.Module = {
      canvas: document.getElementById('canvas'),
      arguments: commandLine(),
      instantiateWasm(imports, done) {
        WebAssembly.instantiate(program, imports).then(instance => done(instance, program)).catch(giveUp);
        return {};  // it comes later
      },
      preRun: [Progress.unpack, () => address.has('script') && FS.writeFile('/script', address.get('script'))],
      postRun: [begin],
      print: text => console.log(text),
      printErr: text => console.error(text),
    };
    let script = await Package.unpacked('program.js');  // game.js, as the package has it
    const bring = () => fetch('game.js').then(answer => answer.ok && answer.text()).catch(() => '');
    while (!(script ||= await bring())) await pause(1000);
    runScript({text: script});
  }

  // A phone that is short of memory takes the graphics card away. Before the program draws, it only needs another canvas.
  function watch(canvas) {
    canvas.addEventListener('webglcontextlost', () => {
      if (window.Module) return stop('stopped');
      const fresh = canvas.cloneNode();
      canvas.replaceWith(fresh);
      watch(fresh);
    });
  }
  watch(document.getElementById('canvas'));
  // A phone may end a hidden page without another word.
  document.addEventListener('visibilitychange', () => {
    call('shows', !document.hidden);
    if (document.hidden) Progress.leave();
  });
  addEventListener('pagehide', Progress.leave);

  // Browsers may throw away what they keep when the disk is full, unless they have agreed not to. Some ask the player, over his game: so it
  // is only for those who have come back, and who know what they would lose, and only once. Others answer at once, and may agree later.
  async function askToKeep() {
    const asked = 'askedToKeep', longestWithoutPlayer = 2000;  // milliseconds: hardly anybody answers more quickly
    if (!navigator.storage?.persist || localStorage.getItem(asked)) return;
    const playerIsAsked = setTimeout(() => localStorage.setItem(asked, 'true'), longestWithoutPlayer);
    await navigator.storage.persist();
    clearTimeout(playerIsAsked);
  }

  start().catch(giveUp);
  return {
    call, stop, giveUp, showLoaded, momentToReload, askNoMore, windows,
    runs: () => state === 'running',
    facts: {finger, get site() { return isSite(); }, forDevelopers, percentLoaded: shareOfPage, parameters},
    firstPicture() {
      const splash = document.getElementById('splash');
      splash?.classList.add('gone');
      setTimeout(() => splash?.remove(), 400);
    },
    // What the game tells itself, for tests: addEventListener('heard', …).
    heard: key => dispatchEvent(new CustomEvent('heard', {detail: key})),
    // A script plays with the fingers of whoever has opened the page: it says where to tap, and in the end whether all went well.
    async tap(x, y) {
      isTapping = true;
      await window.tapForScript?.(x, y);
      isTapping = false;
    },
    isTapping: () => isTapping,
    played: well => window.scriptEnded?.(well),
    started() {
      console.log('startup_finished');
      Page.firstPicture();
      Package.mapShows();
      if (Progress.hasPlayed()) askToKeep().catch(() => {});
    },
  };
})();
