// Players of a game server as it meets them, without their games, and some who are spiteful: for tests and benchmarks of `localserver`.
import {createHmac, randomUUID} from 'node:crypto';
import {once} from 'node:events';
import {Agent, request} from 'node:http';
import {connect} from 'node:net';
import {Worker} from 'node:worker_threads';
import {pause} from './serve.mjs';

export class Player {
  // With a connection of his own. A paced one sends 1 MB a second at most.
  constructor(address, paced = false) {
    Object.assign(this, {address, paced, id: randomUUID(), secret: randomUUID(), agent: new Agent({keepAlive: true, maxSockets: 1})});
  }

  // `proof`: of a site that he has this account.
  async enter(proof) {
    const claim = JSON.stringify({userId: this.id, expires: Date.now() + 86400000});
    const requestToken = Buffer.from(`${createHmac('sha256', this.secret).update(claim).digest('hex')}.${claim}`).toString('base64');
    const args = {playerId: this.id, deviceId: this.id, secret: this.secret, requestToken, proof};
    this.key = (await this.ask([{action: 'auth.preauth.registerPlayerAndGetAuthToken', args}]))[0].result;
    await this.ask([{action: 'player.login', args: {deviceId: this.id}}]);
    return this;
  }

  // What the server answers to each command.
  async ask(commands, more = {}) {
    const batch = {authKey: this.key, deviceId: this.id, pickupMessages: true, commands, ...more};
    return JSON.parse(await this.send(encodeURIComponent(JSON.stringify(batch)))).data;
  }

  // Any batch, as it stands in a form; gives the text of the answer.
  send(batch, headers = {}) {
    const body = Buffer.from(`batch=${batch}`);
    return new Promise((done, failed) => {
      const post = request(this.address, {method: 'POST', agent: this.agent, headers: {'Content-Length': body.length, ...headers}});
      post.on('error', failed).on('response', async answer => {
        let text = '';
        for await (const part of answer) text += part;
        done(text);
      });
      this.write(post, body);
    });
  }
  async write(post, body) {
    const step = this.paced ? 50000 : body.length;
    for (let from = 0; from < body.length && !post.destroyed; from += step) {
      if (from > 0) await pause(50);
      post.write(body.subarray(from, from + step));
    }
    post.end();
  }
}

// ---- The worst that somebody can do from one connection, each time that he asks: the text of a batch, or whatever else he sends

const many = (count, make) => Array.from({length: count}, (_, i) => make(i));
const name = () => randomUUID();
const commands = (player, list, more) =>
  JSON.stringify({authKey: player.key, deviceId: player.id, commands: list, ...more}).replaceAll('+', '%2B');
const values = count => Object.fromEntries(many(count, i => [`v${i}`, [Math.random(), Date.now() * 1000]]));

export const spite = {
  'large JSON': () => `[${'0,'.repeat(8e6)}0]`,
  'deep JSON': () => '['.repeat(1e6),
  'empty commands': player => `{"authKey":"${player.key}","commands":[${'{},'.repeat(29000)}{}]}`,
  'millions of them': player => `{"authKey":"${player.key}","commands":[${'0,'.repeat(4e6)}0]}`,
  'tokens': player => commands(player, many(9000, () => ({token: name()}))),
  'the same tokens': player => commands(player, many(20000, i => ({token: `t${i}`}))),
  'long tokens': player => commands(player, many(10, () => ({action: 'player.startLevel', token: name().repeat(3000)}))),
  'values': player => commands(player, [], {values: values(5000)}),
  'values of many devices': player => commands(player, [{action: 'player.login', args: {deviceId: name()}}], {values: values(5000)}),
  'values of invented devices': player => commands(player, [], {deviceId: name(), values: values(5000)}),
  'long names of devices': player => commands(player, [{action: 'player.login', args: {deviceId: name().repeat(3000)}}]),
  'logins': player => commands(player, many(10000, () => ({action: 'player.login', args: {}}))),
  'all values': player => commands(player, many(1000, () => ({action: 'player.getScalars'}))),
  'values as a text': player => commands(player, many(9, () => ({action: 'player.setStrings', args: {kvPairs: many(12000, i => `v${i}='${i % 7}'`).join(' ')}}))),
  'friends': player => commands(player, many(20, () => ({action: 'player.neighbors.getHighScores', args: {friendIds: many(3000, name).join()}}))),
  'boards': player => commands(player, many(9000, () => ({action: 'leaderboard.increment.user.score', args: {leaderboardId: name(), amount: 1}}))),
  'offers': player => commands(player, many(9000, () => ({action: 'player.redeem.create', args: {redeemUid: name()}}))),
  'gates': player => commands(player, many(900, () => ({action: 'player.staffing.sendRequests', args: {staffingUid: name(), staff: many(20, name).join('|')}}))),
  'short commands': player => commands(player, many(20000, i => ({action: 'player.startLevel', token: Date.now() + i.toString(36)}))),
  'wins': player => commands(player, many(9000, i => i % 2 ? {action: 'player.endLevel', args: {stars: 3}} : {action: 'player.startLevel', args: {level: 'land001_lvl0005'}})),
  'strangers': player => commands(player, many(100, () => ({action: 'player.mobile.giftRequest', args: {giftUid: name().repeat(1000)}}))),
  'new players': () => {
    const secret = name(), claim = id => JSON.stringify({userId: id, expires: Date.now() + 86400000});
    const sign = text => Buffer.from(`${createHmac('sha256', secret).update(text).digest('hex')}.${text}`).toString('base64');
    return commands({}, many(1000, name).map(playerId => (
      {action: 'auth.preauth.registerPlayerAndGetAuthToken', args: {playerId, deviceId: playerId, secret, requestToken: sign(claim(playerId))}})));
  },
};

// Header lines at 1 MB a second, until somebody ends it.
const talkOn = address => new Promise(done => {
  const {port, hostname} = new URL(address), line = connect(port, hostname).on('error', () => {}).on('close', () => done(clearInterval(talk)));
  line.write('POST / HTTP/1.1\r\n');
  const talk = setInterval(() => line.write('a:b\r\n'.repeat(10000)), 50);
});
spite['header lines'] = player => talkOn(player.address);
spite['packed zeros'] = player => player.send('0'.repeat(1e6), {'Content-Encoding': 'gzip'});

// The longest time for which an ordinary player waits while others are spiteful, for so many seconds: some guests, each by so many
// connections. By any clock.
export async function waitBeside(address, shapes, seconds, {clock = () => performance.now(), guests = 1, lines = 1} = {}) {
  const ordinary = await new Player(address).enter();
  const others = new Worker(new URL('spoil.mjs', import.meta.url), {workerData: {address, shapes, seconds, guests, lines}});
  let isOver = false, longest = 0;
  const end = once(others, 'exit').then(() => isOver = true);
  await Promise.race([once(others, 'message'), end]);
  for (let coins = 1; !isOver; ++coins) {
    const began = clock(), args = {playerId: ordinary.id, level: 'land001_lvl0004', chainCount: 1};
    const [answer] = await ordinary.ask([{action: 'player.makeProduct', args, token: name()}], {values: {ps_softCash: [coins, Date.now()]}});
    if (answer.status !== 0) throw new Error(`An ordinary player was refused: ${JSON.stringify(answer)}`);
    longest = Math.max(longest, clock() - began);
    await pause(20);
  }
  ordinary.agent.destroy();
  return longest;
}
