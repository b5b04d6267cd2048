// The page speaks the player's language, and loads no other.
import assert from 'node:assert';
import {after, before, test} from 'node:test';
import {Browser, desktop} from './browser.mjs';
import {hasNext, host, isOpen, isWhole, keeps, next, saveData, started} from './hosts.mjs';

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
async function open(languages, words = '', context = browser.program.defaultBrowserContext(), use = () => {}) {
  const page = await context.newPage();
  page.setDefaultTimeout(200000);
  await page.evaluateOnNewDocument(value => Object.defineProperty(navigator, 'languages', {value}), languages);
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
  ])
    await t.test(`${languages} ${words}`, async () => {
      const context = await browser.program.createBrowserContext();
      asked = [];
      assert.equal(await open(languages, words, context), own);
      assert.equal(asked.flatMap(name => /strings_(\w+)\.json/.exec(name)?.[1] ?? []).join(), own);
      await context.close();
    });
});

test('Whoever comes back without a line plays in his language, also the next version, and in English if it is another one', async () => {
  await open(['de'], '', undefined, async page => {
    await keeps(page);
    errs = hasNext;
    await page.reload();
    await started(page);
    await isWhole(page);
  });
  errs = (name, response) => Boolean(response.destroy());
  site.hangUp();
  assert.equal(await open(['de'], '', undefined, async page => assert(await isOpen(page, next))), 'de_DE');
  assert.equal(await open(['en'], '?language=gi'), '');
});
