// A site that shows the game in a frame, as tests/page/site.html does.
import assert from 'node:assert';
import {mkdtemp, readdir, rm, symlink} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join, resolve} from 'node:path';
import {test} from 'node:test';
import {Browser, desktop, serve} from './browser.mjs';

test('A site says who plays and who the friends are, and may fail where it likes', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zestoria-site-')), page = resolve('build/browser/site');
  for (const name of await readdir(page)) await symlink(join(page, name), join(folder, name));
  await symlink(resolve('tests/page/site.html'), join(folder, 'site.html'));
  const server = await serve('--alone', '--page', folder), browser = await Browser.open(desktop);
  try {
    const site = await browser.play(`${server.address}site.html`, `
      wait startup_finished 60000
      console popup gifts
      wait 3000
      tap item10006945610000001
      expect item10006945610000001/s_msg_player_name text Oda
      key escape
      console popup passedFriend
      tap s_viral_friend_pass_close`);
    assert.deepEqual(new Set(await site.evaluate(() => asked)), new Set(['browser', 'friends', 'viewer: profile_pic']));
  } finally {
    server.close();
    await browser.close();
    await rm(folder, {recursive: true});
  }
});
