// Which version of the page opens. The host may get another one at any time, and lose the files of this one. The last version of which all
// has come lies whole in the browser (browser/package.js): it opens without a line, and where the host's can't begin.
const Versions = (() => {
  const own = 'package.js', named = /package\.[\da-f]{8}\.js/;  // the build puts a checksum into that name: it tells versions apart
  const rest = 120000;  // milliseconds
  const serviceWorker = (() => {
    try {
      return navigator.serviceWorker;
    } catch {  // this page may keep nothing
    }
  })();
  const isOurs = text => text.includes(own);
  // Nobody goes to the same version again and again: the host may have only half of it.
  const wasTried = version => Math.abs(Date.now() - history.state?.[version]) < rest;
  async function canBeHad(script, cache) {
    const answer = await fetch(script, {cache});
    return answer.ok && !answer.headers.get('Content-Type')?.startsWith('text/html');
  }
  // For worker.js, which opens it at once: the host may be slow, or have something else.
  const openNext = async page => serviceWorker?.controller && (await caches.open('zestoria')).put('next', page);
  async function leave(tried) {
    history.replaceState({...history.state, [tried]: Date.now()}, '');
    location.reload();
    await new Promise(() => {});  // nothing more happens here
  }

  return {
    serviceWorker, isOurs, canBeHad,
    // What the host has by now in place of this page, if it is worth going there. Without a `version` it is a page of somebody else, who
    // sells the line.
    async findOnHost() {
      try {
        const answer = await fetch(location.pathname, {cache: 'no-cache'}), text = await answer.text(), version = named.exec(text)?.[0];
        if (!answer.ok || isOurs(text) || wasTried(version) || version && !await canBeHad(version, 'no-cache')) return null;
        return {version, page: new Response(text, answer)};
      } catch {
        return null;
      }
    },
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
  };
})();
