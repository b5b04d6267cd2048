// What players cost a game server, and what one of them can do to all others:
//
//   node bench/server.mjs [players, 5000]
//
// A real game tells first what it sends when somebody wins a level. So does each player then, every three minutes. The other minutes belong
// to guests who do their worst, each connection with 1 MB a second.
import {spawn} from 'node:child_process';
import {mkdtempSync, rmSync, statSync, writeFileSync} from 'node:fs';
import {createServer} from 'node:http';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {pause, serve} from '../tests/page/serve.mjs';
import {Player, spite, waitBeside} from '../tests/page/players.mjs';

const [, , count = 5000] = process.argv, secondsForALevel = 180, seconds = 60;
const folder = mkdtempSync(join(tmpdir(), 'zestoria-load-')), database = join(folder, 'players.db');
const server = await serve('--port', '0', '--database', database);
process.on('exit', () => {
  server.close();
  rmSync(folder, {recursive: true});
});

// From the start of a level to its end.
async function recordLevel() {
  const script = join(folder, 'level.txt'), heard = [];
  writeFileSync(script, 'wait 2000000000');
  let ended;
  const end = new Promise(done => ended = done);
  const between = createServer(async (asked, answer) => {
    const body = (await asked.toArray()).join(''), batch = new URLSearchParams(body).get('batch');
    const given = await fetch(server.address + asked.url.slice(1), {method: asked.method, ...(body && {body: new URLSearchParams(body)})});
    answer.writeHead(given.status).end(await given.text());
    if (!batch) return;
    const {commands, values} = JSON.parse(batch), has = action => commands.some(command => command.action === action);
    if (has('player.startLevel') || heard.length > 0) heard.push({commands, values, size: body.length});
    if (has('player.endLevel')) ended();
  }).listen(0);
  const game = spawn('build/play/zestoria', ['--headless', '--fresh', '--bot', '--level', 'land002_lvl0014', '--script', script,
                                             '--server', `http://localhost:${between.address().port}/`],
                     {stdio: ['ignore', 'ignore', 'inherit'], env: {...process.env, XDG_DATA_HOME: folder}});
  await end;
  game.kill('SIGKILL');
  between.close();
  return heard;
}

let given = 0;
const win = async (player, level) => {
  for (const {commands, values} of level) {
    const renewed = commands.map(({action, args}) => (
      {action, args: {...args, playerId: player.id, deviceId: player.id}, token: `${Date.now()}_${++given}`}));
    const changed = Object.entries(values).map(([key, [value]]) => [key, [value, Date.now() * 1000 + ++given]]);
    const answers = await player.ask(renewed, {values: Object.fromEntries(changed)});
    if (answers.some(({status}) => status !== 0)) throw new Error(`A player was refused: ${JSON.stringify(answers).slice(0, 400)}`);
  }
};

const level = await recordLevel();
for (const {commands, values, size} of level)
  console.log(`A level brings ${commands.length} commands and ${Object.keys(values).length} values in ${(size / 1000).toFixed(0)} KB.`);

const players = [];
while (players.length < count) players.push(...await Promise.all(Array.from({length: 50}, () => new Player(server.address).enter())));

const before = server.worked(), began = Date.now(), waits = [];
for (let wins = 0; Date.now() < began + seconds * 1000; ++wins) {
  await pause(began + wins * 1000 * secondsForALevel / count - Date.now());
  const asked = performance.now();
  win(players[wins % count], level).then(() => waits.push(performance.now() - asked));
}
const share = (server.worked() - before) / 1000 / seconds, typical = waits.sort((a, b) => a - b)[waits.length >> 1];
console.log(`${count} players at once take ${(100 * share).toFixed(0)} % of a core.
The server keeps a level within ${typical.toFixed(0)} ms, and ${waits.at(-1).toFixed(0)} ms at most.
The file of the players has ${(statSync(database).size / 1e6).toFixed(0)} MB.

How long others wait, in milliseconds, while a spiteful guest sends`);
const measure = async (what, shapes, others) =>
  console.log(what.padEnd(40) + (await waitBeside(server.address, shapes, 1, others)).toFixed(0).padStart(6));
const all = Object.keys(spite);
for (const shape of all) await measure(shape, [shape]);
await measure('all of that, by 40 connections', all, {lines: 40});
await measure('all of that, as 30 guests', all, {guests: 30});
process.exit();
