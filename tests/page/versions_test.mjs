// The host gets a new version.
import assert from 'node:assert';
import {after, before, describe, test} from 'node:test';
import {Browser, cook, desktop, pause} from './browser.mjs';
import {hasNext, hasOnlyNext, host, isGone, isOpen, keeps, next, old, open, opens, saveData, started} from './hosts.mjs';

const music = 'deploy_ipad1/sounds/music_bazaarloop.mp3';
const miss = page => page.evaluate(name => void Package.here(Package.find(name), 1), music);
const isWhole = page => page.waitForFunction(() => hasNext(), {polling: 200});  // the new version

let browser;
before(async () => browser = await Browser.open(desktop));
after(() => browser.close());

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

  test('whoever plays goes on, and has it at the next visit, also without a line', () => {
    let errs = () => false;
    return open(browser, (...request) => errs(...request), '', async page => {
      await keeps(page);
      await page.reload();
      await started(page);
      await page.mouse.click(5, 5);
      errs = hasNext;
      await page.evaluate(async () => void (await navigator.serviceWorker.ready).update());
      await isWhole(page);
      await pause(1000);
      assert(await isOpen(page, old));
      errs = (name, response) => Boolean(response.destroy());
      await page.reload();
      assert(await isOpen(page, next));
      await started(page);
    });
  });

  test('unless he misses a file', () => {
    let isThere = false;
    return open(browser, (...request) => isThere && hasOnlyNext(...request), '', async page => {
      await keeps(page);
      await page.mouse.click(5, 5);
      isThere = true;
      await miss(page);
      await opens(page, next);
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

  test('it takes the place of the old one where there is no room for both', () => {
    let errs = () => false;
    return open(browser, (...request) => errs(...request), '', async page => {
      await keeps(page);
      const {usage} = await page.evaluate(() => navigator.storage.estimate());
      const browser = await page.createCDPSession(), {origin} = new URL(page.url());
      await browser.send('Storage.overrideQuotaForOrigin', {origin, quotaSize: usage + 1e6});
      errs = hasNext;
      await page.reload();
      await opens(page, next);
      await keeps(page);
      errs = (name, response) => Boolean(response.destroy());
      await page.reload();
      assert(await isOpen(page, next));
      await started(page);
    });
  });
});
