// A browser with the page, for tests: real taps, real pictures, and a player who may kill it.
import {mkdtemp, rm} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import puppeteer from 'puppeteer-core';
import {pause} from './serve.mjs';

export {pause, serve} from './serve.mjs';

export const desktop = {width: 1280, height: 960};
export const phone = {width: 844, height: 390, deviceScaleFactor: 3, isMobile: true, hasTouch: true};

// Lines of a script: from the map into the kitchen of a level.
export const cook = level => `
  console play ${level}
  tap s_levelstart_play
  wait kitchen_init_complete
  wait 5000`;

export class Browser {
  static async open(screen, options = {}) {  // of `puppeteer.launch`
    const browser = new Browser();
    Object.assign(browser, {screen, options});
    browser.folder = await mkdtemp(join(tmpdir(), 'zestoria-browser-'));
    await browser.start();
    return browser;
  }

  // Again, after it was killed: with all that it has kept.
  async start() {
    this.program = await puppeteer.launch({
      executablePath: process.env.BROWSER_FOR_TESTS || '/usr/bin/chromium',
      userDataDir: this.folder,
      protocolTimeout: 300000,
      ...this.options,
      args: [
        ...(this.options.args ?? []),
        ...(process.getuid() === 0 ? ['--no-sandbox'] : []),
        '--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist',  // without a graphics card
        '--disable-background-networking', '--disable-component-update', '--disable-sync', '--no-first-run',
      ],
    });
  }

  async newPage() {
    const page = await this.program.newPage();
    await page.setViewport(this.screen);
    page.setDefaultTimeout(200000);  // many browsers at once are slow
    return page;
  }

  // Plays a script (src/debug/script_driver.h) in the page, with taps of a real finger or mouse. Gives the page once the script is through.
  async play(address, script, prepare = () => {}) {
    const page = await this.newPage(), told = [];
    page.on('console', message => told.push(message.text().slice(0, 400)));
    page.on('pageerror', error => told.push(String(error.stack || error).slice(0, 1000)));
    await page.exposeFunction('tapForScript', async (x, y) => {
      const frame = await page.$('iframe'), {x: left, y: top} = await frame?.boundingBox() ?? {x: 0, y: 0};  // of a site around the game
      await (this.screen.hasTouch ? page.touchscreen.tap(left + x, top + y) : page.mouse.click(left + x, top + y));
    });
    const ended = new Promise(done => page.exposeFunction('scriptEnded', done));
    await prepare(page);
    // A site's page may load again before all of it is there.
    await page.goto(`${address}?language=en&script=${encodeURIComponent(script)}`, {waitUntil: 'domcontentloaded'});
    const wellPlayed = await Promise.race([ended, pause(600000).then(() => false)]);
    if (!wellPlayed) {
      await page.screenshot({path: 'build/page_test.png'});
      throw new Error(`The script failed; build/page_test.png shows the page.\n${told.slice(-20).join('\n')}`);
    }
    return page;
  }

  kill() {
    this.program.process().kill('SIGKILL');
  }

  async close() {
    await this.program.close().catch(() => {});
    await rm(this.folder, {recursive: true, force: true, maxRetries: 5});
  }
}
