// A site with accounts, friends and a shop, around the game. README.md tells what they say to each other.
//
//   node site/server.mjs        lets only this machine in
//   node site/server.mjs open   lets in whoever is in the same network; with HOST=127.0.0.1 only a proxy on this machine
//
// PORT=8071 chooses another port, and KEPT=FOLDER where the players are kept.
import {spawn} from 'node:child_process';
import {createHmac, randomBytes} from 'node:crypto';
import {createSocket} from 'node:dgram';
import {once} from 'node:events';
import {existsSync, mkdirSync, readFileSync, writeFileSync} from 'node:fs';
import {createServer, request as ask} from 'node:http';
import {homedir, networkInterfaces} from 'node:os';
import {createInterface} from 'node:readline';
import {pipeline} from 'node:stream';
import {json} from 'node:stream/consumers';
import {fileURLToPath} from 'node:url';
import {hash, People, refusal} from './people.mjs';

const here = file => fileURLToPath(new URL(file, import.meta.url));
const {PORT = 8070, HOST = '0.0.0.0', KEPT = `${process.env.XDG_DATA_HOME || `${homedir()}/.local/share`}/zestoria/site`} = process.env;
const [, , word] = process.argv, host = word ? HOST : '127.0.0.1';

// Only a mistake in this program needs more than a sentence. Pages ask again each second: what is said comes again after a minute.
let said = [], isOpen = false;  // then nothing that somebody asks ends the site
setInterval(() => said = [], 60000).unref();
function complain(error) {
  const what = error.errno || error.status ? error.message : error.stack;
  if (!said.includes(what)) said.push(what) && console.error(what);
}
process.on('uncaughtException', error => {
  complain(error);
  if (!isOpen) process.exit(1);
});
if (word && word !== 'open') throw refusal(`"${word}" means nothing here. Say "open" to let others in.`);

// ---- The game server, which nobody reaches but through this one

console.log(`The players are kept in ${KEPT}`);
mkdirSync(KEPT, {recursive: true});
const keyFile = `${KEPT}/key`;
if (!existsSync(keyFile)) writeFileSync(keyFile, randomBytes(32).toString('hex'), {mode: 0o600});
const key = readFileSync(keyFile, 'utf8');

// It ends with this one, also when that is killed. Until then the players are locked: two sites would write over each other's.
const isLocked = 75, lock = ['--pdeathsig', 'TERM', 'flock', '--no-fork', '--wait', '5', '--conflict-exit-code', isLocked, keyFile];
const program = [here('../build/play/localserver'), '--site-key', keyFile, '--database', `${KEPT}/players.db`, '--port', '0'];
let game, gamePort;
async function startGame() {
  game = spawn('setpriv', [...lock, ...program]);
  createInterface({input: game.stderr}).on('line', line => said.length < 9 && complain(refusal(line)));  // guests make it say much
  game.on('close', code => {
    if (code === isLocked) console.error('Another site has these players. End it, or choose another folder: KEPT=FOLDER ./play --site');
    if ([0, isLocked].includes(code) || !isOpen) process.exit(code);
    complain(refusal('The game server has ended. It starts again, and games that are open wait for it.'));
    setTimeout(startGame, 1000);
  });
  [, gamePort] = /:(\d+)/.exec(await once(createInterface({input: game.stdout}), 'line'));
}
await startGame();
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {
  isOpen = false;
  if (!game.kill()) process.exit();  // else this one ends after it: all is written
});

// Only with the key does it do such things.
async function tellGame(action, args) {
  const batch = JSON.stringify({authKey: key, commands: [{action, args}]});
  const asked = fetch(`http://127.0.0.1:${gamePort}/`, {method: 'POST', body: new URLSearchParams({batch})}).then(answer => answer.json());
  const {data: [{status, result, reason}]} = await asked.catch(() => { throw refusal('The game server doesn\'t answer.', 502); });
  if (status !== 0) throw refusal(reason);
  return result;
}
const kinds = {gift: 1, help: 2, wish: 3};
const send = (account, {what, item}, recipients, more) =>  // {complete}: whom it has reached
  tellGame('network.send', {account, requestType: kinds[what], item, recipients, ...more});

// ---- What the page asks

const pictures = here('../build/package/deploy_ipad1/images/'), site = new People(`${KEPT}/site.json`, pictures);
const products = word ? null : {  // it shows how a shop is done. Where several play, nobody gets ahead of the others by it
  gems_1: {has: {gems: 80}, price: 1.99}, gems_2: {has: {gems: 250}, price: 4.99}, gems_3: {has: {gems: 550}, price: 9.99},
  gems_4: {has: {gems: 1300}, price: 19.99}, gems_5: {has: {gems: 2600}, price: 39.99}, gems_6: {has: {gems: 6000}, price: 79.99},
  coins_1: {has: {coins: 1500}, price: 0.99}, coins_2: {has: {coins: 3500}, price: 1.99}, coins_3: {has: {coins: 10000}, price: 4.99},
  coins_4: {has: {coins: 22000}, price: 9.99}, coins_5: {has: {coins: 48000}, price: 19.99}, coins_6: {has: {coins: 105000}, price: 39.99},
  bundle_snack: {name: 'Snack basket', price: 1.99, has: {gems: 100, coins: 4000, 'magic wands': 2}},
  bundle_picnic: {name: 'Picnic basket', price: 9.99, has: {gems: 500, coins: 20000, 'magic wands': 5}},
  bundle_banquet: {name: 'Banquet', price: 19.99, has: {gems: 1200, coins: 45000, 'star tokens': 20, energy: 50}},
  deal_tasting: {name: 'Tasting menu', price: 2.99, has: {gems: 100, coins: 5000, energy: 30}},
};

// What belongs to each question. A browser may say anything: only what fits here reaches the answers below.
const text = what => typeof what === 'string' && what.length <= 300, kind = what => text(what) && Object.hasOwn(kinds, what);
const number = what => Number.isSafeInteger(what) && what >= 0, choice = what => typeof what === 'boolean';
const texts = what => Array.isArray(what) && what.length <= 500 && what.every(text);
const perhaps = fits => what => what === undefined || fits(what);
const questions = {
  door: {}, enter: {name: text, face: perhaps(text), isNew: perhaps(choice)},
  view: {}, news: {version: perhaps(text)},
  buy: {productId: text, order: text},
  whom: {what: kind, item: text}, send: {what: kind, item: text, recipients: texts, order: text}, read: {letters: texts, agrees: choice},
  score: {score: number}, pass: {friend: text, level: number, order: text},
};

const answers = {
  // Who plays: asked for each view of the page, so that the proof is fresh.
  async view(account) {
    const {proof, energy} = await tellGame('page.login', {account}), address = await addressForOthers();
    return {account, proof, energy, player: site.people[account], friends: site.friendsOf(account), products, address};
  },
  // Here the money would be taken: the price of `products`, whatever the browser says. The game server knows what is on sale. The order has
  // the account in it: nobody can use up somebody else's.
  async buy(account, {productId, order}) {
    if (!products) throw refusal('Nothing is for sale.');
    const purchase = `${productId} ${order}`, {firstPurchases} = site, isFirst = (firstPurchases[account] ??= purchase) === purchase;
    if (productId === 'deal_tasting' && !isFirst) throw refusal('This is for those who have never bought anything.');
    return tellGame('page.sell', {player: account, productId, order: `${account} ${order}`}).catch(error => {
      if (error.status === 422 && isFirst) delete firstPurchases[account];  // without an answer he may have it: the page asks again
      throw error;
    });
  },
  // Whom that would reach now.
  whom: (account, wish) => send(account, wish, Object.keys(site.friendsOf(account)), {isTrial: true}),
  // A gift goes out at once. Whoever is asked for one, or for help at a gate, finds a letter if he can give that now. Gives whom it has
  // reached.
  async send(account, {what, item, recipients, order}) {
    const known = site.friendsOf(account), friends = recipients.filter(friend => Object.hasOwn(known, friend)), id = `${account} ${order}`;
    const {complete} = await send(account, {what, item}, friends, {order: id, isTrial: what !== 'gift'});
    for (const to of complete) site.write({id: `${id} ${to}`, from: account, to, what, item});
    return {complete};
  },
  // The player has read these letters. Where he was asked for something and agrees, the one who asks has it from him: once, also when he
  // agrees in two tabs or when an answer is lost, since the game server knows the order.
  async read(account, {letters, agrees}) {
    const his = site.letters.filter(({id, to}) => letters.includes(id) && to === account);
    for (const letter of his.filter(({isRead}) => !isRead)) {
      const {id, from, what, item} = letter, news = {wish: 'gift', help: 'helped'}[what];
      if (agrees && news) letter.isGiven = (await send(from, letter, [account], {order: id})).complete.length > 0;
      if (letter.isGiven) site.write({id: `${id} given`, from: account, to: from, what: news, item});
      letter.isRead = true;
      if (news && !agrees) letter.refusedAt = Date.now();
    }
    return {complete: his.filter(({isGiven}) => isGiven).map(({from}) => from)};
  },
  async score(account, {score}) {
    site.people[account].score = score;
  },
  async pass(account, {friend, level, order}) {
    if (Object.hasOwn(site.friendsOf(account), friend))
      site.write({id: `${account} ${order}`, from: account, to: friend, what: 'pass', item: level});
  },
  // Comes as soon as there is something else than the page knows, or after a while.
  async news(account, {version}, response) {
    const end = new AbortController(), {signal} = end;
    response.setTimeout(20000, () => end.abort()).on('close', () => end.abort());
    for (;;) {
      const letters = site.unread(account), now = hash(site.version + JSON.stringify(letters));
      if (now !== version || signal.aborted) return {friends: site.friendsOf(account), letters, version: now};
      await once(site.changes, 'change', {signal}).catch(() => {});
    }
  },
};

// ---- The site's own server

const files = {'/': 'index.html', '/words.js': 'words.js', '/page.js': 'page.js', '/friends.js': 'friends.js'};

// What a browser brings as its cookie. Only this server can make it.
const sessionOf = account => `${account}-${createHmac('sha256', key).update(account).digest('hex')}`;

async function answer(request, response) {
  const [path] = request.url.split('?'), name = path.slice(1);
  const say = (status, body, type = 'text/plain', headers = {}) =>
    response.writeHead(status, {'Content-Type': type, 'Cache-Control': 'no-store', ...headers}).end(body);
  const tell = (what = {}) => say(200, JSON.stringify(what), 'application/json');
  if (path.startsWith('/game/')) return handOn(request, response);
  if (path in files) return say(200, readFileSync(here(files[path])), `text/${path === '/' ? 'html' : 'javascript'}; charset=utf-8`);
  if (site.faces.includes(path))  // boxes show them while the server is away, too
    return say(200, readFileSync(path.replace('/pictures/', pictures)), 'image/png', {'Cache-Control': 'max-age=86400'});
  if (path === '/leave') return say(303, '', undefined, {Location: './', 'Set-Cookie': 'session=; Path=/; Max-Age=0'});
  if (!Object.hasOwn(questions, name)) return say(404);

  if (!(request.headers['content-length'] <= 65536)) return say(413, '', undefined, {Connection: 'close'});  // nobody has so much to say
  const wanted = Object(await json(request).catch(() => {}));
  if (!Object.entries(questions[name]).every(([field, fits]) => fits(wanted[field]))) return say(422);
  if (name === 'door') return tell({people: Object.values(site.people), faces: site.faces});
  if (name === 'enter') {
    const known = wanted.isNew && site.people[site.accountOf(wanted.name).account];
    if (known) return tell(known);  // the page asks whether that is he
    const session = sessionOf(await site.enter(wanted));
    return say(204, '', undefined, {'Set-Cookie': `session=${session}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Lax`});
  }
  const [, session, account] = /(?:^|; )session=((\w+)-\w+)/.exec(request.headers.cookie) ?? [];
  const isHere = Object.hasOwn(site.people, account) && session === sessionOf(account);
  if (!isHere || (wanted.account ?? account) !== account) return say(401);  // another tab may have changed him
  site.people[account].seen = Date.now();  // that is kept with the next change: who only looks needs no disk
  tell(await answers[name](account, wanted, response).finally(() => ['view', 'whom', 'news'].includes(name) || site.keep()));
}

// The game's page and what it asks its server, as they come, with those lines of the head that it reads: the others are for this one.
const passedOn = ['accept-encoding', 'content-encoding', 'content-length', 'content-type', 'if-none-match', 'range'];
function handOn(request, response) {
  const headers = Object.fromEntries(passedOn.filter(name => name in request.headers).map(name => [name, request.headers[name]]));
  const path = request.url.slice('/game'.length), {method} = request;
  const onward = ask({host: '127.0.0.1', port: gamePort, path, method, headers, agent: false}, answer => {
    delete answer.headers.connection;
    response.writeHead(answer.statusCode, answer.headers);
    pipeline(answer, response, () => {});  // where one is cut, the other is, too
  });
  onward.on('error', () => response.destroy());
  response.on('close', () => onward.destroy());
  request.pipe(onward);
}

// Some open thousands of lines and ask nothing, or ask a thousand things at once by one.
const server = createServer({headersTimeout: 5000, connectionsCheckingInterval: 1000}, (request, response) => {
  answer(request, response).catch(error => {
    if (response.destroyed) return;  // he has gone
    const {status = 502} = error;
    if (status > 500) complain(error);
    response.headersSent ? response.destroy() : response.writeHead(status).end();
  });
});
server.maxRequestsPerSocket = 100;
await once(server.listen(PORT, host, 4096), 'listening');
isOpen = true;
const {port} = server.address();

// By which others reach this machine. No packet leaves: this only asks which way one would go into the world. Where there is none, the
// first network will do.
async function addressForOthers() {
  if (host !== '0.0.0.0') return;  // nobody else comes in, or only by this address
  const [first = {}] = Object.values(networkInterfaces()).flat().filter(({family, internal}) => family === 'IPv4' && !internal);
  const way = createSocket('udp4');
  way.connect(9, '192.0.2.1');
  const {address} = await once(way, 'connect').then(() => way.address(), () => first);
  way.close();
  return address && `http://${address}:${port}/`;
}
console.log(`Ctrl+C ends the site, and so does: kill ${process.pid}`);
console.log(`The site is open: http://${['127.0.0.1', '0.0.0.0'].includes(host) ? 'localhost' : host}:${port}/`);
const address = await addressForOthers();
if (address) console.log(`On other devices in your network: ${address}`);
