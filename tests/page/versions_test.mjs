// The host gets a new version.
import assert from 'node:assert';
import {after, before, describe, test} from 'node:test';
import {Browser, cook, desktop, pause} from './browser.mjs';
import {has, hasNext, hasOnlyNext, host, isGone, isOpen, isWhole, keeps, makeVersion, next, old, open, opens, saveData, speak, speaksGerman, started} from './hosts.mjs';

const music = 'deploy_ipad1/sounds/music_bazaarloop.mp3';
const miss = page => page.evaluate(name => void Package.here(Package.find(name), 1), music);
const breaks = (name, response) => Boolean(response.destroy());
const getStars = `
  wait startup_finished 60000
  console scalar land001_lvl0001_stars=2
  wait 1000`;
const hasStars = `
  wait startup_finished 60000
  wait 3000
  expect land001_lvl0001/container_stars visible 1`;

// What else befalls the host, or the browser, as the new version comes. Each may give an answer in its place.
const differs = (name, response) => void response.setHeader('Vary', 'User-Agent');
const lacksAPack = ({packs}) => (name, response) => name === `/${packs.at(-1).address}` && Boolean(response.writeHead(503).end());
const isHalfDone = ({files}) => {
  const page = files.get('index.html'), answers = [() => 'old', response => Boolean(response.end(page.subarray(0, page.length / 2)))];
  return (name, response) => name === 'index.html' && answers.length > 0 && answers.shift()(response);
};
const cuts = ({files}) => {
  const cut = new Set();
  return (name, response) => {
    if (!name.startsWith('/files/') || cut.has(name) || !files.has(name)) return false;
    cut.add(name);
    response.writeHead(200, {'Content-Length': files.get(name).length});
    response.write(files.get(name).subarray(0, files.get(name).length / 2), () => response.destroy());
    return true;
  };
};
async function fillDisk(page) {
  const browser = await page.createCDPSession(), {origin} = new URL(page.url());
  const {usage} = await page.evaluate(() => navigator.storage.estimate());
  await browser.send('Storage.overrideQuotaForOrigin', {origin, quotaSize: usage + 1e6});
  return () => browser.send('Storage.overrideQuotaForOrigin', {origin});
}
const damageShelf = page => page.evaluate(async () => {
  const shelf = await caches.open('zestoria');
  for (const request of await shelf.keys()) {
    const {headers} = await shelf.match(request), bytes = new Uint8Array(await (await shelf.match(request)).arrayBuffer());
    bytes[bytes.length >> 1] ^= 255;
    if (/\.\w{8}\./.test(request.url)) await shelf.put(request, new Response(bytes, {headers}));
  }
});
// The browser ends the worker while it brings the program, as phones do that fall asleep.
const endsWorker = ({program}) => {
  let browser;
  return async (name, response, page) => {
    if (browser || name !== `/${program.address}`) return false;
    browser = await page.createCDPSession();
    await browser.send('ServiceWorker.enable');
    await browser.send('ServiceWorker.stopAllWorkers');
    return Boolean(response.destroy());
  };
};

const lacksAPicture = ({files}) => {
  for (const name of ['index.html', '/worker.js'])
    files.set(name, Buffer.from(String(files.get(name)).replace(/icon\.[\da-f]{8}/g, 'icon.00000000')));
  return () => false;
};

let browser;
before(async () => browser = await Browser.open(desktop));
after(() => browser.close());

test('Whoever comes back opens what he has, and the new version the next time, also without a line, in his language, though', async t => {
  let errs = () => false;
  const site = await host((...request) => errs(...request));
  try {
    const page = await browser.play(site.address, getStars, saveData);
    await speak(page, 'de');
    await page.goto(site.address);
    await keeps(page);
    let before = old, number = 1;
    for (const [what, fault, prepare] of [
      ['the host answers each browser in its own way', () => differs],
      ['it never gives one of the packs', lacksAPack],
      ['it has lost a picture of the page', lacksAPicture],
      ['it breaks each line', cuts],
      ['it has the old page, and then half of the new one', isHalfDone],
      ['the browser ends the worker', endsWorker],
      ['the browser has room for one version only', () => () => false, fillDisk],
      ['all that the browser keeps is damaged', () => () => false, damageShelf],
    ])
      await t.test(what, async () => {
        const after = await makeVersion(number++), act = fault(after);
        const gives = has(after), gaveBefore = before === old ? () => false : has(before);
        const makeGood = await prepare?.(page);
        errs = async (name, response) => {
          const answer = await act(name, response, page);
          return answer === 'old' ? gaveBefore(name, response) : answer || gives(name, response) || gaveBefore(name, response);
        };
        await page.reload({waitUntil: 'domcontentloaded'});
        await started(page, 20000);
        assert(await isOpen(page, before));
        await isWhole(page);
        assert(await isOpen(page, before), 'whoever plays goes on');
        errs = breaks;
        await page.reload({waitUntil: 'domcontentloaded'});
        await started(page, 20000);
        assert(await isOpen(page, after));
        assert(await speaksGerman(page));
        await makeGood?.();
        before = after;
      });
    await page.close();
    await browser.play(site.address, hasStars);
  } finally {
    site.close();
  }
});

describe('When the host gets a new version', () => {
  test('a first visit goes over to it, also when the old files have gone before', async () => {
    let isThere = false, missed = 0;
    const loses = (name, response) => {
      if (!name.startsWith('/files/') || [old.program, old.packs[0]].some(({address}) => name === `/${address}`)) return false;
      ++missed;
      isGone(response);
      return true;
    };
    await open(browser, (...request) => isThere ? hasNext(...request) : loses(...request), '', async page => {
      await page.evaluateOnNewDocument(() => {  // the page waits for a fifth of its time
        const {setTimeout} = window;
        window.setTimeout = (act, pause) => setTimeout(act, pause / 5);
      });
      await page.reload();
      await started(page);
      assert.notEqual(missed, 0);
      isThere = true;
      await opens(page, next);
      await started(page);
    });
  });

  test('whoever misses a file goes over to it, and his other tab doesn\'t take the game', () => {
    let isThere = false;
    return open(browser, (...request) => isThere && hasOnlyNext(...request), '', async (page, site) => {
      await keeps(page);
      const other = await browser.newPage();
      await other.goto(site.address);
      await other.waitForFunction(() => document.getElementById('words').textContent);  // that the game is open in another one
      await page.bringToFront();
      isThere = true;
      await miss(page);
      await opens(page, next);
      await started(page, 20000);
      await other.close();
    });
  });

  test('but nobody loses a level', async () => {
    let isThere = false;
    const site = await host((...request) => isThere && hasOnlyNext(...request));
    try {
      const page = await browser.play(site.address, `
        wait startup_finished 60000
        raise skip_tutorials
        wait 1000
        ${cook(3)}`, saveData);
      await keeps(page);
      isThere = true;
      await miss(page);
      await isWhole(page);
      await pause(2000);
      assert(await isOpen(page, old));
      await page.close();
    } finally {
      site.close();
    }
  });

  test('it stands back while he waits for something else', () => {
    const happened = [], picture = 'deploy_ipad1/images/img_map_6.png';
    let isThere = false;
    return open(browser, async (name, response) => {
      if (name.includes('/img_map_6.')) {
        await pause(1000);
        happened.push('he has it');
      }
      if (!isThere || name !== `/${next.program.address}`) return isThere && hasNext(name, response);
      const bytes = next.files.get(name), from = Number(/\d+/.exec(response.req.headers.range)?.[0] ?? 0);
      happened.push(from ? 'it goes on' : 'it begins');
      response.writeHead(from ? 206 : 200, {'Accept-Ranges': 'bytes', 'Content-Length': bytes.length - from});
      from ? response.end(bytes.subarray(from)) : response.write(bytes.subarray(0, 100000));
      response.on('close', () => response.writableEnded || happened.push('it stands back'));
      return true;
    }, '', async page => {
      await keeps(page);
      isThere = true;
      await page.evaluate(async () => void (await navigator.serviceWorker.ready).update());
      while (!happened.length) await pause(100);
      await pause(500);
      await page.evaluate(name => void Package.here(Package.find(name), 1), picture);
      await isWhole(page);
      assert.deepEqual(happened, ['it begins', 'it stands back', 'he has it', 'it goes on']);
    });
  });

  test('it is there the next time also where browsers keep the page, but nothing for it', () => {
    let isThere = false, looks = 0;
    return open(browser, (name, response) => {
      if (name === 'index.html') response.on('finish', () => ++looks);
      if (isThere) return hasNext(name, response);
      response.setHeader('Cache-Control', 'max-age=86400');
      return false;
    }, '', async (page, site) => {
      const visit = async version => {
        await page.goto('about:blank');
        looks = 0;
        await page.goto(site.address.replace('localhost', '0.0.0.0'));  // which isn't safe, so there is no worker
        await started(page);
        assert(await isOpen(page, version));
      };
      await visit(old);
      while (looks < 2) await pause(100);  // for the page, and for the next one
      await pause(500);
      isThere = true;
      await visit(old);
      while (looks < 1) await pause(100);
      await pause(500);
      await visit(next);
    });
  });
});
