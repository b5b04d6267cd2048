// Who comes back needs neither host nor line, and nobody is left with half of an old version.
import assert from 'node:assert';
import {test} from 'node:test';
import {Browser, desktop, pause, serve} from './browser.mjs';

const getStars = `
  wait startup_finished 60000
  console scalar land001_lvl0001_stars=2
  wait 3000`;
const hasStars = `
  wait startup_finished 60000
  wait 3000
  expect land001_lvl0001/container_stars visible 1`;

test('The page opens again without its host, with all that the first kitchen needs', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop), sent = [];
  try {
    const page = await browser.play(server.address, 'wait startup_finished 60000');
    await page.evaluate(() => navigator.serviceWorker.ready);
    server.close();
    await browser.program.close();
    await browser.start();
    const again = await browser.play(server.address, `
      wait startup_finished 60000
      wait 3000
      tap land001_lvl0001
      wait tut_seq_ended
      wait tut_seq_started
      tap s_levelstart_play
      wait tut_seq_ended
      wait 2500
      tap btn_skip
      wait tut_seq_started 30000
      tap btn_grill_1`, page => page.on('response', answer => answer.fromServiceWorker() && sent.push(new URL(answer.url()).pathname)));
    assert(sent.some(name => /^\/game\.\w+\.wasm$/.test(name)), 'only of such an answer browsers keep what they have compiled');
    await pause(3000);
    assert.equal(await again.$eval('#words', words => words.textContent), '', 'who can play on needs to hear of no line');
  } finally {
    server.close();
    await browser.close();
  }
});

test('A page whose scripts the host has just replaced goes over to the new version', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop);
  let isOld = true;
  try {
    await browser.play(server.address, 'wait startup_finished 60000', async page => {
      await page.setRequestInterception(true);
      page.on('request', async request => {
        if (!isOld || !request.isNavigationRequest()) return request.continue();
        isOld = false;
        const text = await (await fetch(request.url())).text();
        await request.respond({contentType: 'text/html', body: text.replaceAll(/package\.[\da-f]{8}/g, 'package.00000000')});
      });
    });
  } finally {
    server.close();
    await browser.close();
  }
});

test('A browser that asks the player whether it may keep his game does so once, when he comes back', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop), asked = [];
  try {
    for (const visit of [1, 2, 3]) {
      const page = await browser.play(server.address, 'wait startup_finished 60000\nwait 3000', async page => {
        await page.exposeFunction('asksPlayer', () => void asked.push(visit));
        await page.evaluateOnNewDocument(() => navigator.storage.persist = () => new Promise(() => window.asksPlayer()));
      });
      await page.close();
    }
    assert.deepEqual(asked, [2]);
  } finally {
    server.close();
    await browser.close();
  }
});

test('What the game writes goes into the browser\'s database once', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop);
  try {
    const page = await browser.play(server.address, 'wait startup_finished 60000\nwait 3000', page => page.evaluateOnNewDocument(() => {
      const {put} = IDBObjectStore.prototype, blocks = new Map();
      window.again = [];
      IDBObjectStore.prototype.put = function (block, key) {
        const name = key.join(), bytes = String(block);
        if (block.length && blocks.get(name) === bytes) window.again.push(name);
        blocks.set(name, bytes);
        return put.call(this, block, key);
      };
    }));
    assert.deepEqual(await page.evaluate(() => window.again), []);
  } finally {
    server.close();
    await browser.close();
  }
});

test('A part of the progress that the browser loses costs only what lay there', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop);
  try {
    const page = await browser.play(server.address, getStars);
    await page.goto(`${server.address}worker.js`);  // away from the game
    const lost = await page.evaluate(() => new Promise(done => {
      indexedDB.open('zestoria').onsuccess = ({target: {result: database}}) => {
        const change = database.transaction('blocks', 'readwrite'), blocks = change.objectStore('blocks'), lost = [];
        blocks.openKeyCursor().onsuccess = ({target: {result: cursor}}) => {
          if (!cursor) return;
          const [path, number] = cursor.key;
          if (number === 0 && path.includes('/server.db')) blocks.delete(cursor.key) && lost.push(path);
          cursor.continue();
        };
        change.oncomplete = () => done(lost);
      };
    }));
    assert.notEqual(lost.length, 0);
    await browser.play(server.address, `dialog OK\n${hasStars}`);
  } finally {
    server.close();
    await browser.close();
  }
});

test('Progress is found though the disk has no room to open the database', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop);
  try {
    const page = await browser.play(server.address, getStars);
    await page.close();
    await browser.play(server.address, hasStars, page => page.evaluateOnNewDocument(() => {
      const {open} = IDBFactory.prototype;
      IDBFactory.prototype.open = function () {  // the first time
        IDBFactory.prototype.open = open;
        const request = {error: new DOMException('full', 'QuotaExceededError')};
        setTimeout(() => request.onerror(new Event('error')));
        return request;
      };
    }));
  } finally {
    server.close();
    await browser.close();
  }
});
