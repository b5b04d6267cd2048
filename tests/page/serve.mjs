import {spawn} from 'node:child_process';
import {readFileSync} from 'node:fs';
import {createInterface} from 'node:readline';

// Nobody has to wait for one that has lost its meaning.
export const pause = milliseconds => new Promise(done => setTimeout(done, milliseconds).unref());

// Milliseconds that a program has worked: others on this machine don't count.
function processorTime(program) {
  const [user, system] = readFileSync(`/proc/${program}/stat`, 'utf8').split(' ').slice(13, 15);
  return 10 * (Number(user) + Number(system));
}

// `localserver` on this machine, with the page if there is one. `words` are those of its command line.
export async function serve(...words) {
  const server = spawn('build/play/localserver', words, {stdio: ['ignore', 'pipe', 'inherit']});
  const end = new Promise(done => server.on('exit', done));
  for await (const line of createInterface({input: server.stdout})) {
    const [address] = /http:\S+\//.exec(line) ?? [];
    if (address) return {address, worked: () => processorTime(server.pid), close: signal => server.kill(signal) && end};
  }
  throw new Error('localserver has not started.');
}
