// `localserver` in a network with strangers.
import assert from 'node:assert';
import {mkdtemp, rm} from 'node:fs/promises';
import {connect} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {test} from 'node:test';
import {pause, serve} from './serve.mjs';
import {Player, spite, waitBeside} from './players.mjs';
import {Site} from './site.mjs';

// On a busy machine somebody may take longer to ask than the server waits for him. Then he asks again.
async function visit(address, triesLeft = 5) {
  try {
    const answer = await fetch(address, {headers: {Connection: 'close'}, signal: AbortSignal.timeout(20000)});
    return await answer.text();
  } catch (error) {
    if (triesLeft === 0) throw error;
    return visit(address, triesLeft - 1);
  }
}

// Connections that say this first, and then a letter now and then.
async function openMany(address, count, words) {
  const {port} = new URL(address), lines = [];
  while (lines.length < count) {
    const one = connect(port, '127.0.0.1').on('error', () => {});
    await new Promise(done => one.on('connect', done).on('close', done));
    one.write(words);
    lines.push(one);
  }
  const drip = setInterval(() => lines.forEach(one => one.write('x')), 1000);
  return () => {
    clearInterval(drip);
    lines.forEach(one => one.destroy());
  };
}

for (const [name, open] of [['the page', () => serve('--alone')], ['the site', () => Site.open()]])
  test(`Hundreds of slow connections keep nobody else from ${name}`, async () => {
    const server = await open(), end = await openMany(server.address, 700, 'GET / HTTP/1.1\r\nX: ');
    try {
      for (let visits = 0; visits < 5; ++visits) {
        assert((await visit(`${server.address}${name === 'the site' ? 'game/' : ''}`)).includes('Zestoria'));
        await pause(500);
      }
    } finally {
      end();
      await server.close();
    }
  });

test('Who opens hundreds of connections and asks nothing ends nobody else\'s', async () => {
  const site = await Site.open();
  try {
    const ada = await site.enter('Ada'), {version} = await ada.ask('news'), waits = ada.ask('news', {version});
    const end = await openMany(site.address, 700, '');
    await site.enter('Ben');
    assert.equal(Object.keys((await waits).friends).length, 1);
    end();
  } finally {
    await site.close();
  }
});

test('Large posts that never end keep nobody from telling what he has won in weeks', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zestoria-posts-'));
  const server = await serve('--port', '0', '--database', join(folder, 'players.db')), player = await new Player(server.address).enter();
  const end = await openMany(server.address, 590, `POST / HTTP/1.1\r\nContent-Length: 16000000\r\n\r\nbatch=${'x'.repeat(1e6)}`);
  try {
    const action = 'player.startLevel', args = {level: 'land001_lvl0005', much: 'x'.repeat(250)};
    const commands = Array.from({length: 9000}, (_, i) => ({action, args, token: `${i}`}));
    let answers;
    for (let tries = 0; tries < 10 && !answers; ++tries) answers = await player.ask(commands).catch(() => null);  // as games do
    assert.equal(answers?.length, commands.length);
  } finally {
    end();
    player.agent.destroy();
    await server.close();
    await rm(folder, {recursive: true});
  }
});

test('Guests who do their worst delay nobody by more than a second', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zestoria-spite-'));
  const server = await serve('--port', '0', '--database', join(folder, 'players.db'));
  const check = async (shapes, others) => {
    const longest = await waitBeside(server.address, shapes, 0.5, {clock: server.worked, ...others});
    assert(longest < 1000, `${shapes}, ${JSON.stringify(others)}: ${longest.toFixed(0)} ms`);
  };
  try {
    for (const shape of Object.keys(spite)) await check([shape]);
    const longest = ['values', 'logins', 'friends', 'wins', 'new players'];
    for (const others of [{lines: 40}, {guests: 30}]) await check(longest, others);
  } finally {
    await server.close();
    await rm(folder, {recursive: true});
  }
});
