// The site in site/, as its players see it.
import assert from 'node:assert';
import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {rename, rm, symlink, writeFile} from 'node:fs/promises';
import {connect} from 'node:net';
import {networkInterfaces} from 'node:os';
import {join} from 'node:path';
import {test} from 'node:test';
import {Browser, cook, desktop, pause, phone, serve} from './browser.mjs';
import {Site} from './site.mjs';

// A box of the site takes taps once somebody can have read it.
const canBeTapped = page => page.waitForFunction(() => {
  const box = document.querySelector('dialog[open]');
  return box && !window.isCovered && box.getAnimations().length === 0;
});

// Says who he is, and gives him the page with the game.
async function enter(page, name) {
  await (await page.waitForSelector('#door input[name=name]', {visible: true})).type(name);
  await page.keyboard.press('Enter');
  const next = await page.waitForSelector('header:not([hidden]), dialog button.main');
  if (!await next.evaluate(part => part.matches('button'))) return;
  await canBeTapped(page);  // is it he who plays here already?
  await next.click();
  await page.waitForSelector('header:not([hidden])');
}

// Somebody enters the site, plays by a script, and taps these words in the site's own boxes.
async function play(browser, site, name, script, words = [], prepare = () => {}) {
  let tapped;
  await browser.play(site.address, `wait startup_finished 60000\nraise skip_tutorials\nwait 3000\n${script}`, async page => {
    const tap = async selector => {
      const button = await page.waitForSelector(selector, {visible: true});
      await (browser.screen.hasTouch ? button.tap() : button.click());
    };
    for (const other of await browser.program.pages()) if (other !== page) await other.close();  // the game runs in one tab
    await page.evaluateOnNewDocument(() => {
      HTMLIFrameElement.prototype.focus = () => {};  // not every site gives it back
      addEventListener('fullscreenchange', () => {
        window.isCovered = Boolean(document.fullscreenElement && document.querySelector('dialog'));
      });
    });
    await page.goto(site.address);
    await page.deleteCookie(...await page.cookies());
    await page.reload();
    await enter(page, name);
    await prepare(page);
    tapped = (async () => {
      for (const each of words) {
        await page.waitForSelector('dialog');
        await pause(1000);  // the tap that has opened it may fill the screen
        await canBeTapped(page);
        await tap(`dialog button ::-p-text(${each})`);
      }
    })();
  });
  await tapped;
}

const has = (field, value) => `expect hud_tf_${field} text ${value}`;

// For each of them the browser is fresh, but for the second account in the first one.
for (const [screenName, screen] of Object.entries({desktop, phone}))
  test(`On a ${screenName}'s screen each account has a game of its own, in any browser, and what is bought and given comes once`, async () => {
    const site = await Site.open(), browsers = [];
    const open = async () => browsers[browsers.push(await Browser.open(screen)) - 1];
    try {
      const first = await open(), {account: noor} = await (await site.enter('Noor')).ask('view');
      await play(first, site, 'Noor', 'give 7*ps_hardCash\nwait 3000');
      await play(first, site, 'Mila', `
        ${has('hard_currency', 0)}
        console redeem claim
        tap txt_incentivized_invites_code
        type AB12
        tap btn_close
        tap hud_btn_soft_currency
        wait game.data.change 60000
        wait 12000
        ${has('soft_currency', '3,500')}
        tap hud_btn_soft_currency
        wait game.data.change 60000
        wait 12000
        ${has('soft_currency', '7,000')}
        tap land001_lvl0001
        expect s_levelstart_play visible 1
        tap btn_close
        console popup gifts
        wait 3000
        expect item${noor}/s_msg_player_name text Noor
        tap s_btn_send
        wait 10000`, ['3,500 coins', 'Pay', '3,500 coins', 'Pay', 'Send']);

      await play(await open(), site, 'Noor', `${has('hard_currency', 7)}\n${has('supplies', '75/50')}`);

      // The first key that she brings has run out, and the site fails where it may.
      await play(await open(), site, 'Mila', has('soft_currency', '7,000'), [], page => page.evaluateOnNewDocument(() => {
        const {fetch} = window;
        window.fetch = async (path, options) => {
          const answer = await fetch(path, options);
          if (path !== 'view' || sessionStorage.views++) return answer;
          return Response.json({...await answer.json(), proof: '1.run out'});
        };
        sessionStorage.views ??= 0;
        window.callAndGetBrowserDetails = () => { throw new Error('A site may fail.'); };
      }));
      const [page] = (await browsers.at(-1).program.pages()).slice(-1);
      assert.equal(await page.evaluate(() => sessionStorage.views), '2', 'the site was asked for one more key');
    } finally {
      site.close();
      await Promise.all(browsers.map(browser => browser.close()));
    }
  });

test('Friends play on, by finger or whom another address of this machine lets in, and answer each other', async t => {
  if (!Object.values(networkInterfaces()).flat().some(({internal}) => !internal)) return t.skip('This machine is in no network.');
  const site = await Site.open('open'), ada = await Browser.open(phone), ben = await Browser.open(desktop);
  const sees = (page, words) => page.waitForSelector(`#line ::-p-text(${words})`);
  try {
    const known = await (await site.enter('Ben')).play(), {address, products} = await known.ask('view');
    known.game.agent.destroy();
    assert.ok(!address.includes('localhost'), 'invitations lead there');
    assert.equal(products, null, 'what they play for is won');

    let page, hisTurn;
    const plays = play(ben, site, 'Ben', `
      ${cook(4)}
      wait game.data.change 60000
      console endstar 3
      tap s_levelsuccess_next
      wait map_shown 20000
      console play 5
      wait game.data.change 60000
      expect s_levelstart_play visible 1`, [], async his => {
      page = his;
      hisTurn = (async () => {
        await page.waitForFunction('typeof cooks === "function" && cooks() && letters.length > 0');
        await pause(1000);
        assert.ok(await page.$eval('#question', question => !question.hasChildNodes()), 'who cooks is asked nothing');
        await page.evaluate('gamecontent.gamedatachange()');
        const give = await page.waitForSelector('#question button ::-p-text(Give)', {visible: true});
        assert.equal(await page.$eval('#question span', words => words.textContent), 'Ada would like 5 energy.');
        await pause(5000);  // the next level's card has opened
        await give.click();
        await sees(page, 'It is on its way to Ada');
      })();
    });
    await play(ada, site, 'Ada', `
      ${has('supplies', '70/50')}
      tap hud_btn_settings  # the first tap fills the screen
      wait 2000
      tap btn_close
      wait 1000
      tap hud_btn_energy
      wait 3000
      tap btn_ask
      wait game.data.change 60000
      wait 3000
      ${has('supplies', '75/50')}`, ['Ask'], page => page.evaluateOnNewDocument(() => {
      window.told = [];
      const hear = ([{target}]) => window.told.push(target.textContent);
      addEventListener('load', () => window.line && new MutationObserver(hear).observe(window.line, {childList: true}));
    }));
    await hisTurn;
    await plays;
    const [hers] = (await ada.program.pages()).slice(-1), told = await hers.evaluate(() => window.told.filter(Boolean));
    assert.deepEqual(told, ['You have asked Ben.', 'Ben sent you 5 energy.']);

    const other = await ben.newPage(), item = 'staffGate_1';
    await other.goto(address);
    await enter(other, 'Cho');
    await other.waitForFunction('mapShowsAt < Infinity');
    assert.equal(await other.evaluate('addressForOthers()'), address, 'as behind a proxy, which only the page knows');
    const {account} = await (await site.enter('Cho')).ask('view');
    await known.ask('send', {what: 'help', item, order: 'a', recipients: [account]});
    const help = await other.waitForSelector('#question button ::-p-text(Help)', {visible: true});
    await pause(1000);  // a tap that was meant for the game answers nothing
    await help.click();
    await sees(other, 'It is on its way to Ben');
    await page.bringToFront();
    await sees(page, 'Cho helped you at the gate');
    await page.evaluate(gate => window.PAGE.startStaffing({staffingUId: gate}), item);
    await page.waitForSelector('dialog');
    assert.equal(await page.$eval('dialog p', names => names.textContent), 'Ada', 'only who can still help is asked');
  } finally {
    site.close();
    await Promise.all([ada.close(), ben.close()]);
  }
});

test('Who waits for an answer of the site hears why', async () => {
  const site = await Site.open(), browser = await Browser.open(desktop), file = join(site.folder, 'site.json.new');
  const says = (page, words) => page.waitForSelector(`#line ::-p-text(${words})`);
  try {
    const page = await browser.newPage();
    await page.goto(site.address);
    await symlink('/dev/full', file);
    await (await page.waitForSelector('#door input[name=name]', {visible: true})).type('Ada');
    await page.keyboard.press('Enter');
    await says(page, 'disk is full');
    await site.kill();
    await says(page, 'doesn\'t answer');
    await rm(file);
    await site.start();
    await page.waitForSelector('header:not([hidden])');
    const {people} = await page.evaluate(() => {  // an answer that is cut comes again
      const {fetch} = window, cut = {pull: stream => stream.error(new Error('The line breaks.'))};
      window.fetch = async () => {
        window.fetch = fetch;
        return new Response(new ReadableStream(cut));
      };
      return window.tell('door');
    });
    assert.deepEqual(people.map(({first_name}) => first_name), ['Ada']);
    await symlink('/dev/full', file);
    await page.reload();
    await page.waitForSelector('header:not([hidden])');  // who only plays needs no room
  } finally {
    await site.close();
    await browser.close();
  }
});

test('A purchase that fails costs nobody the offer for those who have never bought anything', async () => {
  const site = await Site.open();
  try {
    const mila = await site.enter('Mila'), buy = async (productId, order) => (await mila.post('buy', {productId, order})).status;
    assert.equal(await buy('gems_1', 'a'), 422, 'she has never opened the game');
    await mila.play();
    for (const answers of [1, 2]) assert.equal(await buy('deal_tasting', 'b'), 200, `answer ${answers}`);
    for (const order of ['b', 'c']) assert.equal(await buy('gems_1', order), order === 'b' ? 422 : 200);
    assert.equal(await buy('deal_tasting', 'd'), 422);
  } finally {
    await site.close();
  }
});

test('Who sends the site something endless is heard only for a while', async () => {
  const site = await Site.open();
  let sent = 0;
  const pull = stream => sent++ < 100 ? stream.enqueue(new Uint8Array(1e6)) : stream.close();
  try {
    await fetch(`${site.address}enter`, {method: 'POST', duplex: 'half', body: new ReadableStream({pull})}).catch(() => {});
    assert.ok(sent < 50, `${sent} MB`);
    assert.equal((await fetch(site.address)).status, 200);
  } finally {
    await site.close();
  }
});

test('Whatever a browser says, the site stays open, and friends hear only what makes sense', async () => {
  const site = await Site.open(), item = 'ps_supplies', order = 'a';
  const answerTo = head => new Promise(done => {  // nothing where it waits for more
    const line = connect(site.port, '127.0.0.1', () => line.write(`${head}\r\nHost: site\r\n\r\n`));
    line.setTimeout(500, () => line.destroy()).on('error', () => {}).on('close', () => done());
    line.on('data', text => done(Number(text.toString().split(' ')[1])) || line.destroy());
  });
  try {
    const ada = await (await site.enter('Ada')).play(), ben = await (await site.enter('Ben')).play(), recipients = [ben.account];
    const odd = {
      send: [{}, null, 'gift', {what: 'pass', item: 'Any text', order, recipients}, {what: 'toString', item, order, recipients},
             {what: 'wish', item, order, recipients: ben.account}, {what: 'wish', item, recipients}],
      pass: [{friend: ben.account, level: 'Any text', order}],
      enter: [{name: 7}, {name: ['Eve']}, {name: 'Eve', face: {}}],
      read: [{letters: null, agrees: true}],
      score: [{score: '9'.repeat(400)}],
      buy: [{productId: {}, order}],
    };
    for (const [path, wishes] of Object.entries(odd))
      for (const wish of wishes) assert.equal((await ada.post(path, wish)).status, 422, `${path} ${JSON.stringify(wish)}`);
    assert.equal((await ada.post('constructor')).status, 404);
    assert.deepEqual(await ben.letters(), []);

    for (const head of ['Trailer: a', 'Upgrade: websocket', 'Expect: 100-continue', 'Transfer-Encoding: chunked', 'Content-Length: 5'])
      for (const start of ['GET /game/', 'POST /game/', 'POST /send']) await answerTo(`${start} HTTP/1.1\r\n${head}`);
    assert.equal(await answerTo('GET /game/ HTTP/1.1\r\nTrailer: a'), 200);

    ada.cookie = ada.cookie.replaceAll(ada.account, ben.account);
    assert.equal((await ada.post('view')).status, 401, 'nobody becomes somebody else by a name that all friends know');
  } finally {
    await site.close();
  }
});

test('A copy of the players brings them back, also when the next one fails', async () => {
  const site = await Site.open(), run = async (...words) => (await once(spawn(...words), 'exit'))[0];
  const copy = () => run('site/copy', [site.folder]);
  try {
    const ada = await (await site.enter('Ada')).play();
    const win = coins => ada.game.ask([], {values: {ps_softCash: [coins, Date.now() * 1000]}});
    await win(7);
    assert.equal(await copy(), 0);
    await win(9);
    await site.kill('SIGKILL');
    await rename(join(site.folder, 'players.db'), join(site.folder, 'away'));
    assert.notEqual(await copy(), 0);
    await run('sh', ['-c', 'rm -f players.db-* && cp copies/*/* .'], {cwd: site.folder});
    await site.start();
    const [{result}] = await ada.game.ask([{action: 'player.login', args: {deviceId: ada.account}}]);
    assert.equal(result.scalars.ps_softCash, 7);
    assert.equal((await ada.post('view')).status, 200);
    ada.game.agent.destroy();
  } finally {
    await site.close();
  }
});

test('The site outlives its game server, also after another site wanted the same players, and ends when it is told to', async () => {
  const site = await Site.open(), other = Object.assign(new Site(), {words: [], folder: site.folder, port: 0});
  try {
    await assert.rejects(other.start());
    await site.killGame();
    const ada = await site.enter('Ada');
    assert.equal(ada.entered.status, 204);
    let status;
    while ((status = (await ada.post('view')).status) === 502) await pause(100);  // as the page asks
    assert.equal(status, 200);

    await writeFile(join(site.folder, 'key'), 'none');
    await site.killGame();
    await pause(500);
    site.server.kill();
    assert.notEqual(await Promise.race([site.ended, pause(5000).then(() => 'waits')]), 'waits');
  } finally {
    await site.kill('SIGKILL');
    await site.close();
  }
});

test('A site without a game server names its players as it likes, and sends their gifts', async () => {
  const host = await serve('--alone', '--port', '0'), browser = await Browser.open(phone);
  try {
    const page = await browser.play(host.address, `
      wait startup_finished 60000
      raise skip_tutorials
      wait 3000
      console popup gifts
      wait 3000
      expect itemben@example.com/s_msg_player_name text Ben \ufffd
      tap s_btn_send
      wait 3000`, async page => page.evaluateOnNewDocument(() => {
      const anna = {'anna@example.com': {first_name: 'Anna'}}, ben = {'ben@example.com': {first_name: 'Ben \ud83d', pic_square: 'http://'}};
      const answer = (to, what) => window.gamecontent[to.callback](what);
      window.Zestoria = {parameters: {authId: 'anna@example.com'}};
      window.asked = [];
      window.KLV = {data: {
        getUsers(ids, to) {
          window.asked.push(ids);
          answer(to, anna);
        },
        getAppFriends: to => answer(to, ben),
        getNonAppFriends: to => answer(to, {}),
      }};
      window.PAGE = {startGifting: ({recipientIds}) => void window.asked.push(recipientIds)};
    }));
    assert.deepEqual(await page.evaluate(() => window.asked), [['anna@example.com'], ['ben@example.com']]);
  } finally {
    host.close();
    await browser.close();
  }
});
