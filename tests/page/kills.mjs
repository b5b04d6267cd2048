// Kills the browser after wins, at random moments, and looks whether they are still there when it is opened again:
//
//     node tests/page/kills.mjs http://localhost:8000/ 20
//
// Wants Debian's chromium, and puppeteer-core in a folder node_modules. Only a page on localhost listens to the console's words.
import {mkdtempSync, readFileSync, rmSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import puppeteer from 'puppeteer-core';

const [, , address, times = 20] = process.argv;
const accessWord = JSON.parse(readFileSync(new URL('../../data/app/config-app.json', import.meta.url))).console.accessWord;
const profile = mkdtempSync(join(tmpdir(), 'kills-'));
const pause = milliseconds => new Promise(done => setTimeout(done, milliseconds));

// The game as somebody finds it who comes back.
async function open() {
  const browser = await puppeteer.launch({
    executablePath: '/usr/bin/chromium', headless: 'new', userDataDir: profile,
    args: ['--no-sandbox', '--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'],
  });
  const [page] = await browser.pages();
  await page.setViewport({width: 1280, height: 960});
  await page.evaluateOnNewDocument(() => {
    window.heard = [];
    addEventListener('heard', event => heard.push(event.detail));
  });
  const hears = key => page.waitForFunction(word => heard.includes(word), {timeout: 180000, polling: 20}, key);
  const say = async (text, leavesOpen = false) => {
    await page.keyboard.type(accessWord);
    await pause(300);
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
    await pause(200);
    if (leavesOpen) await page.keyboard.press('Escape');
  };
  await page.goto(`${address}?language=en&level=land001_lvl0007`);  // from here on no lesson comes in between
  await hears('startup_finished');
  await pause(2000);
  return {browser, page, hears, say};
}
async function coinsOf(game) {
  await game.say('scalar ps_softCash', true);
  const coins = await game.page.waitForFunction(
    () => FS.readFile('/own/storage/QZ.log', {encoding: 'utf8'}).match(/scalar ps_softCash  =  (\d+)/)?.[1], {timeout: 10000});
  return Number(await coins.jsonValue());
}

let lost = 0;
for (let round = 0, before = 0, delay = 0; ; ++round) {
  const game = await open(), coins = await coinsOf(game);
  if (round > 0) {
    console.log(`killed ${delay} ms after the win: ${coins - before} coins`);
    if (coins === before) ++lost;
  }
  if (round === Number(times)) {
    await game.browser.close();
    break;
  }
  before = coins;
  await game.say('supplies 50', true);
  await game.page.mouse.click(721, 703);  // "Cook!"
  await game.hears('kitchen_init_complete');
  await pause(4000);
  await game.say('endstar 3');
  await game.hears('avatar_anim_finish');  // and now the result opens
  delay = 100 + Math.round(400 * Math.random());
  await pause(delay);
  process.kill(-game.browser.process().pid, 'SIGKILL');  // with all that it has started
  await pause(500);
}
rmSync(profile, {recursive: true, force: true});
console.log(`${lost} of ${times} wins were lost`);
process.exit(lost ? 1 : 0);
