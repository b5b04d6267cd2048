// Phones end a page that takes too much.
import assert from 'node:assert';
import {readFile} from 'node:fs/promises';
import {test} from 'node:test';
import {Browser, cook, phone, serve} from './browser.mjs';

const mostMegabytes = 400;
const kitchen = level => `${cook(level)}
  tap btn_pause
  wait 1000
  tap s_pause_quit
  wait 1000
  tap s_pause_quit_to_map_yes
  wait map_shown
  wait 2000`;
const tour = `
  wait startup_finished 60000
  raise skip_tutorials
  wait 1000
  ${[3, 12, 14].map(kitchen).join('')}
  console popup store
  wait 3000`;

// What the process of the page has for itself, in megabytes.
async function memoryOf(browser) {
  const line = await browser.program.target().createCDPSession(), {processInfo} = await line.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({type}) => type === 'renderer').map(async ({id}) => {
    const text = await readFile(`/proc/${id}/smaps_rollup`, 'utf8');
    return [...text.matchAll(/^Private_(?:Clean|Dirty): +(\d+)/gm)].reduce((sum, [, kilobytes]) => sum + kilobytes / 1024, 0);
  });
  return Math.max(...await Promise.all(pages));
}

test(`After the map, three kitchens and the store, the page takes less than ${mostMegabytes} MB at a phone's size`, async () => {
  const server = await serve('--alone');
  // A browser that watches the network keeps all answers in the page's memory, each twice.
  const browser = await Browser.open(phone, {networkEnabled: false});
  try {
    await browser.play(server.address, tour);
    const megabytes = await memoryOf(browser);
    assert(megabytes < mostMegabytes, `${megabytes.toFixed()} MB`);
  } finally {
    server.close();
    await browser.close();
  }
});
