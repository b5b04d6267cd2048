// What friends on the site ask, give and tell: each once, whatever happens in between.
import assert from 'node:assert';
import {after, before, beforeEach, test} from 'node:test';
import {Site} from './site.mjs';

const wish = {what: 'wish', item: 'ps_supplies', order: 'a'}, day = 24 * 60 * 60 * 1000;
let site, ada, ben, cho;
before(async () => site = await Site.open());
after(() => site.close());
let round = 0;
beforeEach(async () => {
  round++;
  for (const [name, use] of [['Ada', one => ada = one], ['Ben', one => ben = one], ['Cho', one => cho = one]])
    use(await (await site.enter(`${name} ${round}`)).play());
});

test('A wish comes once, from whoever was asked, also when the server is killed and answers are lost', async () => {
  const agree = async (who, letters) => (await who.ask('read', {letters, agrees: true})).complete;
  const long = 'a'.repeat(300);
  for (const order of [long, long, 'b']) await ada.ask('send', {...wish, order, recipients: [ben.account]});
  const [letter, ...others] = await ben.letters();
  assert.deepEqual([letter.from, letter.what, letter.item, others.length], [ada.account, 'wish', 'ps_supplies', 0]);
  assert.deepEqual(await ada.goods(), [], 'nobody has agreed yet');
  assert.deepEqual(await agree(cho, [letter.id]), [], 'he wasn\'t asked');

  await site.kill('SIGKILL');
  await site.start();
  const answers = [agree(ben, [letter.id]), agree(ben, [letter.id])];  // in two tabs
  assert.deepEqual(await Promise.all(answers), [[ada.account], [ada.account]]);
  await site.kill('SIGKILL');
  await site.start();
  assert.deepEqual(await agree(ben, [letter.id]), [ada.account], 'the answer was lost');
  assert.deepEqual(await ada.goods(), ['ps_supplies']);
  assert.deepEqual(await ben.letters(), []);

  const [news, ...more] = await ada.letters();
  assert.deepEqual([news.from, news.what, more.length], [ben.account, 'gift', 0]);
  await agree(ada, [news.id]);
  assert.deepEqual(await ben.goods(), [], 'who reads news agrees to nothing');
  await agree(ben, [letter.id]);
  assert.deepEqual(await ada.letters(), [], 'she has read it');
});

test('Gifts, help at a gate and who has passed whom reach an open page at once, and say from whom', async () => {
  const version = (await ben.ask('news')).version, open = ben.ask('news', {version});
  const gift = {what: 'gift', item: 'ps_supplies', order: 'a', recipients: [ben.account, 'nobody', ada.account]};
  for (const answers of [1, 2]) assert.deepEqual(await ada.ask('send', gift), {complete: [ben.account]}, `answer ${answers}`);
  assert.deepEqual((await open).letters.map(({from, what}) => [from, what]), [[ada.account, 'gift']]);
  assert.deepEqual(await ben.goods(), ['ps_supplies']);

  for (const level of [17, 18]) await ada.ask('pass', {friend: ben.account, level, order: `${level}`});
  await ada.ask('send', {what: 'help', item: 'staffGate_1', order: 'c', recipients: [ben.account]});
  const letters = await ben.letters();
  const told = letters.map(({what, item}) => [what, item]);
  assert.deepEqual(told, [['gift', 'ps_supplies'], ['pass', 17], ['pass', 18], ['help', 'staffGate_1']]);
  await ben.ask('read', {letters: letters.map(({id}) => id), agrees: true});
  assert.deepEqual(await ada.goods(), ['land002_lvl0014']);
  assert.deepEqual((await ada.letters()).map(({from, what}) => [from, what]), [[ben.account, 'helped']]);
  assert.equal(await ada.ask('send', {...wish, item: 'ps_hardCash', order: 'd', recipients: [ben.account]}), 422, 'nobody can give that');
});

test('Nobody is asked for what he can\'t give any more', async () => {
  const both = [ben.account, cho.account], help = {what: 'help', item: 'staffGate_1'};
  const ask = async (order, what) => (await ada.ask('send', {...what, order, recipients: both})).complete;
  const agree = async who => who.ask('read', {letters: (await who.letters()).map(({id}) => id), agrees: true});
  for (const order of ['a', 'b']) {
    assert.deepEqual(await ask(order, wish), both);
    await agree(ben);
  }
  assert.deepEqual(await ask('c', wish), [cho.account], 'Ben has given twice today');
  assert.deepEqual(await ben.letters(), []);

  assert.deepEqual(await ask('d', help), both);
  await agree(ben);
  const reachable = (await ada.ask('whom', help)).complete;
  assert.deepEqual(both.filter(account => reachable.includes(account)), [cho.account], 'Ben has helped there');
  assert.deepEqual(await ask('e', help), [cho.account]);
  await ada.game.ask([{action: 'player.getScalars', args: {}}], {values: {staffGate_1: [2, Date.now()]}});  // it opens
  assert.deepEqual(await ask('f', help), []);
  await agree(cho);
  const helpers = (await ada.letters()).filter(({what}) => what === 'helped').map(({from}) => from);
  assert.deepEqual(helpers, [ben.account], 'Cho was too late');
});

test('Who has said no is asked again the next day', async () => {
  const ask = order => ada.ask('send', {...wish, order, recipients: [ben.account]});
  await ask('a');
  await ben.ask('read', {letters: (await ben.letters()).map(({id}) => id), agrees: false});
  for (const order of ['b', 'c']) assert.deepEqual(await ask(order), {complete: [ben.account]}, 'she doesn\'t hear what he has said');
  assert.deepEqual(await ben.letters(), []);
  await site.change(({letters}) => letters.forEach(letter => letter.refusedAt -= day));
  assert.equal((await ben.letters()).length, 1);
  assert.deepEqual(await ada.goods(), []);
});

test('Whom somebody takes out of the file is gone, and all others hear from their friends', async () => {
  for (const one of [ada, ben]) await one.ask('send', {...wish, recipients: [cho.account]});
  await site.change(({people}) => delete people[ada.account]);
  assert.equal(await ada.ask('view'), 401, 'the page asks who he is');
  const {friends, letters} = await cho.ask('news');
  assert.deepEqual([ada.account in friends, letters.map(({from}) => from)], [false, [ben.account]]);
});

test('The same name is the same player, in any script and on any device', async () => {
  const accountOf = async name => {
    const visitor = await site.enter(name);
    return visitor.entered.ok ? (await visitor.ask('view')).account : visitor.entered.status;
  };
  const same = [['Zoe\u0301', ' ZO\u00c9 '], ['Ольга', 'ольга'], ['李 娜', '李\u3000\n娜'], ['❤', '❤\ufe0f'],
                ['half \ud83d', 'half \ud83d'], ['__proto__', '__PROTO__']];
  for (const [one, other] of same) assert.equal(await accountOf(one), await accountOf(other), one);
  assert.notEqual(await accountOf('Zoe'), await accountOf('Zoé'));
  assert.match(await accountOf('👨‍👩‍👧‍👦'.repeat(20)), /^\w{32}$/);
  for (const none of ['', ' \u200b\u202e ', 'x'.repeat(25), undefined, `e${'\u0301'.repeat(1000)}`])
    assert.equal(await accountOf(none), 422, none);
  const {people} = await ada.ask('door');
  assert.ok(people.some(({first_name}) => first_name === 'Zoe\u0301'), 'it stays as it was typed first');
});

test('Invented names keep nobody out, cost nobody his place who comes back, and are forgotten after a day', async () => {
  const friends = async () => Object.keys((await ben.ask('news')).friends);
  await site.change(({people}) => {
    for (let i = Object.keys(people).length; i < 500; ++i) people[`invented${i}`] = {...people[ben.account], first_name: `${i}`};
    for (const one of Object.values(people)) one.seen = one.since -= 70000;
  });
  for (const one of [ada, ben]) await one.ask('news');  // as their pages do all the time
  const dan = await (await site.enter('Dan')).play();
  for (let i = 0; i < 60; ++i) assert.equal((await site.enter(`Invented ${i}`)).entered.status, 204);
  const known = await friends();
  assert.deepEqual([known.length, known.includes(ada.account), known.includes(dan.account)], [499, true, true]);
  await site.change(({people}) => {
    for (const one of Object.values(people)) Object.assign(one, {since: one.since - day, seen: one.seen - day});
  });
  await ben.post('score', {score: 1});
  assert.deepEqual(await friends(), [ada.account]);
});

test('Whom nobody answers for days is forgotten, but neither by a clock that was wrong nor by what others say', async () => {
  await ada.ask('send', {...wish, recipients: [ben.account, cho.account]});
  await ben.ask('send', {...wish, recipients: [cho.account]});
  await site.change(({letters}) => {
    const [toBen, toCho, ahead] = letters.slice(-3);
    toBen.at -= 6 * day;
    toCho.at -= 2 * day;
    ahead.at += day / 12;
    for (let i = 0; i < 20000; ++i) letters.push({...toCho, id: `${i}`, from: cho.account, to: ben.account, what: 'pass', item: i});
  });
  await cho.post('pass', {friend: ada.account, level: 1, order: 'a'});
  assert.deepEqual((await ben.letters()).filter(({what}) => what !== 'pass'), []);
  assert.deepEqual((await cho.letters()).map(({from}) => from), [ada.account, ben.account]);
});
