// What a page costs, on a phone's screen and without a graphics card:  node bench/page.mjs [how many times slower the processor]
// Its bytes: until the map shows to somebody new, and until he can cook. One turn of the game beside one on the desktop, in the busiest
// kitchen: both count what the game's own thread works.
import {execFileSync} from 'node:child_process';
import {readFileSync} from 'node:fs';
import {Browser, pause, phone, serve} from '../tests/page/browser.mjs';

const [, , slower = 1] = process.argv, seconds = 25;
const native = JSON.parse(execFileSync('build/play/benchmarks', ['--benchmark_filter=cookInTime', '--benchmark_format=json'],
                                       {stdio: ['ignore', 'pipe', 'ignore']})).benchmarks[0];

const server = await serve('--port', '0'), browser = await Browser.open(phone);

// Quicker lines bring more meanwhile of what can wait.
const megabits = 3, visit = readFileSync('browser/first_visit.txt', 'utf8').replace(/^(also|next pack).*/gm, '');
let bytes = 0, began;
const visited = await browser.play(server.address, visit, async page => {
  const line = await page.createCDPSession(), speed = megabits * 125000;
  await line.send('Network.enable');
  await line.send('Network.emulateNetworkConditions', {offline: false, latency: 60, downloadThroughput: speed, uploadThroughput: speed});
  line.on('Network.dataReceived', ({encodedDataLength, dataLength}) => bytes += encodedDataLength || dataLength);
  await page.exposeFunction('tell', key => {
    if (['startup_finished', 'kitchen_init_complete'].includes(key))
      console.log(`${(bytes / 1e6).toFixed(2)} MB and ${((Date.now() - began) / 1000).toFixed(1)} s until ${key}`);
  });
  await page.evaluateOnNewDocument(() => addEventListener('heard', ({detail}) => window.tell(detail)));
  began = Date.now();
});
await visited.close();

const page = await browser.program.newPage();
await page.setViewport(phone);
await page.evaluateOnNewDocument(() => {
  window.turns = [];
  const ask = requestAnimationFrame.bind(window);
  window.requestAnimationFrame = turn => ask(time => {
    const start = performance.now();
    turn(time);
    turns.push({start, work: performance.now() - start});
  });
});
const line = await page.createCDPSession();
await line.send('Emulation.setCPUThrottlingRate', {rate: +slower});
await page.goto(`${server.address}?language=en&level=land002_lvl0014&bot`);
await page.waitForFunction(() => window.turns.length > 600, {timeout: 300000});  // it has begun, and all is there
const before = await page.evaluate(() => turns.length);
await pause(seconds * 1000);
const turns = await page.evaluate(from => turns.slice(from), before);
await browser.close();
server.close();

const work = turns.map(turn => turn.work).sort((a, b) => b - a), gaps = turns.slice(1).map((turn, i) => turn.start - turns[i].start);
const mean = work.reduce((sum, one) => sum + one) / work.length, per = number => number.toFixed(1).padStart(7);
console.log(`            ms a turn   longest
desktop       ${per(native.real_time)}   ${per(native.longest)}
page          ${per(mean)}   ${per(work[0])}
${(turns.length / seconds).toFixed(1)} pictures a second, the longest wait for one ${Math.max(...gaps).toFixed(0)} ms`);
