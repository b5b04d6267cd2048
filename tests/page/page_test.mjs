// The page in a real browser:  node --test tests/page/*_test.mjs
import assert from 'node:assert';
import {readFile} from 'node:fs/promises';
import {after, before, describe, test} from 'node:test';
import {Browser, cook, desktop, pause, phone, serve} from './browser.mjs';

let server;
before(async () => server = await serve('--alone'));
after(() => server.close());

async function inBrowser(screen, act) {
  const browser = await Browser.open(screen);
  try {
    await act(browser);
  } finally {
    await browser.close();
  }
}

// From now on `loudest` tells how loud the page has been.
const listen = page => page.evaluateOnNewDocument(() => {
  const {connect} = AudioNode.prototype;
  window.loudest = 0;
  AudioNode.prototype.connect = function (to, ...more) {
    if (to instanceof AudioDestinationNode) {
      const ear = new AnalyserNode(to.context), heard = new Float32Array(ear.fftSize);
      connect.call(this, ear);
      setInterval(() => {
        ear.getFloatTimeDomainData(heard);
        window.loudest = Math.max(window.loudest, ...heard);
      }, 100);
    }
    return connect.call(this, to, ...more);
  };
});

// From the map on the browser has 1 MB to spare for the page.
async function fillDisk(page) {
  const browser = await page.createCDPSession();
  page.on('console', async message => {
    if (message.text() !== 'startup_finished') return;
    const {usage} = await page.evaluate(() => navigator.serviceWorker.ready.then(() => navigator.storage.estimate()));
    await browser.send('Storage.overrideQuotaForOrigin', {origin: new URL(server.address).origin, quotaSize: usage + 1e6});
  });
}

// Somebody holds the phone by its edge while he taps with another finger.
const holdPhone = ({touchscreen}) => {
  const tap = touchscreen.tap.bind(touchscreen);
  let thumb;
  touchscreen.tap = async (x, y) => {
    thumb ??= await touchscreen.touchStart(phone.width / 2, phone.height / 2);
    await tap(x, y);
  };
};

const firstLevel = (await readFile('tests/play/first_burger.txt', 'utf8')).replace(/^quit/m, '');
const hasStars = `
  wait startup_finished 60000
  wait 3000
  expect land001_lvl0001/container_stars visible 1`;

// A dish of each land, from the first ingredient into the chef's hands.
const made = dish => `tap ${dish}_final_product_bubble`;
const burger = `${cook(4)}
  tap btn_grill_1
  ${made('p_patty')}
  tap btn_buns
  ${made('p_burger')}`;
const sundae = `${cook(10)}
  tap btn_scoop_1
  tap btn_glass_1
  tap btn_scoop_2
  tap btn_glass_2
  ${made('p_sundae')}`;
const pancakes = `${cook(18)}
  tap btn_griddle_1
  ${made('p_pancakes')}
  tap btn_spread_1
  ${made('p_maple_pancakes')}`;
const noodles = `
  give 9*ps_special_tokens
  console world lanterns
  wait map_shown 20000
  wait 5000
  tap lanterns_lvl1000
  wait 5000
  tap s_buy_now
  wait kitchen_init_complete
  wait 5000
  tap btn_wok_1
  ${made('p_noodles')}`;

describe('In a browser', {concurrency: true}, () => {
  for (const [name, screen, dishes, prepare] of [
    ['by mouse', desktop, [burger, sundae, pancakes, noodles]],
    ['by finger, while a thumb rests on the screen', phone, [sundae], holdPhone],
  ])
    test(`dishes are made ${name}, also where a machine shows no place to tap`, () => inBrowser(screen, browser => browser.play(server.address, `
      wait startup_finished 60000
      raise skip_tutorials
      wait 1000
      console unlock until 25
      ${dishes.join('\n')}`, prepare)));

  for (const [name, screen, prepare] of [['a desktop', desktop, () => {}], ['a phone with 1 MB to spare', phone, fillDisk]])
    test(`on ${name}, somebody wins the first level, hears it, and keeps his stars though the browser is killed`, () =>
      inBrowser(screen, async browser => {
        const page = await browser.play(server.address, firstLevel, page => Promise.all([listen(page), prepare(page)]));
        await pause(250);
        assert(await page.evaluate(() => window.loudest) > 0.01, 'nothing was to be heard');
        await page.evaluate(() => Module.sound.context.close());  // as browsers do that need its memory
        await page.keyboard.press('Shift');
        await page.waitForFunction(() => Module.sound.context.state === 'running');
        browser.kill();
        await browser.start();
        await browser.play(server.address, hasStars);
      }));

  for (const [name, screen] of Object.entries({desktop, phone}))
    test(`on a ${name}'s screen an invite code is pasted with its message, and keys lead from field to field`, () =>
      inBrowser(screen, async browser => {
        const page = await browser.play(server.address, `
          wait startup_finished 60000
          raise skip_tutorials
          wait 1000
          console redeem claim
          wait 2000
          tap txt_incentivized_invites_code2`);
        const holds = text => page.waitForFunction(text => document.activeElement.value === text, {timeout: 10000}, text);
        await holds('');
        const paste = text => page.evaluate(text => {
          const clipboardData = new DataTransfer();
          clipboardData.setData('text', text);
          document.activeElement.dispatchEvent(new ClipboardEvent('paste', {clipboardData}));
        }, text);
        await paste('QQQ');
        await holds('QQQ');
        await page.evaluate(() => document.activeElement.select());
        await paste('2M');
        await holds('2M');
        await paste('Enter my code\nK7PX-2M9Q-RT4W\nin Zestoria!');
        await holds('RT4W');
        for (const left of ['RT4', 'RT', 'R', '', '2M9']) {
          await page.keyboard.press('Backspace');
          await holds(left);
        }
        await page.keyboard.press('Tab');
        await holds('');
      }));

  test('a level waits for a phone that is turned upright, another screen shows all its dots, and whoever reloads is asked first', () =>
    inBrowser(phone, async browser => {
      let asked;
      const question = new Promise(done => asked = done);
      const page = await browser.play(server.address, `
        wait startup_finished 60000
        raise skip_tutorials
        wait 1000
        ${cook(3)}
        wait goal.anim.done 60000`, page => page.on('dialog', dialog => {
          asked(dialog.type());
          dialog.dismiss();
        }));
      const paused = page.evaluate(() => new Promise(done => addEventListener('heard', ({detail}) => detail === 'pause.game' && done())));
      const upright = {...phone, width: phone.height, height: phone.width};
      await page.setViewport(upright);
      await paused;
      await page.setViewport({...upright, deviceScaleFactor: 2});
      await page.waitForFunction(() => document.getElementById('canvas').width === 2 * innerWidth);
      await page.evaluate(() => void setTimeout(() => location.reload()));
      assert.equal(await Promise.race([question, pause(60000)]), 'beforeunload');
      assert(await page.evaluate(() => Page.runs()));
    }));

  test('the map comes though no worker unpacks its pictures and memory is short, and they look as they were drawn', () =>
    inBrowser(desktop, async browser => {
      const page = await browser.play(server.address, 'wait startup_finished 60000', page => page.evaluateOnNewDocument(() => {
        window.Worker = class {
          constructor() { throw new Error('not here'); }
        };
        const {instantiate} = WebAssembly;
        let isShort = true;  // of memory, for the first picture
        WebAssembly.instantiate = async (...what) => {
          const instance = await instantiate(...what), {unpack} = instance.exports;
          const once = (...picture) => isShort ? Number(isShort = false) : unpack(...picture);
          return unpack ? {exports: {...instance.exports, unpack: once}} : instance;
        };
      }));
      const name = 'deploy_ipad1/images/anim_level_dot_unlocked.png', drawn = await readFile(`build/package/${name}`, 'base64');
      const difference = await page.evaluate(async (name, drawn) => {
        const numbers = ['unpack.wasm', name].map(Package.find);
        numbers.forEach(Package.now);
        const [program, bytes] = numbers.map(Package.bytes);
        const unpacked = new Response(new Blob([program]).stream().pipeThrough(new DecompressionStream('gzip')));
        const pixels = await unpack({code: await WebAssembly.compile(await unpacked.arrayBuffer()), bytes, half: 0});

        const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${drawn}`)).blob()), {width, height} = picture;
        const canvas = new OffscreenCanvas(width, height).getContext('2d');
        canvas.drawImage(picture, 0, 0);
        const {data} = canvas.getImageData(0, 0, width, height), seen = i => i % 4 === 3 ? data[i] : data[i] * data[i | 3] / 255;
        return pixels.reduce((sum, value, i) => sum + Math.abs(value - seen(i)), 0) / pixels.length;
      }, name, drawn);
      assert(difference < 1, `${difference} of 255`);
    }));
});
