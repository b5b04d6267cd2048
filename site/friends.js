// What the page says of friends: who is here, what they ask and tell.

// Whoever has played here taps on himself, and all others say their names.
async function showDoor() {
  const {people, faces} = await tell('door'), form = find('form');
  const enter = who => tell('enter', who).then(known => known ? ask(who, known) : location.reload(), () => form.classList.add('refused'));
  const ask = async (who, known) => {
    const choices = [['yes', 'Yes, play on']], no = 'No, take another name';
    const title = inWords('{0} plays here already. Is that you?', known.first_name);
    if (await choose(title, '', choices, [known], no)) enter({...who, isNew: false});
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

const present = (item, count = 1) => item === 'ps_supplies' ? inWords('{0} energy', site.energy * count) : inWords('a present');
const sentences = {
  wish: (from, item) => inWords('{0} would like {1}.', from, present(item)),
  help: from => inWords('{0} could use your help at a gate.', from),
  gift: (from, item, count) => inWords('{0} sent you {1}.', from, present(item, count)),
  helped: from => inWords('{0} helped you at the gate.', from),
  pass: (from, level) => inWords('{0} passed you in level {1}.', from, level),
};
const agreements = {wish: 'Give', help: 'Help'}, tooLate = {help: 'That gate needs no more help from you.'};
const mostNames = 3;
const friendsOf = accounts => [...new Set(accounts)].map(account => site.friends[account]);
function listed(people) {
  const names = people.map(({first_name}) => first_name), more = names.length - mostNames;
  return new Intl.ListFormat(language).format(more > 1 ? [...names.slice(0, mostNames), inWords('{0} others', more)] : names);
}
const limits = 'That didn\'t go out: each friend who plays can give and get twice a day.';
function sayReached(accounts, what = 'It is on its way to {0}.', nobody = limits) {
  const people = friendsOf(accounts);
  say(people.length ? inWords(what, listed(people)) : nobody, people);
}

let letters = [], mapShowsAt = Infinity, tellFriends = () => {}, hides = new AbortController();
const read = new Set();  // whatever the server says meanwhile

// Browsers open six connections to a site, for all its tabs together: a hidden one takes none.
document.addEventListener('visibilitychange', () => {
  hides.abort();
  hides = new AbortController();
});
async function hearNews() {
  for (let version;;) {
    while (document.hidden) await pause(500);
    const news = await tell('news', {version}, hides.signal);
    if (!news) continue;
    const isNew = JSON.stringify(news.friends) !== JSON.stringify(site.friends);
    ({version} = news);
    site.friends = news.friends;
    letters = news.letters.filter(({id}) => !read.has(id));
    if (isNew) setTimeout(() => mapShowsAt < Infinity && tellFriends(), 5000);  // by then the game server knows, too, how far they are
  }
}

// What comes next, of the questions or of the rest. Whoever says the same is named together: in the morning a whole class may have asked.
function nextLetter(isQuestion) {
  const sentenceOf = ({what, item}, from = '', count = 1) => sentences[what](from, item, count);
  const next = letters.find(({what}) => what in agreements === isQuestion);
  if (!next) return;
  const same = letters.filter(letter => sentenceOf(letter) === sentenceOf(next)).slice(0, 500);  // so many the site takes at once
  const people = friendsOf(same.map(({from}) => from)), words = sentenceOf(next, listed(people), same.length);
  return {ids: same.map(({id}) => id), what: next.what, people, words, yes: agreements[next.what], tooLate: tooLate[next.what]};
}
async function answerLetter({ids, tooLate, yes}, agrees) {
  for (const id of ids) read.add(id);
  letters = letters.filter(({id}) => !read.has(id));
  const {complete} = await tell('read', {letters: ids, agrees});
  if (agrees) sayReached(complete, undefined, tooLate);
  if (agrees || !yes) gamecontent.gamedatachange();
}

// A question stands beside what he does, as long as the map shows or a level's card, and until it is answered: here or on another device.
let asked;
function showQuestion(mayShow) {
  if (mayShow && asked?.ids.every(id => letters.some(letter => letter.id === id))) return;
  const next = mayShow ? nextLetter(true) : undefined;
  if (!next && !asked) return;
  asked = next;
  if (!next) return showLine(question);
  const button = (agrees, more) => make('button', {...more, onclick() {
    answerLetter(next, agrees).catch(console.error);
    showQuestion(false);
    backToGame();
  }});
  const yes = button(true, {textContent: inWords(next.yes), className: 'main'});
  showLine(question, facesOf(next.people), make('span', {textContent: next.words}), yes,
           button(false, {textContent: '×', title: inWords('Not now'), className: 'plain'}));
}
async function readLetters() {
  for (;;) {
    const mapShows = performance.now() >= mapShowsAt && !document.hidden && !find('dialog');
    showQuestion(mapShows);
    const news = mapShows && !line.textContent && nextLetter(false);
    if (news) say(news.words, news.what === 'pass' ? [...news.people, site.player] : news.people);
    if (news) answerLetter(news, false).catch(console.error);
    await pause(200);
  }
}

// Gives whom it has reached, or nothing.
async function send(what, item, recipients, title, verb) {
  const people = friendsOf(recipients), isHelp = what === 'help';
  if (people.length === 0) {
    const none = isHelp ? 'Nobody else can help there now' : 'You have chosen nobody';
    return void choose(Object.keys(site.friends).length ? none : 'Nobody else is here yet', howOthersCome());
  }
  if (!await choose(title, listed(people), [['yes', verb]], people)) return;
  const {complete} = await tell('send', {what, item, recipients, order: newOrder()});
  const nobody = isHelp ? 'None of your friends can help there now.' : undefined;
  sayReached(complete, what === 'gift' ? undefined : 'You have asked {0}.', nobody);
  return complete;
}

// Behind a proxy only the page knows it.
function addressForOthers() {
  const isHere = /^(localhost|127\..*|\[::1\])$/.test(location.hostname);
  return isHere ? site.address : location.origin + location.pathname;
}
const howOthersCome = () => addressForOthers() ? inWords('Others come by this address: {0}', addressForOthers())
                                               : inWords('Only this computer reaches the site. "./play --site open" lets others in.');
