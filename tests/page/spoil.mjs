// Spiteful guests, on a thread of their own: else the player beside them would wait for them here, and not at the server.
import {parentPort, workerData} from 'node:worker_threads';
import {pause} from './serve.mjs';
import {Player, spite} from './players.mjs';

const {address, shapes, seconds, guests, lines} = workerData, others = [];
for (let guest = 0; guest < guests; ++guest) {
  const first = await new Player(address, true).enter();
  for (let line = 0; line < lines; ++line) others.push(Object.assign(new Player(address, true), {id: first.id, secret: first.secret, key: first.key}));
  first.agent.destroy();
}
parentPort.postMessage('begin');

// Once at least.
const end = Date.now() + seconds * 1000;
await Promise.all(others.map(async (other, i) => {
  do {
    const worst = spite[shapes[i % shapes.length]](other);
    await (typeof worst === 'string' ? other.send(worst) : worst).catch(() => pause(10));
  } while (Date.now() < end);
}));
process.exit();
