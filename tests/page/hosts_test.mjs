// Hosts that err for a while, or for good: the game starts as soon as it can, or the page says why it doesn't.
import assert from 'node:assert';
import {readFile} from 'node:fs/promises';
import {createServer} from 'node:http';
import {extname, join} from 'node:path';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop} from './browser.mjs';

const types = {'.html': 'text/html', '.js': 'text/javascript', '.json': 'application/json', '.wasm': 'application/wasm', '.webp': 'image/webp'};
const forEver = {'Cache-Control': 'public, max-age=31536000, immutable'};

// A plain host that packs nothing. `errs` may answer in its place, and says so then.
async function host(errs) {
  const server = createServer(async (request, response) => {
    const {pathname} = new URL(request.url, 'http://host'), name = pathname === '/' ? 'index.html' : pathname;
    response.setHeader('Content-Type', types[extname(name)] ?? 'application/octet-stream');
    if (errs(name, response)) return;
    const bytes = await readFile(join('build/browser/site', name)).catch(() => null);
    response.writeHead(bytes ? 200 : 404).end(bytes);
  });
  await new Promise(done => server.listen(0, '127.0.0.1', done));
  return {
    address: `http://localhost:${server.address().port}/`,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}

// What a host may say in place of a file. The browser keeps all of that.
const welcomes = response => response.writeHead(200, {...forEver, 'Content-Type': 'text/html'}).end('<!doctype html>Welcome!');
const isGone = response => response.writeHead(404, forEver).end();
const leadsAway = response => response.writeHead(301, {...forEver, Location: 'http://127.0.0.1:9/'}).end();
const once = (file, answer) => {
  let hasErred = false;
  return (name, response) => {
    if (hasErred || !file.test(name)) return false;
    answer(response);
    return hasErred = true;
  };
};
const forAWhile = (...status) => {
  const until = Date.now() + 5000;
  return (name, response) => name !== 'index.html' && Date.now() < until && Boolean(response.writeHead(...status).end());
};
let browser;
before(async () => browser = await Browser.open(desktop));
after(() => browser.close());

async function open(errs, words, use) {
  const site = await host(errs), page = await browser.program.newPage();
  try {
    await page.setViewport(desktop);
    await page.goto(site.address + words);
    await use(page);
  } finally {
    await page.close();
    site.close();
  }
}

describe('The game starts though', () => {
  for (const [what, errs, words = ''] of [
    ['a script comes late', once(/package/, isGone)],
    ['the host\'s page came in place of a script', once(/page\.\w+\.js/, welcomes)],
    ['the last script comes late', once(/game.*js/, isGone)],
    ['the program comes late', once(/game\.wasm/, isGone)],
    ['the host\'s page came in place of the program', once(/game\.wasm/, welcomes)],
    ['a login page was in the way', once(/pack/, leadsAway)],
    ['the host has had enough for some seconds', forAWhile(429)],
    ['the link is spoilt', () => false, '?language=%22de%22%3E&language'],
  ])
    test(what, () => open(errs, words, page => page.waitForFunction(() => typeof Page === 'object' && Page.runs(), {timeout: 120000})));
});

const asText = (name, response) => {
  if (name.endsWith('.js')) response.setHeader('Content-Type', 'text/plain').setHeader('X-Content-Type-Options', 'nosniff');
};
test('A host whose scripts no browser runs is told so', () => open(asText, '?language=de', page =>
  page.waitForFunction(() => document.getElementById('words').textContent.includes('text/javascript'), {timeout: 30000})));

test('Who comes back plays though the host takes every request and answers none', () => {
  let hangs = false;
  return open(() => hangs, '', async page => {
    const started = () => page.waitForFunction(() => typeof Page === 'object' && Page.runs() && !document.getElementById('splash'),
                                               {timeout: 60000});
    await started();
    await page.evaluate(() => navigator.serviceWorker.ready);
    hangs = true;
    await page.reload();
    await started();
  });
});
