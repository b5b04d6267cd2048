// `localserver` in a network with strangers.
import assert from 'node:assert';
import {mkdtemp, rm} from 'node:fs/promises';
import {connect} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {test} from 'node:test';
import {pause, serve} from './serve.mjs';
import {spite, waitBeside} from './players.mjs';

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

test('Hundreds of slow connections keep nobody else out', async () => {
  const server = await serve('--alone'), {port} = new URL(server.address), slow = [];
  const drip = setInterval(() => slow.forEach(one => one.write('x')), 1000);
  try {
    while (slow.length < 700) {
      const one = connect(port, '127.0.0.1').on('error', () => {});
      await new Promise(done => one.on('connect', done).on('close', done));
      one.write('GET / HTTP/1.1\r\nX: ');
      slow.push(one);
    }
    for (let visits = 0; visits < 5; ++visits) {
      assert((await visit(server.address)).includes('Zestoria'));
      await pause(500);
    }
  } finally {
    clearInterval(drip);
    slow.forEach(one => one.destroy());
    server.close();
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
