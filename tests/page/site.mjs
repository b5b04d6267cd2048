// The site in site/, and who plays there without a browser.
import {spawn} from 'node:child_process';
import {mkdtemp, readFile, rm, writeFile} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {createInterface} from 'node:readline';
import {Player} from './players.mjs';

// `words`: of its command line.
export class Site {
  static async open(...words) {
    const site = Object.assign(new Site(), {words, folder: await mkdtemp(join(tmpdir(), 'zestoria-site-')), port: 0});
    await site.start();
    return site;
  }
  async start() {
    const env = {...process.env, PORT: this.port, KEPT: this.folder};
    this.server = spawn('node', ['site/server.mjs', ...this.words], {stdio: ['ignore', 'pipe', 'inherit'], env});
    this.ended = new Promise(done => this.server.on('exit', done));
    for await (const line of createInterface({input: this.server.stdout}))
      if ((this.address = /http:\S+/.exec(line)?.[0])) break;
    if (!this.address) throw new Error('The site doesn\'t open.');
    this.port = new URL(this.address).port;
  }
  async kill(signal = 'SIGTERM') {
    this.server.kill(signal);
    await this.ended;
  }
  // Its game server fails, and has to come again.
  async killGame() {
    const {pid} = this.server;
    process.kill(Number(await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8')), 'SIGKILL');
  }
  // Somebody writes into its file, as site/README.md says.
  async change(edit) {
    await this.kill();
    const file = join(this.folder, 'site.json'), kept = JSON.parse(await readFile(file, 'utf8'));
    edit(kept);
    await writeFile(file, JSON.stringify(kept));
    await this.start();
  }
  async close() {
    await this.kill();
    await rm(this.folder, {recursive: true});
  }

  async enter(name, more = {}) {
    const visitor = Object.assign(new Visitor(), {site: this, name});
    visitor.entered = await visitor.post('enter', {name, ...more});
    visitor.cookie = visitor.entered.headers.get('set-cookie');
    return visitor;
  }
}

class Visitor {
  post(path, what = {}) {
    return fetch(this.site.address + path, {method: 'POST', headers: {cookie: this.cookie ?? ''}, body: JSON.stringify(what)});
  }
  async ask(path, what) {
    const answer = await this.post(path, what);
    return answer.ok ? answer.json() : answer.status;
  }
  // His game starts, too.
  async play() {
    const {account, proof} = await this.ask('view');
    Object.assign(this, {account, game: Object.assign(new Player(`${this.site.address}game/`), {id: account})});
    await this.game.enter(proof);
    this.game.agent.destroy();
    return this;
  }
  // What the game server has for him since he last asked: "gift ps_supplies".
  async goods() {
    const [{messages = {}}] = await this.game.ask([{action: 'player.getScalars', args: {}}]);
    this.game.agent.destroy();
    const data = Object.values(messages).flat().map(({message}) => message.data);
    return data.map(({id, levelId}) => id ?? levelId);
  }
  async letters() {
    return (await this.ask('news')).letters;
  }
}
