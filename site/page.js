// The page of the site. The game calls the functions below by their names; README.md lists all that it may call.

// The line may break at any moment. What comes twice counts once, since it has the same order.
async function tell(path, what = {}) {
  for (;;) {
    const answer = await fetch(path, {method: 'POST', body: JSON.stringify({account: site?.account, ...what})}).catch(() => null);
    if (answer?.ok) return answer.status === 204 ? null : answer.json();
    if (answer && answer.status < 500) throw new Error(`${path}: ${answer.status}`);
    await new Promise(done => setTimeout(done, 1000));
  }
}
const newOrder = () => `${Date.now()}-${Math.random().toString(36).slice(2)}`;

// ---- Who plays

const find = selector => document.querySelector(selector);
let site;  // what the site's server says about this view

async function open() {
  try {
    site = await tell('view');
  } catch {  // nobody has entered yet
    find('#door').hidden = false;
    return;
  }
  find('#face').src = site.player.pic_square;
  find('#name').textContent = site.player.first_name;
  find('header').hidden = find('iframe').hidden = false;
  window.Zestoria = {parameters: {authId: site.account, authKey: site.proof}};
  find('iframe').src = `game/${location.search}`;
}
async function enter(account) {
  await tell('enter', {account});
  location.reload();
}
for (const button of document.querySelectorAll('#door button')) button.onclick = () => enter(button.dataset.account);
find('#leave').onclick = () => enter(Object.keys(site.friends)[0]);
open();

// ---- What the game asks. Where it brings the name of a function of its own, the answer goes there

const answer = (to, what) => gamecontent[to.callback](what);
const known = () => ({...site.friends, [site.account]: site.player});

var KLV = {
  data: {
    getViewer: (wanted, to) => answer(to, {profile_pic: site.player.pic_square}),
    getUsers: (ids, to) => answer(to, Object.fromEntries(ids.filter(id => id in known()).map(id => [id, known()[id]]))),
    getAppFriends: to => answer(to, site.friends),
    getNonAppFriends: to => answer(to, {}),  // those who don't play yet
  },
  // An offer of the game, which waits to hear whether it was paid.
  async monetizationOpenPaymentDialog(id, offer, nothing, to) {
    const {productId, points, original_points: otherwise} = JSON.parse(offer).price_points.find(point => point.id === id);
    answer(to, await buy(productId, points === otherwise ? '' : `On sale: ${points} instead of ${otherwise}.`));
  },
};
var PAGE = {
  async showMonetization(wanted) {
    const [title, kind] = {soft: ['Coins', 'coins_'], bundle: ['Hampers', 'bundle_']}[wanted] ?? ['Gems', 'gems_'];
    const packs = Object.keys(site.products).filter(id => id.startsWith(kind));
    const chosen = await choose(title, '', packs.map(id => [id, site.products[id].name, priceOf(id)]));
    if (chosen && (await buy(chosen)).payment_id) gamecontent.gamedatachange();  // the game looks what has come
  },
  async startGifting({giftingType, giftId, recipientIds = Object.keys(site.friends)}) {
    const item = giftId === 'ps_supplies' ? 'energy' : 'a present', names = recipientIds.map(id => site.friends[id].first_name).join(', ');
    const [verb, title, requestType] = giftingType === 'request' ? ['Ask', `Ask for ${item}?`, 3] : ['Send', `Send ${item}?`, 1];
    if (!names) return choose('You have chosen nobody');
    if (!await choose(title, names, [['yes', verb]])) return;
    const {complete} = await tell('send', {requestType, item: giftId, recipients: recipientIds, order: newOrder()});
    if (complete.length === 0) return choose('That didn\'t go out', 'Each friend who plays can give and get twice a day.');
    requestType === 1 ? gamecontent.giftsSent(complete) : gamecontent.gamedatachange();
  },
  async startStaffing({staffingUId}) {
    if (!await choose('Ask your friends for help?', 'They will cook at the gate.', [['yes', 'Ask']])) return;
    await tell('send', {requestType: 2, item: staffingUId, recipients: Object.keys(site.friends), order: newOrder()});
    gamecontent.gamedatachange();
  },
  async startInvite({callback, cancelCallback}) {
    const invites = await choose('Invite a friend', `Send them this address: ${location.origin}`, [['yes', 'I have sent it']]);
    answer(invites ? callback : cancelCallback, []);
  },
};

// ---- Boxes of the site

const priceOf = id => `$${site.products[id].price}`;

// Gives {payment_id}, or nothing in it when the player didn't pay.
async function buy(productId, words = '') {
  const {name, has = ''} = site.products[productId];
  const paid = await choose(name, `${has} ${words} Nothing is charged in this example.`, [['yes', 'Pay', priceOf(productId)]]);
  if (!paid) return {};
  return tell('buy', {productId, order: newOrder()}).catch(() => choose('That didn\'t work', 'You have paid nothing.').then(() => ({})));
}

// Gives the first word of the choice, or nothing when the player closes the box.
function choose(title, text, choices = []) {
  const box = document.createElement('dialog');
  const add = (to, tag, words, more = {}) => to.appendChild(Object.assign(document.createElement(tag), {textContent: words, ...more}));
  add(box, 'h2', title);
  if (text) add(box, 'p', text);
  const menu = add(box, 'menu', '');
  for (const [word, ...columns] of choices) {
    const button = add(menu, 'button', '', {className: choices.length === 1 ? 'main' : '', onclick: () => box.close(word)});
    for (const column of columns) add(button, 'span', column);
  }
  add(menu, 'button', choices.length ? 'Not now' : 'Close', {className: 'plain', onclick: () => box.close()});
  document.body.append(box);
  box.showModal();
  return new Promise(done => box.onclose = () => {
    box.remove();
    find('iframe').focus();  // without it the game rests
    done(box.returnValue);
  });
}
