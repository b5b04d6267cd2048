// Hosts that err for a while, or for good: the game starts as soon as it can, in an earlier version if need be.
import assert from 'node:assert';
import {readFileSync} from 'node:fs';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop} from './browser.mjs';
import {forEver, hasNext, hasOnlyNext, host, isGone, isOpen, keeps, next, old, open, saveData, started} from './hosts.mjs';

// What a host may say in place of a file. The browser keeps all of that.
const welcomes = response => response.writeHead(200, {...forEver, 'Content-Type': 'text/html'}).end('<!doctype html>Welcome!');
const leadsAway = response => response.writeHead(301, {...forEver, Location: 'http://127.0.0.1:9/'}).end();
const once = (file, answer) => {
  let hasErred = false;
  return (name, response) => {
    if (hasErred || !file.test(name)) return false;
    answer(response);
    return hasErred = true;
  };
};
const asText = (name, response) => {
  if (name.endsWith('.js')) response.setHeader('Content-Type', 'text/plain').setHeader('X-Content-Type-Options', 'nosniff');
};
const changesScripts = change => (name, response) =>
  name.startsWith('/package.') && Boolean(response.end(change(String(readFileSync(`build/browser/site${name}`)))));
const onlyOwnScripts = (name, response) => {
  response.setHeader('Content-Security-Policy', "script-src 'self' 'unsafe-inline' 'unsafe-eval'");
};
const forAWhile = (...status) => {
  let until;
  return (name, response) => {
    until ??= Date.now() + 5000;
    return name !== 'index.html' && Date.now() < until && Boolean(response.writeHead(...status).end());
  };
};

let browser;
before(async () => browser = await Browser.open(desktop));
after(() => browser.close());

describe('The game starts though', () => {
  for (const [what, errs, words = ''] of [
    ['a script comes late', once(/package/, isGone)],
    ['the host\'s page came in place of a script', once(/package/, welcomes)],
    ['the host takes no script for one', asText],
    ['the host allows only scripts of its own', onlyOwnScripts],
    ['the host adds to scripts', changesScripts(text => `${text}\n// Served with love`)],
    ['the host shortens scripts', changesScripts(text => text.replace(/^ *\/\/.*\n/gm, ''))],
    ['the last script comes late', once(/game.*js/, isGone)],
    ['the program comes late', once(/game\.wasm/, isGone)],
    ['the host\'s page came in place of the program', once(/game\.wasm/, welcomes)],
    ['a login page was in the way', once(/pack/, leadsAway)],
    ['the host has had enough for some seconds', forAWhile(429)],
    ['the link is spoilt', () => false, '?language=%22de%22%3E&language'],
  ])
    test(what, () => open(browser, errs, words, page => page.waitForFunction(() => typeof Page === 'object' && Page.runs())));
});

test('Whoever comes back is at his map at once, whatever the host does', async t => {
  const half = bytes => bytes.subarray(0, bytes.length / 2);
  const cut = (response, bytes) => response.end(half(bytes)), stuck = (response, bytes) => response.write(half(bytes));
  const lacks = (part, answer) => (name, response) => {  // the new version is there, but for that
    if (!name.endsWith(part)) return hasOnlyNext(name, response);
    answer(response, next.files.get(name));
    return true;
  };
  let errs = () => false;
  await open(browser, (...request) => errs(...request), '', async (page, site) => {
    await keeps(page);
    for (const [what, fault] of [  // what has come stays, so each brings more of the new version than the ones before
      ['it is silent', () => true],
      ['it breaks each line', (name, response) => response.destroy()],
      ['it errs', (name, response) => response.writeHead(500).end()],
      ['it has lost everything', (name, response) => isGone(response)],
      ['it has its own page in place of everything', (name, response) => welcomes(response)],
      ['a login page is in the way', (name, response) => leadsAway(response)],
      ['the script of a new version is missing', lacks(next.script, isGone)],
      ['the script of a new version is cut', lacks(next.script, cut)],
      ['the program of a new version is missing', lacks(next.program.address, isGone)],
      ['the program of a new version gets stuck', lacks(next.program.address, stuck)],
      ['the page of a new version is cut', lacks('index.html', cut)],
    ])
      await t.test(what, async () => {
        errs = (...request) => fault(...request) !== false;
        site.hangUp();
        await page.reload({waitUntil: 'domcontentloaded'});
        await started(page, 20000);
        assert(await isOpen(page, old));
      });
    await t.test('and the new version is there by the second visit', async () => {
      errs = hasNext;
      site.hangUp();
      await page.reload({waitUntil: 'domcontentloaded'});
      await page.waitForFunction(() => hasNext(), {polling: 200});
      await page.reload({waitUntil: 'domcontentloaded'});
      await started(page, 20000);
      assert(await isOpen(page, next));
    });
    await t.test('unless it has sent him elsewhere for a week', async () => {
      const other = await host((name, response) => Boolean(response.setHeader('Content-Type', 'text/html').end('Here we are now')));
      errs = (name, response) => response.writeHead(301, {Location: other.address}).end();
      await page.evaluate(async () => {
        const shelf = await caches.open('zestoria'), text = await (await shelf.match('./')).text();
        await shelf.put('./', new Response(text, {headers: {'Content-Type': 'text/html', Found: 0}}));
      });
      await page.reload({waitUntil: 'domcontentloaded'});
      await started(page, 20000);
      await page.waitForFunction(async () => !await caches.match('./'), {polling: 200});
      await page.reload();
      assert.equal(page.url(), other.address);
      other.close();
    });
  });
});

test('The map opens without a picture that doesn\'t come, and shows it once it does', async () => {
  let isSilent = false;
  const site = await host(() => isSilent), panel = 'deploy_ipad1/images/img_map_6.png';
  try {
    const page = await browser.play(site.address, `
      wait startup_finished 60000
      raise skip_tutorials
      console unlock until 25
      wait 1000`, saveData);
    await page.goto(site.address);
    await keeps(page);
    await page.evaluate(async () => {  // only what every version needs stays
      const shelf = await caches.open('zestoria');
      for (const {url} of await shelf.keys())
        if (/files\/(?!pack)/.test(url)) await shelf.delete(url);
    });
    await (await page.createCDPSession()).send('Network.clearBrowserCache');
    isSilent = true;
    await page.reload({waitUntil: 'domcontentloaded'});
    await started(page, 20000);
    const shows = page.evaluate(name => new Promise(done => {
      const {take} = Pictures;
      Pictures.take = (file, to) => {
        take(file, to);
        if (file === Package.find(name)) done();
      };
    }), panel);
    isSilent = false;
    site.hangUp();
    await shows;
    await page.close();
  } finally {
    site.close();
  }
});
