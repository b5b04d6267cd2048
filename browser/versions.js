// Which version of the page opens. The host may get another one at any time, and lose the files of this one. The last version of which all
// has come lies whole in the browser (browser/package.js): it opens without a line, and where nothing more comes of the host's.
const Versions = (() => {
  const own = 'package.js', named = /package\.[\da-f]{8}\.js/;  // the build puts a checksum into that name: it tells versions apart
  const rest = 120000, patience = 10000;  // milliseconds
  const serviceWorker = (() => {
    try {
      return navigator.serviceWorker;
    } catch {  // this page may keep nothing
    }
  })();
  const isOurs = text => text.includes(own);
  // Nobody goes to the same version again and again: the host may have only half of it.
  const wasTried = version => Math.abs(Date.now() - history.state?.[version]) < rest;
  // What the host has there, unless it errs or has a page of its own in that place.
  async function ask(address, how) {
    const answer = await fetch(address, how);
    if (!answer.ok || answer.headers.get('Content-Type')?.startsWith('text/html')) throw new Error(`${address} isn't there`);
    return answer;
  }
  // For worker.js, which opens it at once: the host may be slow, or have something else.
  const openNext = async page => serviceWorker?.controller && (await caches.open('zestoria')).put('next', page);
  async function leave(tried) {
    history.replaceState({...history.state, [tried]: Date.now()}, '');
    location.reload();
    await new Promise(() => {});  // nothing more happens here
  }
  async function findOther() {
    const cache = 'no-cache', answer = await fetch(location.pathname, {cache}), text = await answer.text(), version = named.exec(text)?.[0];
    if (!answer.ok || isOurs(text) || wasTried(version)) return null;
    if (version) {
      const [firstPack] = /files\/pack\.[\da-f]{8}\.bin/.exec(await (await ask(version, {cache})).text());
      (await ask(firstPack, {cache})).body.cancel();
    }
    return {version, page: new Response(text, answer)};
  }
  let watch = 0;

  return {
    serviceWorker, isOurs, ask,
    // What the host has by now in place of this page, if it is worth going there: a version that can begin. Without a `version` it is a
    // page of somebody else, who sells the line.
    findOnHost: () => Promise.race([findOther().catch(() => null), new Promise(hangs => setTimeout(hangs, 3 * patience))]),
    async goOverTo({version, page}) {
      await openNext(page).catch(() => {});
      await leave(version);
    },
    // If it is another one.
    async openKept() {
      try {
        const kept = await caches.match(location.pathname);
        if (!serviceWorker.controller || isOurs(await kept.clone().text())) return;
        await openNext(kept);
      } catch {
        return;  // there is none
      }
      await leave(own);
    },
    // Whoever has just got something, or asks for it, says here what happens when nothing more comes for a while.
    otherwise(act) {
      clearInterval(watch);
      watch = setInterval(act, patience);
    },
  };
})();
Versions.otherwise(Versions.openKept);  // the rest of this page may not come, either
