// A site with accounts, friends and a shop, around the game. README.md tells what they say to each other.
//
//   node site/server.mjs        lets only this machine in; PORT, HOST and KEPT (a folder) of the environment may say where
//   node site/server.mjs open   lets in whoever is in the same network
import {execFileSync, spawn} from 'node:child_process';
import {randomBytes} from 'node:crypto';
import {once} from 'node:events';
import {cpSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync} from 'node:fs';
import {createServer, request as ask} from 'node:http';
import {homedir} from 'node:os';
import {createInterface} from 'node:readline';
import {fileURLToPath} from 'node:url';
import {hash, People, refusal} from './people.mjs';

const here = file => fileURLToPath(new URL(file, import.meta.url));
const [, , word] = process.argv, closed = '127.0.0.1';
const besideTheGame = `${process.env.XDG_DATA_HOME || `${homedir()}/.local/share`}/zestoria/site`;
const {PORT = 8070, HOST = word ? '0.0.0.0' : closed, KEPT = besideTheGame} = process.env;
if (word && word !== 'open') throw new Error(`"${word}" means nothing here. Say "open" to let others in.`);

// Older versions kept the players where whoever builds anew deletes them.
const former = here('../build/site');
if (KEPT === besideTheGame && !existsSync(KEPT) && existsSync(former)) {
  cpSync(former, `${KEPT}.new`, {recursive: true});
  renameSync(`${KEPT}.new`, KEPT);
}
mkdirSync(KEPT, {recursive: true});
console.log(`The players are kept in ${KEPT}`);
const pictures = here('../build/package/deploy_ipad1/images/'), site = new People(`${KEPT}/site.json`, pictures);
const products = word ? null : {  // it shows how a shop is done. Where several play, nobody gets ahead of the others by it
  gems_1: {name: '80 gems', price: 1.99}, gems_2: {name: '250 gems', price: 4.99}, gems_3: {name: '550 gems', price: 9.99},
  gems_4: {name: '1,300 gems', price: 19.99}, gems_5: {name: '2,600 gems', price: 39.99}, gems_6: {name: '6,000 gems', price: 79.99},
  coins_1: {name: '1,500 coins', price: 0.99}, coins_2: {name: '3,500 coins', price: 1.99}, coins_3: {name: '10,000 coins', price: 4.99},
  coins_4: {name: '22,000 coins', price: 9.99}, coins_5: {name: '48,000 coins', price: 19.99}, coins_6: {name: '105,000 coins', price: 39.99},
  bundle_snack: {name: 'Snack basket', price: 1.99, has: '100 gems, 4,000 coins and 2 magic wands.'},
  bundle_picnic: {name: 'Picnic basket', price: 9.99, has: '500 gems, 20,000 coins and 5 magic wands.'},
  bundle_banquet: {name: 'Banquet', price: 19.99, has: '1,200 gems, 45,000 coins, 20 star tokens and 50 energy.'},
  deal_tasting: {name: 'Tasting menu', price: 2.99, has: '100 gems, 5,000 coins and 30 energy.'},
};

// ---- The game server, which nobody reaches but through this one

const keyFile = `${KEPT}/key`;
if (!existsSync(keyFile)) writeFileSync(keyFile, randomBytes(32).toString('hex'), {mode: 0o600});
const key = readFileSync(keyFile, 'utf8');

// It ends with this one, also when that is killed.
const localserver = here('../build/play/localserver');
const program = [localserver, '--site-key', keyFile, '--database', `${KEPT}/players.db`, '--port', '0'];
const game = spawn('setpriv', ['--pdeathsig', 'TERM', ...program], {stdio: ['ignore', 'pipe', 'inherit']});
game.on('exit', (code, signal) => {
  if (code !== 0) console.error(`The game server has ended (${signal ?? code}), and this site with it. Nothing is lost: start it again.`);
  process.exit(code ?? 1);
});
process.on('exit', () => game.kill());
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => game.kill());  // and then this one ends: all is written
let gamePort;
for await (const line of createInterface({input: game.stdout}))
  if ((gamePort = /http:.*:(\d+)/.exec(line)?.[1])) break;

// Only with the key does it do such things.
async function tellGame(action, args) {
  const batch = JSON.stringify({authKey: key, commands: [{action, args}]});
  const answer = await fetch(`http://127.0.0.1:${gamePort}/`, {method: 'POST', body: new URLSearchParams({batch})});
  const {status, result, reason} = (await answer.json()).data[0];
  if (status !== 0) throw refusal(reason);
  return result;
}

// An older one would send what this one only wants to know.
if (!('energy' in await tellGame('page.login', {account: 'user-0'})))
  throw new Error('The game server is older than this site. Build it again: README.md says how.');

// ---- What the page asks

const answers = {
  // Who plays: asked for each view of the page, so that the proof is fresh.
  async view(account) {
    const {proof, energy} = await tellGame('page.login', {account});
    return {account, proof, energy, player: site.people[account], friends: site.friendsOf(account), products, address: addressForOthers()};
  },
  // Here the money would be taken: the price of `products`, whatever the browser says. The game server knows what is on sale. The order has
  // the account in it: nobody can use up somebody else's.
  async buy(account, {productId, order}) {
    if (!products) throw refusal('Nothing is for sale.');
    const purchase = `${productId} ${order}`, {firstPurchases} = site;
    firstPurchases[account] ??= purchase;
    if (productId === 'deal_tasting' && firstPurchases[account] !== purchase)
      throw refusal('This is for those who have never bought anything.');
    try {
      return await tellGame('page.sell', {player: account, productId, order: `${account} ${order}`});
    } catch (error) {  // without an answer he may have it: the page asks again with the same order
      if (error.status === 422 && firstPurchases[account] === purchase) delete firstPurchases[account];
      throw error;
    } finally {
      site.keep();
    }
  },
  // Whom that would reach now.
  whom: (account, {what, item}) =>
    tellGame('network.send', {account, ...request(what, item), recipients: Object.keys(site.friendsOf(account)), isTrial: true}),
  // A gift goes out at once. Whoever is asked for one, or for help at a gate, finds a letter if he can give that now. Gives whom it has
  // reached.
  async send(account, {what, item, recipients, order}) {
    const friends = recipients.filter(friend => Object.hasOwn(site.friendsOf(account), friend)), id = `${account} ${order}`;
    const sent = {account, ...request(what, item), order: id, recipients: friends, isTrial: what !== 'gift'};
    const {complete} = await tellGame('network.send', sent);
    for (const to of complete) site.write({id: `${id} ${to}`, from: account, to, what, item});
    site.keep();
    return {complete};
  },
  // The player has read these letters. Where he was asked for something and agrees, the one who asks has it from him: once, also when he
  // agrees in two tabs or when an answer is lost, since the game server knows the order.
  async read(account, {letters, agrees}) {
    const his = site.letters.filter(({id, to}) => letters.includes(id) && to === account);
    for (const letter of his.filter(({isRead}) => !isRead)) {
      const {id, from, what, item} = letter, news = {wish: 'gift', help: 'helped'}[what];
      if (agrees && news) {
        const {complete} = await tellGame('network.send', {account: from, ...request(what, item), order: id, recipients: [account]});
        letter.isGiven = complete.length > 0;
        if (letter.isGiven) site.write({id: `${id} given`, from: account, to: from, what: news, item});
      }
      letter.isRead = true;
      if (news && !agrees) letter.refusedAt = Date.now();
    }
    site.keep();
    return {complete: his.filter(({isGiven}) => isGiven).map(({from}) => from)};
  },
  score(account, {score}) {
    site.people[account].score = Number(score);
    site.keep();
    return {};
  },
  pass(account, {friend, level, order}) {
    if (Object.hasOwn(site.friendsOf(account), friend))
      site.write({id: `${account} ${order}`, from: account, to: friend, what: 'pass', item: Number(level)});
    site.keep();
    return {};
  },
  // Comes as soon as there is something else than the page knows, or after a while.
  async news(account, {version}) {
    for (const signal = AbortSignal.timeout(20000);;) {
      const news = {friends: site.friendsOf(account), letters: site.unread(account)}, now = hash(JSON.stringify(news));
      if (now !== version || signal.aborted) return {...news, version: now};
      await once(site.changes, 'change', {signal}).catch(() => {});
    }
  },
};
const request = (what, item) => ({requestType: {gift: 1, help: 2, wish: 3}[what], item});

const files = {'/': 'index.html', '/page.js': 'page.js', '/friends.js': 'friends.js'};

async function answer(request, response) {
  const path = request.url.replace(/\?.*/, ''), name = path.slice(1), session = /(?:^|; )session=(\w+)/.exec(request.headers.cookie)?.[1];
  const say = (status, body, type = 'text/plain', headers = {}) =>
    response.writeHead(status, {'Content-Type': type, 'Cache-Control': 'no-store', ...headers}).end(body);
  const tell = what => say(200, JSON.stringify(what), 'application/json');
  if (path.startsWith('/game/')) return handOn(request, response);
  if (path in files) return say(200, readFileSync(here(files[path])), `text/${path === '/' ? 'html' : 'javascript'}; charset=utf-8`);
  if (site.faces.includes(path))  // boxes show them while the server is away, too
    return say(200, readFileSync(path.replace('/pictures/', pictures)), 'image/png', {'Cache-Control': 'max-age=86400'});
  if (path === '/leave') return say(303, '', undefined, {Location: './', 'Set-Cookie': 'session=; Path=/; Max-Age=0'});
  if (request.method !== 'POST') return say(404);

  let body = '';
  for await (const part of request)
    if ((body += part).length > 65536) throw refusal('Nobody has so much to say.', 413);
  const wanted = JSON.parse(body);
  if (name === 'door') return tell({people: Object.values(site.people), faces: site.faces});
  if (name === 'enter') {
    const known = wanted.isNew && site.people[site.accountOf(wanted.name).account];
    if (known) return tell(known);  // the page asks whether that is he
    const account = site.enter(wanted), fresh = randomBytes(16).toString('hex');
    delete site.sessions[session];
    site.sessions[fresh] = account;
    site.keep();
    return say(204, '', undefined, {'Set-Cookie': `session=${fresh}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Lax`});
  }
  const account = Object.hasOwn(site.sessions, session) && site.sessions[session];
  if (!account) return say(401);
  if (wanted.account && wanted.account !== account) return say(409);  // somebody else has entered since, in another tab
  if (!Object.hasOwn(answers, name)) return say(404);
  tell(await answers[name](account, wanted));
}

// The game's page and what it asks its server, as they come.
function handOn(request, response) {
  const onward = ask({port: gamePort, host: '127.0.0.1', path: request.url.slice('/game'.length), method: request.method,
                      headers: request.headers, agent: false}, answer => {
    response.writeHead(answer.statusCode, answer.headers);
    answer.pipe(response);
  });
  onward.on('error', () => response.destroy());
  response.on('close', () => onward.destroy());
  request.pipe(onward);
}

let lastSaid;
function sayOnceAMinute(what) {  // pages ask each second until it is mended
  if (what !== lastSaid) console.error(what);
  if (what !== lastSaid) setTimeout(() => lastSaid = null, 60000).unref();
  lastSaid = what;
}

const server = createServer((request, response) => answer(request, response).catch(error => {
  const isFull = error.code === 'ENOSPC';
  sayOnceAMinute(isFull ? `The disk is full, and nothing new is kept. Make room for ${KEPT}` : `${request.url}: ${error.message}`);
  response.headersSent ? response.destroy() : response.writeHead(isFull ? 507 : error.status ?? 502).end();
}));
server.listen(PORT, HOST, () => {
  console.log(`The site is open: http://localhost:${server.address().port}/`);
  const address = addressForOthers();
  if (address) console.log(`On other devices in your network: ${address}`);
});

// None where nobody else comes in.
function addressForOthers() {
  const anywhere = '0.0.0.0', name = HOST === anywhere ? execFileSync(localserver, ['--address'], {encoding: 'utf8'}).trim() : HOST;
  return [closed, anywhere].includes(name) ? null : `http://${name}:${server.address().port}/`;
}
