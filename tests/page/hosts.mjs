// Hosts that err, and what they have: the site, and a new version of it.
import {readFile} from 'node:fs/promises';
import {createServer} from 'node:http';
import {gzipSync} from 'node:zlib';
import {extname, join} from 'node:path';

const types = {'.html': 'text/html', '.js': 'text/javascript', '.json': 'application/json', '.wasm': 'application/wasm', '.webp': 'image/webp'};
export const forEver = {'Cache-Control': 'public, max-age=31536000, immutable'};
export const isGone = response => response.writeHead(404, forEver).end();
const read = async name => readFile(join('build/browser/site', name));

// A plain host that packs nothing. `errs` may answer in its place, and says so then.
export async function host(errs) {
  const server = createServer(async (request, response) => {
    const {pathname} = new URL(request.url, 'http://host'), name = pathname === '/' ? 'index.html' : pathname;
    response.setHeader('Content-Type', types[extname(name)] ?? 'application/octet-stream');
    if (await errs(name, response)) return;
    const bytes = await read(name).catch(() => null);
    response.writeHead(bytes ? 200 : 404).end(bytes);
  });
  await new Promise(done => server.listen(0, '127.0.0.1', done));
  return {
    address: `http://localhost:${server.address().port}/`,
    hangUp: () => server.closeAllConnections(),
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
// Nothing comes that nobody has asked for.
export const saveData = page =>
  page.evaluateOnNewDocument(() => Object.defineProperty(navigator, 'connection', {value: {saveData: true}}));
// In this page only: worker.js knows the languages of the browser itself.
export const speak = (page, ...languages) =>
  page.evaluateOnNewDocument(value => Object.defineProperty(navigator, 'languages', {value}), languages);
export const speaksGerman = page => page.evaluate(() => Package.find('patches/strings_de_DE.json') >= 0);
// A browser at a host of its own.
export async function open(browser, errs, words, use) {
  const site = await host(errs), page = await browser.newPage();
  try {
    await saveData(page);
    await page.goto(site.address + words);
    await use(page, site);
  } finally {
    await page.close();
    site.close();
  }
}

export const started = (page, timeout) =>
  page.waitForFunction(() => typeof Page === 'object' && Page.runs() && !document.getElementById('splash'), {timeout});
// Ends when all of the version is in his browser.
export async function keeps(page) {
  await started(page);
  await page.evaluate(() => navigator.serviceWorker.ready);
}

const sumOf = bytes => gzipSync(bytes).subarray(-8).readUInt32LE().toString(16).padStart(8, '0');  // a gzip file ends with sum and length
const index = String(await read('index.html')), [script] = /package\.[\da-f]{8}\.js/.exec(index), text = String(await read(script));
const [listed] = /(?<=const listed = ).*(?=;)/.exec(text), {program, packs, ...more} = JSON.parse(listed);
export const old = {script, program, packs};

// A later version: a longer program, other sounds and German texts, and packs of other names. `files` has all that is new there.
export async function makeVersion(number) {
  const files = new Map(), tail = Buffer.alloc(1, number);
  const add = (name, bytes) => {
    files.set(name, Buffer.from(bytes));
    return name.slice(1);
  };
  const renamed = packs.map(async ({address, files}, i) => ({address: add(`/files/pack.${number}000000${i}.bin`, await read(address)), files}));
  const later = {packs: await Promise.all(renamed)}, sounds = later.packs.at(-1), bytes = await read(packs.at(-1).address), parts = [];
  let at = 0;
  sounds.files = sounds.files.replace(/^(\S+) (\d+) \S+$/gm, (line, name, size) => {
    let part = Buffer.from(bytes.subarray(at, at += Number(size)));
    if (part[0] === 0x1f) part[4] = number + 1;  // a gzip file tells its time there
    else part = Buffer.concat([part, tail]);
    parts.push(part);
    add(`/files/${name}.${sumOf(part)}.bin`, part);
    return `${name} ${part.length} ${sumOf(part)}`;
  });
  add(`/${sounds.address}`, Buffer.concat(parts));
  const [line, name, sum] = /^(strings_de_DE\.json \d+) (\S+)$/m.exec(more.others);
  const words = await read(`files/strings_de_DE.json.${sum}.bin`);
  words[4] = number + 1;
  add(`/files/strings_de_DE.json.${sumOf(words)}.bin`, words);
  later.others = more.others.replace(line, `${name} ${sumOf(words)}`);
  const longer = Buffer.concat([await read(program.address), tail]), checksum = sumOf(longer);
  later.program = {...program, size: longer.length, checksum, address: add(`/files/game.wasm.${checksum}.bin`, longer)};
  const laterText = text.replace(listed, () => JSON.stringify({...more, ...later}));
  later.script = add(`/package.${sumOf(laterText)}.js`, laterText);
  const sizeOfScript = new RegExp(`(?<=size: |${script}":)${Buffer.byteLength(text)}`);
  for (const [name, page] of [['index.html', index], ['/worker.js', String(await read('worker.js'))]])
    files.set(name, Buffer.from(page.replace(sizeOfScript, Buffer.byteLength(laterText)).replaceAll(script, later.script)));
  return {...later, files};
}
export const next = await makeVersion(0);
// What the host does that has it, and may have lost all else that is no page.
export const has = ({files}) => (name, response) =>
  files.has(name) && Boolean(response.setHeader('Cache-Control', 'no-store').end(files.get(name)));
export const hasNext = has(next);
export const hasOnlyNext = (name, response) => hasNext(name, response) || name.startsWith('/files/') && Boolean(isGone(response));
export const isWhole = page => page.waitForFunction(() => hasNext(), {polling: 200, timeout: 60000});  // the new version
export const isOpen = (page, {script}) => page.evaluate(name => ownScript === name, script);
export const opens = (page, {script}) => page.waitForFunction(name => typeof ownScript === 'string' && ownScript === name, {}, script);
