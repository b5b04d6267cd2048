// Hosts that err for a while, or for good: the game starts as soon as it can, in an earlier version if need be.
import assert from 'node:assert';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop} from './browser.mjs';
import {comeBack, files, forEver, hasNext, hasOnlyNext, isGone, isOpen, next, open} from './hosts.mjs';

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
const onlyOwnScripts = (name, response) => {
  response.setHeader('Content-Security-Policy', "script-src 'self' 'unsafe-inline' 'unsafe-eval'");
};
const forAWhile = (...status) => {
  const until = Date.now() + 5000;
  return (name, response) => name !== 'index.html' && Date.now() < until && Boolean(response.writeHead(...status).end());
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
    ['the last script comes late', once(/game.*js/, isGone)],
    ['the program comes late', once(/game\.wasm/, isGone)],
    ['the host\'s page came in place of the program', once(/game\.wasm/, welcomes)],
    ['a login page was in the way', once(/pack/, leadsAway)],
    ['the host has had enough for some seconds', forAWhile(429)],
    ['the link is spoilt', () => false, '?language=%22de%22%3E&language'],
  ])
    test(what, () => open(browser, errs, words, page => page.waitForFunction(() => typeof Page === 'object' && Page.runs())));
});

test('Whoever comes back gets to his map, whatever of a new version', async t => {
  let fault = () => false;
  await open(browser, (...request) => fault(...request), '', async (page, site) => {
    await comeBack(page);
    const quicker = await page.evaluateOnNewDocument(() => {  // the page loses its patience four times as fast
      const {setInterval} = window;
      window.setInterval = (act, pause) => setInterval(act, pause / 4);
    });
    const kept = await page.evaluate(async () => (await (await caches.open('zestoria')).keys()).map(({url}) => url));
    // Gives whether the new version has opened.
    async function comesBack() {
      const before = await page.evaluate(async kept => {  // what has come of the new version goes, and the list of what both share
        const shelf = await caches.open('zestoria');
        for (const {url} of await shelf.keys())
          if (!kept.includes(url) || url.endsWith('/listed')) await shelf.delete(url);
        setTimeout(() => location.reload());
        return performance.timeOrigin;
      }, kept);
      await page.waitForFunction(before => performance.timeOrigin > before && typeof Page === 'object' && Page.runs() &&
        !document.getElementById('splash'), {timeout: 60000}, before);
      return isOpen(page, next);
    }

    const half = bytes => bytes.subarray(0, bytes.length / 2);
    const missing = isGone, silent = () => {}, late = (response, bytes) => setTimeout(() => response.end(bytes), 20000);
    const cut = (response, bytes) => response.end(half(bytes)), stuck = (response, bytes) => response.write(half(bytes));
    const [start, map] = next.packs.map(({address}) => address);
    for (const [what, part, answer] of [
      ['its page is cut', 'index.html', cut],
      ['its page gets stuck', 'index.html', stuck],
      ['its script is missing', next.script, missing],
      ['its script is cut', next.script, cut],
      ['its script is silent', next.script, silent],
      ['its program is missing', next.program.address, missing],
      ['its program gets stuck', next.program.address, stuck],
      ['its first pack comes late', start, late],
      ['its map is missing', map, missing],
      ['its map is silent', map, silent],
      ['everything is silent', '', silent],
    ])
      await t.test(what, async () => {
        fault = (name, response) => {
          if (!name.endsWith(part)) return hasOnlyNext(name, response);
          answer(response, files.get(name));
          return true;
        };
        const isNew = await comesBack();
        fault = () => false;
        site.hangUp();  // whoever still waits for an answer would keep others waiting
        assert(!isNew);
      });

    await page.removeScriptToEvaluateOnNewDocument(quicker.identifier);
    await t.test('but it opens on a line that crawls', async () => {
      fault = (name, response) => {
        if (!name.endsWith(next.script)) return hasNext(name, response);
        const bytes = files.get(name), each = Math.ceil(bytes.length / 13);  // a second
        for (let at = 0; at < bytes.length; at += each) setTimeout(() => response.write(bytes.subarray(at, at + each)), 1000 * at / each);
        setTimeout(() => response.end(), 13000);
        return true;
      };
      assert(await comesBack());
    });
  });
});
