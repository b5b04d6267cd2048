// A site with accounts, friends and a shop, around the game. README.md tells what they say to each other.
//
//   node site/server.mjs        PORT, HOST and KEPT (a folder) of the environment may say where
import {spawn} from 'node:child_process';
import {randomBytes} from 'node:crypto';
import {existsSync, mkdirSync, readFileSync, writeFileSync} from 'node:fs';
import {createServer, request as ask} from 'node:http';
import {createInterface} from 'node:readline';
import {fileURLToPath} from 'node:url';

const here = file => fileURLToPath(new URL(file, import.meta.url));
const {PORT = 8070, HOST = '127.0.0.1', KEPT = here('../build/site')} = process.env;

// ---- What a real site has in its database

const accounts = {
  mila: {first_name: 'Mila', pic_square: '/pictures/img_friend_03.png', friends: ['noor']},
  noor: {first_name: 'Noor', pic_square: '/pictures/img_friend_07.png', friends: ['mila']},
};
const products = {
  gems_1: {name: '80 gems', price: 1.99}, gems_2: {name: '250 gems', price: 4.99}, gems_3: {name: '550 gems', price: 9.99},
  gems_4: {name: '1,300 gems', price: 19.99}, gems_5: {name: '2,600 gems', price: 39.99}, gems_6: {name: '6,000 gems', price: 79.99},
  coins_1: {name: '1,500 coins', price: 0.99}, coins_2: {name: '3,500 coins', price: 1.99}, coins_3: {name: '10,000 coins', price: 4.99},
  coins_4: {name: '22,000 coins', price: 9.99}, coins_5: {name: '48,000 coins', price: 19.99}, coins_6: {name: '105,000 coins', price: 39.99},
  bundle_snack: {name: 'Snack basket', price: 1.99, has: '100 gems, 4,000 coins and 2 magic wands.'},
  bundle_picnic: {name: 'Picnic basket', price: 9.99, has: '500 gems, 20,000 coins and 5 magic wands.'},
  bundle_banquet: {name: 'Banquet', price: 19.99, has: '1,200 gems, 45,000 coins, 20 star tokens and 50 energy.'},
  deal_tasting: {name: 'Tasting menu', price: 2.99, has: '100 gems, 5,000 coins and 30 energy.'},
};
const sessions = new Map();  // from the browser's cookie to the account
const firstPurchases = new Map();  // of each account that has bought something

// ---- The game server, which nobody reaches but through this one

const keyFile = `${KEPT}/key`;
mkdirSync(KEPT, {recursive: true});
if (!existsSync(keyFile)) writeFileSync(keyFile, randomBytes(32).toString('hex'), {mode: 0o600});
const key = readFileSync(keyFile, 'utf8');

const game = spawn(here('../build/play/localserver'), ['--site-key', keyFile, '--database', `${KEPT}/players.db`, '--port', '0'],
                   {stdio: ['ignore', 'pipe', 'inherit']});
game.on('exit', code => process.exit(code ?? 1));
process.on('exit', () => game.kill());
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
let gamePort;
for await (const line of createInterface({input: game.stdout}))
  if ((gamePort = /http:.*:(\d+)/.exec(line)?.[1])) break;

// Only with the key does it do such things.
async function tellGame(action, args) {
  const batch = JSON.stringify({authKey: key, commands: [{action, args}]});
  const answer = await fetch(`http://127.0.0.1:${gamePort}/`, {method: 'POST', body: new URLSearchParams({batch})});
  const {status, result, reason} = (await answer.json()).data[0];
  if (status !== 0) throw Object.assign(new Error(reason), {status: 422});  // the page needn't ask again
  return result;
}

// ---- What the page asks

const answers = {
  // Who plays: asked for each view of the page, so that the proof is fresh.
  async view(account) {
    const {friends, ...player} = accounts[account], {proof} = await tellGame('page.login', {account});
    const people = Object.fromEntries(friends.map(id => [id, {...accounts[id], friends: undefined}]));
    return {account, proof, player, friends: people, products};
  },
  // Here the money would be taken: the price of `products`, whatever the browser says. The game server knows what is on sale. The order has
  // the account in it: nobody can use up somebody else's.
  async buy(account, {productId, order}) {
    const purchase = `${productId} ${order}`;
    if (!firstPurchases.has(account)) firstPurchases.set(account, purchase);
    if (productId === 'deal_tasting' && firstPurchases.get(account) !== purchase)
      throw Object.assign(new Error('This is for those who have never bought anything.'), {status: 422});
    try {
      return await tellGame('page.sell', {player: account, productId, order: `${account} ${order}`});
    } catch (error) {  // without an answer he may have it: the page asks again with the same order
      if (error.status === 422 && firstPurchases.get(account) === purchase) firstPurchases.delete(account);
      throw error;
    }
  },
  // 1: a gift, 2: a request for help at a gate, 3: one for a gift
  send: (account, {requestType, item, recipients, order}) =>
    tellGame('network.send', {account, requestType, item, order, recipients: recipients.filter(id => accounts[account].friends.includes(id))}),
};

const files = {'/': ['index.html', 'text/html; charset=utf-8'], '/page.js': ['page.js', 'text/javascript; charset=utf-8']};

async function answer(request, response) {
  const path = request.url.replace(/\?.*/, ''), name = path.slice(1), picture = /^\/pictures\/(\w+\.png)$/.exec(path)?.[1];
  const say = (status, body, type = 'text/plain', headers = {}) =>
    response.writeHead(status, {'Content-Type': type, 'Cache-Control': 'no-store', ...headers}).end(body);
  if (path.startsWith('/game/')) return handOn(request, response);
  if (path in files) return say(200, readFileSync(here(files[path][0])), files[path][1]);
  if (picture) return say(200, readFileSync(here(`../build/package/deploy_ipad1/images/${picture}`)), 'image/png');
  if (request.method !== 'POST') return say(404);

  let body = '';
  for await (const part of request)
    if ((body += part).length > 65536) throw Object.assign(new Error('Nobody has so much to say.'), {status: 413});
  const wanted = JSON.parse(body), account = sessions.get(/\bsession=(\w+)/.exec(request.headers.cookie)?.[1]);
  if (name === 'enter' && Object.hasOwn(accounts, wanted.account)) {  // without a password, since this is an example
    const session = randomBytes(16).toString('hex');
    sessions.set(session, wanted.account);
    return say(204, '', undefined, {'Set-Cookie': `session=${session}; Path=/; HttpOnly; SameSite=Lax`});
  }
  if (!account) return say(401);
  if (wanted.account && wanted.account !== account) return say(409);  // somebody else has entered since, in another tab
  if (!Object.hasOwn(answers, name)) return say(404);
  say(200, JSON.stringify(await answers[name](account, wanted)), 'application/json');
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

const site = createServer((request, response) => answer(request, response).catch(error => {
  console.error(`${request.url}: ${error.message}`);
  response.headersSent ? response.destroy() : response.writeHead(error.status ?? 502).end();
}));
site.listen(PORT, HOST, () => console.log(`The site is open: http://localhost:${site.address().port}/`));
