// Opens the page without a line, or on one that crawls. The page itself is asked for anew each time; all that it names never changes, and
// what browser/package.js has put on the shelf stays there.
const patience = 4000;  // milliseconds

addEventListener('install', () => skipWaiting());
addEventListener('activate', event => event.waitUntil(clients.claim()));
addEventListener('fetch', event => {
  const {request} = event;
  if (request.mode === 'navigate') event.respondWith(open(request));
  else if (/\.[\da-f]{8}\.(?!bin)\w+$/.test(request.url)) event.respondWith(bring(request));
});

const find = (request, how) => caches.match(request, how).catch(() => undefined);  // a damaged disk keeps nobody out
const forget = request => caches.open('zestoria').then(shelf => shelf.delete(request)).catch(() => false);
async function bring(request) {
  if (request.cache === 'reload') await forget(request);  // it was damaged
  return await find(request) ?? fetch(request);
}

async function open(request) {
  const next = await find('next');  // where the last page wants to go on (browser/versions.js)
  if (next && await forget('next')) return next;
  const kept = await find(request, {ignoreSearch: true});
  const fresh = fetch(request.url, {cache: 'no-cache', redirect: 'manual'});  // only the browser itself may follow
  if (!kept) return fresh;
  const late = new Promise(done => setTimeout(done, patience, kept));
  return Promise.race([fresh.then(answer => answer.ok || answer.type === 'opaqueredirect' ? answer : kept, () => kept), late]);
}
