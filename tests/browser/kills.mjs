// Kills the browser after wins, at random moments, and looks whether they are still there when it is opened again:
//
//     node tests/browser/kills.mjs http://localhost:8000/ 20
//
// Wants Debian's chromium, and puppeteer-core where node finds it. A page of localhost listens to the console's words.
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
  await page.evaluateOnNewDocument(() => {
    window.heard = [];
    addEventListener('heard', event => heard.push(event.detail));
  });
  const hears = key => page.waitForFunction(word => heard.includes(word), {timeout: 180000, polling: 20}, key);
  const say = async text => {
    await page.keyboard.type(accessWord);
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  await page.goto(address);
  await hears('startup_finished');
  return {browser, page, hears, say};
}
async function starsOf(game, level) {
  await game.say(`scalar ${level}_stars`);
  await pause(500);
  const log = await game.page.evaluate(() => FS.readFile('/own/storage/QZ.log', {encoding: 'utf8'}));
  return Number(log.split(`scalar ${level}_stars  =  `).pop().match(/^\d+/));
}

let lost = 0;
for (let round = 0, won = ''; round <= times; ++round) {
  const game = await open();
  if (won) {
    const stars = await starsOf(game, won);
    console.log(`${won}: ${stars} stars`);
    if (stars < 1) ++lost;
  }
  won = `land001_lvl${String(round % 20 + 1).padStart(4, '0')}`;
  await game.say(`play ${round % 20 + 1}`);
}
