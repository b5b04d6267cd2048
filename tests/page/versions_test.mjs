// The host gets a new version.
import assert from 'node:assert';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop, pause} from './browser.mjs';
import {comeBack, hasNext, hasOnlyNext, isGone, isOpen, next, old, open, opens, started} from './hosts.mjs';

let browser;
before(async () => browser = await Browser.open(desktop));
after(() => browser.close());

describe('When the host gets a new version', () => {
  test('the page goes over to it, also when its old files have gone before', async () => {
    let isThere = false, missed = 0;
    const loses = (name, response) => {
      if (!name.startsWith('/files/') || [old.program, old.packs[0]].some(({address}) => name === `/${address}`)) return false;
      ++missed;
      isGone(response);
      return true;
    };
    await open(browser, (...request) => isThere ? hasNext(...request) : loses(...request), '', async page => {
      await started(page);
      assert.notEqual(missed, 0);
      isThere = true;
      await opens(page, next);
      await started(page);
    });
  });

  test('also when it takes its time, and the browser has the old page', async () => {
    const slow = 6000;  // milliseconds
    let isThere = false;
    await open(browser, async (name, response) => {
      if (!isThere) return false;
      if (name === 'index.html') await pause(slow);
      return hasOnlyNext(name, response);
    }, '', async page => {
      await comeBack(page);
      isThere = true;
      await page.goto(`${page.url()}?level=land002_lvl0014`);  // a kitchen that the browser doesn't have
      assert(await isOpen(page, old), 'it begins with the old page');
      await opens(page, next);
    });
  });

  test('also when only music is missing', () => {
    let isThere = false;
    return open(browser, (...request) => isThere && hasOnlyNext(...request), '', async page => {
      await comeBack(page);
      isThere = true;
      await page.evaluate(() => void Package.here(Package.find('deploy_ipad1/sounds/music_bazaarloop.mp3'), 1));
      await opens(page, next);
    });
  });

  test('and back to the old one where the line breaks', () => {
    let isThere = false, isLeft = false;
    return open(browser, (name, response) => {
      isLeft ||= name === `/${next.program.address}`;
      return isLeft ? Boolean(response.destroy()) : isThere && hasOnlyNext(name, response);
    }, '', async page => {
      await comeBack(page);
      const script = 'wait startup_finished 60000\nraise skip_tutorials\nwait 5000\nconsole play 14\nwait 100000';
      await page.goto(`${page.url()}?script=${encodeURIComponent(script)}`);
      await started(page);
      isThere = true;  // and the kitchen isn't in the browser
      await opens(page, next);
      await opens(page, old);
      await started(page);
    });
  });

  test('which takes the place of the old one where there is no room for both', () => {
    let isThere = false, isCut = false;
    return open(browser, (...request) => isCut ? Boolean(request[1].destroy()) : isThere && hasNext(...request), '', async page => {
      await comeBack(page);
      const {usage} = await page.evaluate(() => navigator.storage.estimate());
      const browser = await page.createCDPSession(), {origin} = new URL(page.url());
      await browser.send('Storage.overrideQuotaForOrigin', {origin, quotaSize: usage + 2e6});
      isThere = true;
      await page.reload();
      await opens(page, next);
      const isKept = () => page.waitForFunction(async script => (await (await caches.match('/'))?.text())?.includes(script),
        {timeout: 30000}, next.script).then(() => true, () => false);
      for (let visits = 1; !await isKept(); ++visits) {  // a busy browser may still count what has gone: then the next visit keeps it
        assert(visits < 4);
        await page.reload();
        await opens(page, next);
      }
      isCut = true;
      await page.reload();
      await opens(page, next);
      await started(page);
    });
  });
});
