// Kills the browser after wins, at random moments, and looks whether they are still there when it is opened again:
//
//     node tests/page/kills.mjs 20
import {readFileSync} from 'node:fs';
import {Browser, desktop, pause, serve} from './browser.mjs';

const times = Number(process.argv[2] || 20);
const accessWord = JSON.parse(readFileSync('data/app/config-app.json')).console.accessWord;
const server = await serve('--alone'), browser = await Browser.open(desktop);

// The game as somebody finds it who comes back.
async function play() {
  const page = await browser.program.newPage();
  await page.setViewport(desktop);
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
  await page.goto(`${server.address}?language=en&level=land001_lvl0007`, {timeout: 120000});  // from here on no lesson comes in between
  await hears('startup_finished');
  await pause(2000);
  return {page, hears, say};
}
async function coinsOf({page, say}) {
  await say('scalar ps_softCash', true);
  const coins = await page.waitForFunction(
    () => FS.readFile('/own/storage/QZ.log', {encoding: 'utf8'}).match(/scalar ps_softCash  =  (\d+)/)?.[1], {timeout: 60000});
  return Number(await coins.jsonValue());
}

let lost = 0;
for (let round = 0, before = 0, delay = 0; ; ++round) {
  const game = await play(), coins = await coinsOf(game);
  if (round > 0) {
    console.log(`killed ${delay} ms after the win: ${coins - before} coins`);
    if (coins === before) ++lost;
  }
  if (round === times) break;
  before = coins;
  await game.say('supplies 50', true);
  await game.page.mouse.click(721, 703);  // "Cook!"
  await game.hears('kitchen_init_complete');
  await pause(4000);
  await game.say('endstar 3');
  await game.hears('avatar_anim_finish');  // and now the result opens
  delay = 100 + Math.round(400 * Math.random());
  await pause(delay);
  browser.kill();
  await pause(500);
  await browser.start();
}
await browser.close();
server.close();
console.log(`${lost} of ${times} wins were lost`);
process.exit(lost ? 1 : 0);
