// The page speaks the player's language, and loads no other.
import assert from 'node:assert';
import {after, before, describe, test} from 'node:test';
import {Browser, desktop} from './browser.mjs';
import {hasNext, host, isOpen, isWhole, keeps, next, saveData, speak, started} from './hosts.mjs';

let browser, site, asked = [], errs = name => void asked.push(name);
before(async () => {
  browser = await Browser.open(desktop);
  site = await host((...request) => errs(...request));
});
after(async () => {
  site.close();
  await browser.close();
});

// Gives whose texts the page has beside the English ones.
async function open(languages, words, context, use = () => {}) {
  const page = await context.newPage();
  page.setDefaultTimeout(200000);
  await speak(page, ...languages);
  await saveData(page);
  await page.goto(site.address + words);
  await started(page);
  await use(page);
  const texts = await page.evaluate(() => ['de_DE', 'gi_GI'].filter(code => Package.find(`patches/strings_${code}.json`) >= 0));
  await page.close();
  return texts.join();
}

test('It is the first one of the browser\'s that the game knows, or what the address says', async t => {
  for (const [languages, words, own] of [
    [['de-AT', 'en'], '', 'de_DE'], [['nl', 'de'], '', 'de_DE'], [['en-GB', 'de'], '', ''], [['nl'], '', ''], [['en'], '?language=gi', 'gi_GI'],
    [['de'], '?language=nl', 'de_DE'],
  ])
    await t.test(`${languages} ${words}`, async () => {
      const context = await browser.program.createBrowserContext();
      asked = [];
      assert.equal(await open(languages, words, context), own);
      assert.equal(asked.flatMap(name => /strings_(\w+)\.json/.exec(name)?.[1] ?? []).join(), own);
      await context.close();
    });
});

describe('Whoever comes back without a line plays in his language', () => {
  for (const [when, before, ofBrowser] of [
    ['also where his browser speaks another one, and when progress needs room', 'de', 'en'], ['also where he spoke another one before', 'en', 'de'],
  ])
    test(when, async () => {
      const browser = await Browser.open(desktop, {args: [`--accept-lang=${ofBrowser}`]}), context = browser.program.defaultBrowserContext();
      try {
        errs = () => false;
        await open([before], '', context, async page => {
          await keeps(page);
          errs = hasNext;
          await page.reload();
          await started(page);
          await isWhole(page);
          await page.evaluate(() => Package.makeRoom());
        });
        errs = (name, response) => Boolean(response.destroy());
        site.hangUp();
        assert.equal(await open(['de'], '', context, async page => assert(await isOpen(page, next))), 'de_DE');
        assert.equal(await open(['en'], '?language=gi', context), '', 'in English if it is another one');
      } finally {
        await browser.close();
      }
    });
});
