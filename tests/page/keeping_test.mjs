// Whoever keeps the players of a site, and does what site/README.md tells him.
import assert from 'node:assert';
import {execFileSync} from 'node:child_process';
import {mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {test} from 'node:test';
import {Player} from './players.mjs';
import {serve} from './serve.mjs';

const [putBack] = /rm -f players.*/.exec(readFileSync('site/README.md', 'utf8'));

test('After copies, ends of all kinds and moves everybody has his last win', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zestoria-kept-')), players = [];
  let folder = join(home, '0'), moves = 0, wins = 0, server;
  const open = async () => {
    server = await serve('--port', '0', '--database', join(folder, 'players.db'));
    for (const player of players) player.address = server.address;
  };
  const all = ask => Promise.all(players.map(async player => {
    const [{status, result}] = await ask(player);
    assert.equal(status, 0);
    player.agent.destroy();
    return result;
  }));
  const win = async () => {
    const values = {ps_softCash: [++wins, Date.now() * 1000], note: ['x'.repeat(100 * wins), Date.now() * 1000]};
    await all(player => player.ask([{action: 'player.endLevel', args: {stars: 3}, token: `${player.id} ${wins}`}], {values}));
  };
  const has = async (count, when) => {
    const coins = (await all(player => player.ask([{action: 'player.getScalars', args: {}}]))).map(result => result.ps_softCash);
    assert.deepEqual([...new Set(coins)], [count], when);
  };
  const move = () => {
    const next = join(home, `${++moves}`), files = readdirSync(folder).filter(name => name.startsWith('players.db'));
    mkdirSync(next);
    for (const name of files) renameSync(join(folder, name), join(next, name));
    folder = next;
    return files;
  };
  try {
    mkdirSync(folder);
    await open();
    while (players.length < 30) players.push(await new Player(server.address).enter());
    const nights = 3, copies = join(folder, 'copies');
    while (wins < nights) {
      await win();
      execFileSync('site/copy', [folder]);
    }

    for (const signal of ['SIGTERM', 'SIGINT', 'SIGKILL']) {
      await win();
      await server.close(signal);
      const files = move();
      if (signal !== 'SIGKILL') assert.deepEqual(files, ['players.db'], signal);
      await open();
      await has(wins, signal);
    }

    await win();
    await server.close('SIGKILL');
    renameSync(copies, join(folder, 'copies'));
    execFileSync('bash', ['-c', putBack.replace('Monday', '*')], {cwd: folder});
    await open();
    await has(nights, 'the copy');
    assert.ok(!readdirSync(folder).some(name => name.includes('damaged')));
  } finally {
    await server?.close('SIGKILL');
    rmSync(home, {recursive: true});
  }
});
