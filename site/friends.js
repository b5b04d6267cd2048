// What the page says of friends: who is here, what they ask and tell.

// Whoever has played here taps on himself, and all others say their names.
async function showDoor() {
  const {people, faces} = await tell('door'), form = find('form');
  const enter = who => tell('enter', who).then(known => known ? ask(who, known) : location.reload(), () => form.classList.add('refused'));
  const ask = async (who, known) => {
    const choices = [['yes', 'Yes, play on']], no = 'No, take another name';
    if (await choose(`${known.first_name} plays here already. Is that you?`, '', choices, [known], no)) enter({...who, isNew: false});
  };
  for (const face of faces)
    find('#faces').append(make('label', {}, make('input', {type: 'radio', name: 'face', value: face}), faceOf({pic_square: face})));
  for (const person of people)
    find('#people').append(make('button', {onclick: () => enter({name: person.first_name})}, faceOf(person), nameOf(person)));
  form.onsubmit = event => {
    event.preventDefault();
    enter({...Object.fromEntries(new FormData(form)), isNew: true});
  };
  find('#known').hidden = people.length === 0;
  find('#door').hidden = false;
  if (matchMedia('(pointer: fine)').matches) form.name.focus();  // on others the keyboard would cover the faces
}

// ---- What they tell each other. The game says when its map shows and when somebody cooks: nothing disturbs him then

const present = (item, count = 1) => item === 'ps_supplies' ? `${site.energy * count} energy` : 'a present';
const sentences = {  // and what he may answer, and hears when that comes too late
  wish: item => [`would like ${present(item)}`, 'Give'],
  help: () => ['could use your help at a gate', 'Help', 'That gate needs no more help from you.'],
  gift: (item, count) => [`sent you ${present(item, count)}`],
  helped: () => ['helped you at the gate'],
  pass: level => [`passed you in level ${level}`],
};
const mostNames = 3;
const friendsOf = accounts => [...new Set(accounts)].map(account => site.friends[account]);
function listed(people) {
  const names = people.map(({first_name}) => first_name), more = names.length - mostNames;
  return new Intl.ListFormat('en').format(more > 1 ? [...names.slice(0, mostNames), `${more} others`] : names);
}
const limits = 'That didn\'t go out: each friend who plays can give and get twice a day.';
function sayReached(accounts, what = 'It', nobody = limits) {
  const people = friendsOf(accounts);
  say(people.length ? `${what} is on its way to ${listed(people)}.` : nobody, people);
}

let letters = [], helpers = [], inBox = [], mapShowsAt = Infinity, tellFriends = () => {};
const read = new Set();  // whatever the server says meanwhile

async function hearNews() {
  for (let version;;) {
    const news = await tell('news', {version}), isNew = JSON.stringify(news.friends) !== JSON.stringify(site.friends);
    ({version, helpers} = news);
    site.friends = news.friends;
    letters = news.letters.filter(({id}) => !read.has(id));
    if (inBox.length && !news.letters.some(({id}) => inBox.includes(id))) find('dialog')?.close();  // answered on another device of his
    if (isNew) setTimeout(() => mapShowsAt < Infinity && tellFriends(), 5000);  // by then the game server knows, too, how far they are
  }
}

// Whoever says the same is named together: in the morning a whole class may have asked.
async function readNext() {
  const isBusy = document.hidden || find('dialog') || line.textContent;
  if (isBusy || mapShowsAt === Infinity) return;
  const sentenceOf = ({what, item}, count) => sentences[what](item, count), isNewsTime = performance.now() >= mapShowsAt;
  const next = letters.find(letter => sentenceOf(letter)[1] ? gamecontent.mapRests() : isNewsTime);  // a box covers nothing of the game
  if (!next) return;
  const same = letters.filter(letter => sentenceOf(letter)[0] === sentenceOf(next)[0]), ids = same.map(({id}) => id);
  const people = friendsOf(same.map(({from}) => from)), [words, yes, tooLate] = sentenceOf(next, same.length);
  const sentence = `${listed(people)} ${words}.`;
  letters = letters.filter(letter => !same.includes(letter));
  for (const id of ids) read.add(id);
  if (!yes) say(sentence, next.what === 'pass' ? [...people, site.player] : people);
  if (yes) inBox = ids;
  const agrees = Boolean(yes && await choose(sentence, '', [['yes', yes]], people));
  inBox = [];
  const {complete} = await tell('read', {letters: ids, agrees});
  if (agrees) sayReached(complete, 'It', tooLate);
  if (agrees || !yes) gamecontent.gamedatachange();
}
async function readLetters() {
  for (;;) {
    await readNext().catch(console.error);
    await pause(50);  // when the map shows, it rests for a moment only: then the game goes on with what it has to say itself
  }
}

// Gives whom it has reached, or nothing.
async function send(what, item, recipients, title, verb) {
  const people = friendsOf(recipients), isHelp = what === 'help';
  const none = isHelp ? 'All your friends have helped' : 'You have chosen nobody';
  if (people.length === 0) return void choose(Object.keys(site.friends).length ? none : 'Nobody else is here yet');
  if (!await choose(title, listed(people), [['yes', verb]], people)) return;
  const {complete} = await tell('send', {what, item, recipients, order: newOrder()});
  sayReached(complete, what === 'gift' ? 'Your gift' : 'Your question', isHelp ? 'None of your friends can help there now.' : undefined);
  return complete;
}
