// The page of the site. The game calls the functions below by their names; README.md lists all that it may call.

// The line may break at any moment. What comes twice counts once, since it has the same order. Gives nothing once `signal` ends it.
async function tell(path, what = {}, signal) {
  const body = JSON.stringify({account: site?.account, ...what});
  for (let tries = 1; !signal?.aborted; ++tries) {
    const answer = await fetch(path, {method: 'POST', body, signal}).catch(() => null);
    const text = await answer?.text().catch(() => null);  // none where it was cut
    if (answer?.ok && typeof text === 'string') return text && JSON.parse(text);
    if (site && answer?.status === 401 && !cooks()) say('This page no longer knows who plays. Load it again.');
    if (answer && !answer.ok && answer.status < 500) throw new Error(`${path}: ${answer.status}`);
    const fault = answer?.status === 507 ? 'The site\'s disk is full.' : 'The site doesn\'t answer.';
    if (tries > 2 && !cooks()) say(`${fault} Nothing is lost: the page asks again.`);
    await pause(1000);
  }
}
const pause = milliseconds => new Promise(done => setTimeout(done, milliseconds));
const newOrder = () => `${Date.now()}-${Math.random().toString(36).slice(2)}`;

// ---- Who plays

const find = selector => document.querySelector(selector);
const make = (tag, more = {}, ...inside) => {
  const part = Object.assign(document.createElement(tag), more);
  part.append(...inside);
  return part;
};
const faceOf = ({pic_square}) => make('img', {src: pic_square, alt: ''});
const nameOf = ({first_name}) => make('bdi', {textContent: first_name});
let site;  // what the site's server says about this view

async function open() {
  try {
    site = await tell('view');
  } catch {  // nobody has entered yet
    return showDoor();
  }
  find('#player').append(faceOf(site.player), nameOf(site.player));
  find('#leave').onclick = event => {  // a thumb at the edge of a phone may slip there while he cooks
    event.preventDefault();
    choose('Play as somebody else?', '', [['yes', 'Yes']]).then(yes => yes && location.assign('leave'));
  };
  find('header').hidden = find('iframe').hidden = false;
  if (site.products) openShop();
  window.Zestoria = {parameters: {authId: site.account, authKey: site.proof}};
  find('iframe').src = `game/${location.search}`;
  readLetters();
  hearNews().catch(() => {});  // somebody else has entered since, in another tab
}
open();

// ---- What the game asks. Where it brings the name of a function of its own, the answer goes there

const answer = (to, what) => gamecontent[to.callback](what);
const known = () => ({...site.friends, [site.account]: site.player});

var KLV = {
  data: {
    getViewer: (wanted, to) => answer(to, {profile_pic: site.player.pic_square}),
    getUsers: (ids, to) => answer(to, Object.fromEntries(ids.filter(id => id in known()).map(id => [id, known()[id]]))),
    getAppFriends(to) {
      tellFriends = () => answer(to, site.friends);  // again, whenever there is more to tell
      tellFriends();
    },
    getNonAppFriends: to => answer(to, {}),  // those who don't play yet
  },
};
var PAGE = {
  async startGifting({giftingType, giftId, recipientIds = Object.keys(site.friends)}) {
    const asks = giftingType === 'request', title = inWords(asks ? 'Ask for {0}?' : 'Send {0}?', present(giftId));
    const complete = await send(asks ? 'wish' : 'gift', giftId, recipientIds, title, asks ? 'Ask' : 'Send');
    if (complete && !asks) gamecontent.giftsSent(complete);
  },
  async startStaffing({staffingUId}) {
    const {complete} = await tell('whom', {what: 'help', item: staffingUId});
    send('help', staffingUId, complete, 'Ask for help at the gate?', 'Ask');
  },
  async startInvite({callback, cancelCallback}) {
    const invites = await choose('Invite a friend', howOthersCome(), addressForOthers() ? [['yes', 'I have sent it']] : []);
    answer(invites ? callback : cancelCallback, []);
  },
  async publishCustomOpenGraph(what, {friend_ID: friend}) {
    if (what !== 'friend_pass') return;
    await tell('pass', {friend, level, order: newOrder()});
    sayReached([friend], 'Your news is on its way to {0}.');
  },
};
var Orbelle = {
  sendSocialAction(what, {score}) {
    if (what === 'score') tell('score', {score});  // he has got further, and his friends' maps show it
    if (what !== 'nppbanner') return;  // it comes with each map
    mapShowsAt = performance.now() + 1000;  // until the title is gone
    tellFriends();  // they have got further since
  },
};
let level;  // the last one that he has begun
const cooks = () => level && mapShowsAt === Infinity;
function trackTeakEvent(what, land, number) {
  if (what !== 'level_start') return;
  mapShowsAt = Infinity;
  level = Number(number);
}

// ---- The shop. Without these functions the game sells nothing, and says that everything is won by cooking

const priceOf = id => written(site.products[id].price, {style: 'currency', currency: inWords('USD')});
const contentOf = id => new Intl.ListFormat(language).format(
  Object.entries(site.products[id].has).map(([what, count]) => inWords(`{0} ${what}`, written(count))));
const titleOf = id => site.products[id].name ?? contentOf(id);

function openShop() {
  PAGE.showMonetization = async wanted => {
    const [title, kind] = {soft: ['Coins', 'coins_'], bundle: ['Hampers', 'bundle_']}[wanted] ?? ['Gems', 'gems_'];
    const packs = Object.keys(site.products).filter(id => id.startsWith(kind));
    const chosen = await choose(title, '', packs.map(id => [id, titleOf(id), priceOf(id)]));
    if (chosen && (await buy(chosen)).payment_id) gamecontent.gamedatachange();  // the game looks what has come
  };
  // An offer of the game, which waits to hear whether it was paid.
  KLV.monetizationOpenPaymentDialog = async (id, offer, nothing, to) => {
    const {productId, points, original_points: otherwise} = JSON.parse(offer).price_points.find(point => point.id === id);
    const words = points === otherwise ? '' : inWords('On sale: {0} instead of {1}.', written(points), written(otherwise));
    answer(to, await buy(productId, words));
  };
}

// Gives {payment_id}, or nothing in it when the player didn't pay.
async function buy(productId, words = '') {
  const has = site.products[productId].name ? `${contentOf(productId)}.` : '';
  const text = `${has} ${words} ${inWords('This shop is an example: nobody takes your money.')}`;
  const paid = await choose(titleOf(productId), text, [['yes', 'Pay', priceOf(productId)]]);
  if (!paid) return {};
  return tell('buy', {productId, order: newOrder()}).catch(() => choose('That didn\'t work', 'You have paid nothing.').then(() => ({})));
}

// ---- Lines and boxes of the site

const facesOf = people => make('div', {className: 'faces'}, ...people.slice(0, 4).map(faceOf));

// When the game fills the screen, nobody can tap what stands outside of its own document.
function showLine(line, ...parts) {
  const there = document.fullscreenElement?.contentDocument ?? document;
  if (!there.querySelector('#club')) there.head.append(find('#club').cloneNode(true));
  line.replaceChildren(...parts);
  there.body.append(line);
  if (parts.length) line.showPopover?.();
}
const line = find('#line'), question = find('#question');
function say(words, people = []) {  // it goes by itself
  clearTimeout(line.end);
  if (line.textContent !== inWords(words)) showLine(line, facesOf(people), inWords(words));
  line.end = setTimeout(() => showLine(line), 5000);
}

// Gives the first word of the choice, or nothing when the player closes the box.
function choose(title, text, choices = [], people = [], no = choices.length ? 'Not now' : 'Close') {
  const say = (tag, words) => make(tag, {textContent: inWords(words)}), menu = make('menu');
  const box = make('dialog', {}, facesOf(people), say('h2', title), say('p', text), menu);
  for (const [word, ...columns] of choices) {
    const look = {className: choices.length === 1 ? 'main' : '', onclick: () => box.close(word)};
    menu.append(make('button', look, ...columns.map(words => say('span', words))));
  }
  menu.append(make('button', {textContent: inWords(no), className: 'plain', onclick: () => box.close()}));
  document.body.append(box);
  box.showModal();
  return new Promise(done => box.onclose = () => {
    if (box.open) return;
    box.remove();
    backToGame();
    done(box.returnValue);
  });
}
function backToGame() {
  const game = find('iframe');
  game.focus();  // without it the game rests
  game.style.pointerEvents = 'none';  // whoever taps twice doesn't mean what lies behind
  pause(500).then(() => {
    game.style.pointerEvents = '';
    game.focus();  // that tap has taken it
  });
}
// A game that fills the screen only now would cover them.
document.addEventListener('fullscreenchange', () => {
  for (const each of [line, question]) if (each.hasChildNodes()) showLine(each, ...each.childNodes);
  const box = find('dialog[open]');
  box?.close(box.returnValue);
  box?.showModal();
});
