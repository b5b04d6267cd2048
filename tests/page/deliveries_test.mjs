// What the page brings over bad lines (browser/deliveries.js) arrives, whole and right. Time passes twenty times as fast.
import assert from 'node:assert/strict';
import {readFileSync} from 'node:fs';
import {createServer} from 'node:http';
import {gzipSync} from 'node:zlib';
import test from 'node:test';
import vm from 'node:vm';

const quicker = 20;
const bytes = Uint8Array.from({length: 300000}, (_, i) => i * i >> 5);
const sum = part => gzipSync(part).subarray(-8).readUInt32LE().toString(16).padStart(8, '0');  // a gzip file ends with sum and length
const pieces = [0, 100000, 100001].map((from, i, all) => {
  const part = bytes.subarray(from, all[i + 1]);
  return {size: part.length, checksum: sum(part)};
});

// Each request gets the next answer, and the last one again and again. `shelf` is what the browser keeps for good.
async function visit(answers, use, shelf = new Map()) {
  const asked = [];
  const server = createServer((request, response) => {
    const from = Number(/bytes=(\d+)-/.exec(request.headers.range)?.[1] ?? 0);
    asked.push({url: request.url, from});
    answers[Math.min(asked.length, answers.length) - 1](response, from);
  });
  await new Promise(done => server.listen(0, '127.0.0.1', done));
  const listeners = {}, errors = new Map();  // which the browser keeps
  const window = vm.createContext({
    AbortController, Response, Uint8Array, Int32Array, Promise, Error, Object, console: {warn() {}},
    setTimeout: (call, milliseconds) => setTimeout(call, milliseconds / quicker), clearTimeout,
    addEventListener: (name, call) => listeners[name] = call,
    Date: {now: () => Date.now() * quicker},
    caches: {open: async () => ({
      match: async address => shelf.get(address)?.clone(),
      put: async (address, answer) => shelf.set(address, answer),
    })},
    fetch: async (address, options) => {
      if (options.cache === 'force-cache' && errors.has(address)) return errors.get(address)();
      const answer = await fetch(`http://127.0.0.1:${server.address().port}/${address}`, options);
      if (answer.ok && !answer.headers.has('Content-Type')) return answer;
      const body = await answer.arrayBuffer();
      errors.set(address, () => new Response(body, answer));
      return errors.get(address)();
    },
  });
  window.self = window;
  const deliveries = vm.runInContext(readFileSync(new URL('../../browser/deliveries.js', import.meta.url)) + ';Deliveries', window);
  try {
    await use(deliveries, asked, listeners, window);
  } finally {
    server.closeAllConnections();
    server.close();
  }
}

const resuming = (response, from) => {
  response.writeHead(from ? 206 : 200, {'Accept-Ranges': 'bytes', 'Content-Length': bytes.length - from});
  response.end(bytes.subarray(from));
};
const anew = response => response.end(bytes);
const breaksAfter = length => response => {
  response.writeHead(200, {'Content-Length': bytes.length});
  response.write(bytes.subarray(0, length), () => setTimeout(() => response.destroy(), 50));
};
const says = status => response => response.writeHead(status).end();
const page = {'Content-Type': 'text/html; charset=utf-8'};
const welcomes = response => response.writeHead(200, page).end('<!doctype html>Welcome!');
const damaged = response => response.end(bytes.map((byte, i) => i === 150000 ? byte + 1 : byte));

for (const [name, answers, from] of [
  ['a line that breaks', [breaksAfter(120000), resuming], [0, 120000]],
  ['a host that begins anew', [breaksAfter(120000), anew], [0, 120000]],
  ['an answer that is cut short', [response => response.end(bytes.subarray(0, 99)), resuming], [0, 99]],
  ['a page in place of the file', [response => response.end('Please log in.'.repeat(30000)), anew], [0, 0]],
  ['a damaged piece', [damaged, resuming], [0, 100001]],
  ['a busy host', [says(503), anew], [0, 0]],
  ['a host that has had enough of us', [says(429), anew], [0, 0]],
  ['a host that doesn\'t have it yet', [says(404), anew], [0, 0]],
  ['a host that forbids it for a moment', [says(403), anew], [0, 0]],
  ['a host that has its own page in place of the file', [welcomes, anew], [0, 0]],
  ['a line that breaks, and then a page', [breaksAfter(120000), welcomes, resuming], [0, 120000, 120000]],
  ['a host to which everything is a page', [response => response.writeHead(200, page).end(bytes)], [0]],
  ['a host that hangs', [() => {}, anew], [0, 0]],
  ['a host that hangs half way', [response => response.write(bytes.subarray(0, 5000)), resuming], [0, 5000]],
])
  test(name, () => visit(answers, async (deliveries, asked) => {
    const arrived = [];
    const delivery = deliveries.bring('a', pieces, 0, (number, piece) => arrived.push([number, sum(piece)]));
    assert(await delivery.ended);
    assert.deepEqual(Buffer.from(delivery.bytes), Buffer.from(bytes));
    assert.deepEqual(arrived, pieces.map(({checksum}, i) => [i, checksum]));
    assert.deepEqual(asked.map(request => request.from), from);
  }));

const half = bytes.subarray(0, 150000);
const resumesHalf = (response, from) => from < half.length ? response.writeHead(from ? 206 : 200).end(half.subarray(from)) : says(416)(response);
for (const [what, answer] of Object.entries({
  'isn\'t there any more': says(404), 'became the host\'s own page': welcomes, 'was cut short': response => response.end(half),
  'was cut short, on a host that can resume': resumesHalf,
}))
  test(`what ${what} is given up`, () => visit([answer], async deliveries =>
    assert.equal(await deliveries.bring('a', pieces, 0).ended, false)));

test('what has come by the end of a visit stays', async () => {
  const shelf = new Map();
  await visit([response => {
    response.write(bytes.subarray(0, 60000));
    setTimeout(() => response.write(bytes.subarray(60000, 120000)), 600);
  }], async deliveries => {
    deliveries.bring('a', pieces, 2);
    while (!shelf.size) await new Promise(setImmediate);
  }, shelf);
  await visit([resuming], async (deliveries, asked) => {
    assert(await deliveries.bring('a', pieces, 0).ended);
    assert.deepEqual(asked.map(({from}) => from), [120000]);
  }, shelf);
});

test('what nobody waits for holds up nothing', () => visit([says(503)], async deliveries =>
  assert.equal(await deliveries.bring('a', pieces, 2).ended, false)));

test('whom somebody waits for overtakes', () => visit([
  response => {
    response.writeHead(200, {'Accept-Ranges': 'bytes'});
    response.write(bytes.subarray(0, 5000));
  }, resuming], async (deliveries, asked) => {
  const music = deliveries.bring('music', pieces, 2), order = [];
  while (music.at < 5000) await new Promise(setImmediate);
  const picture = deliveries.bring('picture', pieces, 0);
  await Promise.all([music.ended.then(() => order.push('music')), picture.ended.then(() => order.push('picture'))]);
  assert.deepEqual(order, ['picture', 'music']);
  assert.deepEqual(asked.map(({url, from}) => [url, from]), [['/music', 0], ['/picture', 0], ['/music', 5000]]);
}));

test('a page that has been left has no clock, and asks no more', () => visit([says(503)], async (deliveries, asked, listeners, window) => {
  window.setTimeout = () => 0;
  deliveries.bring('a', pieces, 0);
  while (!asked.length) await new Promise(setImmediate);
  await new Promise(done => setTimeout(done, 300));
  assert.equal(asked.length, 1);
}));

test('a line that is back', () => visit([response => response.destroy(), response => response.destroy(), response => response.destroy(),
  response => response.destroy(), response => response.destroy(), anew], async (deliveries, asked, listeners) => {
  const told = [];
  deliveries.heardOffline = is => told.push(is);
  const delivery = deliveries.bring('a', pieces, 0);
  while (asked.length < 5 || delivery.isReady) await new Promise(done => setTimeout(done, 5));
  const before = performance.now();
  listeners.online();
  await delivery.ended;
  assert.ok(performance.now() - before < 2500);  // and not after the pause of five seconds
  await new Promise(setImmediate);
  assert.deepEqual(told, [true, false]);
}));
