// Hosts that err for a while, or for good: the game starts as soon as it can, or the page says why it doesn't.
import assert from 'node:assert';
import {readFile} from 'node:fs/promises';
import {createServer} from 'node:http';
import {gzipSync} from 'node:zlib';
import {extname, join} from 'node:path';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop, pause} from './browser.mjs';

const types = {'.html': 'text/html', '.js': 'text/javascript', '.json': 'application/json', '.wasm': 'application/wasm', '.webp': 'image/webp'};
const forEver = {'Cache-Control': 'public, max-age=31536000, immutable'};

// A plain host that packs nothing. `errs` may answer in its place, and says so then.
async function host(errs) {
  const server = createServer(async (request, response) => {
    const {pathname} = new URL(request.url, 'http://host'), name = pathname === '/' ? 'index.html' : pathname;
    response.setHeader('Content-Type', types[extname(name)] ?? 'application/octet-stream');
    if (await errs(name, response)) return;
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
  const site = await host(errs), page = await browser.newPage();
  try {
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
    test(what, () => open(errs, words, page => page.waitForFunction(() => typeof Page === 'object' && Page.runs())));
});

const asText = (name, response) => {
  if (name.endsWith('.js')) response.setHeader('Content-Type', 'text/plain').setHeader('X-Content-Type-Options', 'nosniff');
};
test('A host whose scripts no browser runs is told so', () => open(asText, '?language=de', page =>
  page.waitForFunction(() => document.getElementById('words').textContent.includes('text/javascript'))));

const started = page => page.waitForFunction(() => typeof Page === 'object' && Page.runs() && !document.getElementById('splash'));

describe('When the host gets a new version, the page goes over to it', async () => {
  const read = name => readFile(join('build/browser/site', name), 'utf8');
  const index = await read('index.html'), [oldScript] = /package\.[\da-f]{8}\.js/.exec(index), oldText = await read(oldScript);
  const {program, packs: [start]} = JSON.parse(/const listed = (.*);/.exec(oldText)[1]);
  const runs = (page, script) => page.waitForFunction(name => document.querySelector(`script[src="${name}"]`), {}, script);
  // It differs from the old one only by a script, whose name holds its checksum.
  function makeVersion(change = text => text) {
    const text = `${change(oldText)}\n`, sum = gzipSync(text).subarray(-8).readUInt32LE();  // a gzip file ends with sum and length
    const script = `package.${sum.toString(16).padStart(8, '0')}.js`;
    return {
      script,
      isOpen: page => runs(page, script),
      answers(name, response) {
        if (name === 'index.html') response.end(index.replaceAll(oldScript, script));
        else if (name.endsWith(script)) response.end(text);
        else return false;
        return true;
      },
    };
  }
  const next = makeVersion();
  // Somebody's second visit, when all of the old version is in his browser, and nothing else.
  async function comeBack(page) {
    await page.evaluateOnNewDocument(() => Object.defineProperty(navigator, 'connection', {value: {saveData: true}}));
    await page.reload();
    await started(page);
    await page.evaluate(() => navigator.serviceWorker.ready);
  }

  test('also when its old files have gone before it is there', async () => {
    let isThere = false, missed = 0;
    const loses = (name, response) => {
      if (!name.startsWith('/files/') || [program, start].some(({address}) => name === `/${address}`)) return false;
      ++missed;
      isGone(response);
      return true;
    };
    await open((...request) => isThere ? next.answers(...request) : loses(...request), '', async page => {
      await started(page);
      assert.notEqual(missed, 0);
      isThere = true;
      await next.isOpen(page);
      await started(page);
    });
  });

  test('also when it takes its time, and the browser has the old page', async () => {
    const slow = 6000;  // milliseconds
    let isThere = false;
    await open(async (name, response) => {
      if (!isThere) return false;
      if (name === 'index.html') await pause(slow);
      if (!name.startsWith('/files/')) return next.answers(name, response);
      isGone(response);
      return true;
    }, '', async page => {
      await comeBack(page);
      isThere = true;
      await page.goto(`${page.url()}?level=land002_lvl0014`);  // a kitchen that the browser doesn't have
      assert(await page.$(`script[src="${oldScript}"]`), 'it begins with the old page');
      await next.isOpen(page);
    });
  });

  test('also when only music is missing', () => {
    let isThere = false;
    return open((name, response) => {
      if (!isThere || !name.startsWith('/files/')) return isThere && next.answers(name, response);
      isGone(response);
      return true;
    }, '', async page => {
      await comeBack(page);
      isThere = true;
      await page.evaluate(() => void Package.here(Package.find('deploy_ipad1/sounds/music_bazaarloop.mp3'), 1));
      await next.isOpen(page);
    });
  });

  const withOtherProgram = makeVersion(text => text.replaceAll(program.checksum, '00000000'));
  for (const [what, isCut] of [['the line breaks', true], ['only half of the new one is there', false]])
    test(`and back to the old one where ${what}`, () => {
      let isThere = false, isLeft = false;
      return open((name, response) => {
        if (!isThere) return false;
        if (isCut && isLeft) response.destroy();
        else if (!withOtherProgram.answers(name, response)) isGone(response);
        isLeft ||= name.endsWith(withOtherProgram.script);
        return true;
      }, '', async page => {
        await comeBack(page);
        const script = 'wait startup_finished 60000\nraise skip_tutorials\nwait 5000\nconsole play 14\nwait 100000';
        await page.goto(`${page.url()}?script=${encodeURIComponent(script)}`);
        await started(page);
        isThere = true;  // and the kitchen isn't in the browser
        await withOtherProgram.isOpen(page);
        await runs(page, oldScript);
        await started(page);
      });
    });

  test('which takes the place of the old one where there is no room for both', () => {
    const withOtherPacks = makeVersion(text => text.replaceAll('files/pack.', 'files/new.'));
    let isThere = false, isCut = false;
    const errs = (name, response) => isCut ? Boolean(response.destroy()) : isThere && withOtherPacks.answers(name, response);
    return open(errs, '', async page => {
      await comeBack(page);
      const {usage} = await page.evaluate(() => navigator.storage.estimate());
      const browser = await page.createCDPSession(), {origin} = new URL(page.url());
      await browser.send('Storage.overrideQuotaForOrigin', {origin, quotaSize: usage + 2e6});
      isThere = true;
      await page.reload();
      await withOtherPacks.isOpen(page);
      const isKept = () => page.waitForFunction(async script => (await (await caches.match('/')).text()).includes(script),
        {timeout: 30000}, withOtherPacks.script).then(() => true, () => false);
      for (let visits = 1; !await isKept(); ++visits) {  // a busy browser may still count what has gone: then the next visit keeps it
        assert(visits < 4);
        await page.reload();
        await withOtherPacks.isOpen(page);
      }
      isCut = true;
      await page.reload();
      await withOtherPacks.isOpen(page);
      await started(page);
    });
  });
});

test('Who comes back plays though the host takes every request and answers none', () => {
  let hangs = false;
  return open(() => hangs, '', async page => {
    await started(page);
    await page.evaluate(() => navigator.serviceWorker.ready);
    hangs = true;
    await page.reload();
    await started(page);
  });
});
