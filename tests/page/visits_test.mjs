// Who comes back needs neither host nor line.
import {test} from 'node:test';
import {Browser, desktop, serve} from './browser.mjs';

test('The page opens again without its host, with all that the first kitchen needs', async () => {
  const server = await serve('--alone'), browser = await Browser.open(desktop);
  try {
    const page = await browser.play(server.address, 'wait startup_finished 60000');
    await page.evaluate(() => navigator.serviceWorker.ready);
    server.close();
    await browser.program.close();
    await browser.start();
    await browser.play(server.address, `
      wait startup_finished 60000
      wait 3000
      tap land001_lvl0001
      wait tut_seq_ended
      wait tut_seq_started
      tap s_levelstart_play
      wait tut_seq_ended
      wait 2500
      key escape
      wait tut_seq_started 30000
      tap btn_grill_1`);
  } finally {
    server.close();
    await browser.close();
  }
});
