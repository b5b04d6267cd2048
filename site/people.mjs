// Who plays on the site, and what friends ask and tell each other. A real site has all this in its database.
import {createHash, randomBytes} from 'node:crypto';
import {EventEmitter} from 'node:events';
import {existsSync, readdirSync, readFileSync, renameSync, writeFileSync} from 'node:fs';

export const refusal = (why, status = 422) => Object.assign(new Error(why), {status});  // nobody needs to try again
export const hash = text => createHash('sha256').update(text).digest('hex');

export class People {
  changes = new EventEmitter().setMaxListeners(0);  // "change"

  constructor(file, pictures) {
    this.file = file;
    this.faces = readdirSync(pictures).filter(name => /^img_friend_\d+\.png$/.test(name)).map(name => `/pictures/${name}`);
    this.recall();
  }

  recall() {
    let kept = {};
    try {
      if (existsSync(this.file)) kept = JSON.parse(readFileSync(this.file));
    } catch ({message}) {  // somebody may have forgotten a comma there
      throw refusal(`${this.file} can't be read: ${message}`);
    }
    const {people = {}, sessions = {}, letters = [], firstPurchases = {}} = kept;
    // Whom somebody has taken out of the file is gone, with all that he has said.
    const isHere = account => Object.hasOwn(people, account);
    this.people = people;  // by their accounts
    this.sessions = Object.fromEntries(Object.entries(sessions).filter(([, account]) => isHere(account)));  // by the browsers' cookies
    this.letters = letters.filter(({from, to}) => isHere(from) && isHere(to));  // {id, from, to, what, item, at, isRead, isGiven}
    this.firstPurchases = firstPurchases;  // of each account that has bought something
  }

  // A server that is killed loses nothing: the file is there as it was, or as it is now. Somebody may have to take a person out by hand.
  keep() {
    this.letters = this.letters.filter(isFresh);
    const {people, sessions, letters, firstPurchases} = this, text = JSON.stringify({people, sessions, letters, firstPurchases}, null, 1);
    if (text === this.written) return;
    try {
      writeFileSync(`${this.file}.new`, text, {mode: 0o600});
      renameSync(`${this.file}.new`, this.file);
    } catch (error) {  // what isn't on the disk hasn't happened
      this.recall();
      throw error;
    }
    this.written = text;
    this.changes.emit('change');
  }

  // The account of whoever says this name. There are no passwords, since this is for people who know each other: the same name is the same
  // player, whatever device writes it.
  accountOf(name) {
    const longest = 24, visible = name.replace(/\p{Bidi_Control}/gu, '').replace(/[\s\p{Cc}]+/gu, ' ').trim();
    const letters = visible.normalize('NFKC').toLowerCase().replace(/\p{Default_Ignorable_Code_Point}/gu, '');
    if (!letters || visible.length > 10 * longest || [...new Intl.Segmenter().segment(visible)].length > longest)
      throw refusal('That is no name.');
    return {account: hash(letters).slice(0, 32), visible};
  }
  // `face`: if he has chosen one. Gives the browser a cookie instead of its former one.
  enter({name, face}, former) {
    const {account, visible} = this.accountOf(name), people = Object.values(this.people), cookie = randomBytes(16).toString('hex');
    if (people.length >= 500 && !Object.hasOwn(this.people, account)) throw refusal('So many don\'t know each other.');
    const usesOf = one => people.filter(({pic_square}) => pic_square === one).length;
    const [rarest] = [...this.faces].sort((one, other) => usesOf(one) - usesOf(other));
    this.people[account] ??= {first_name: visible, pic_square: rarest};
    if (this.faces.includes(face)) this.people[account].pic_square = face;
    delete this.sessions[former];
    this.sessions[cookie] = account;
    this.keep();
    return cookie;
  }
  friendsOf(account) {
    return Object.fromEntries(Object.entries(this.people).filter(([id]) => id !== account));
  }

  // One that comes again, or says what another one says that still waits, changes nothing. Who has said no is asked again tomorrow. Gives
  // whether it reaches him.
  write(letter) {
    const says = ({from, to, what, item}) => JSON.stringify([from, to, what, item]);
    const stands = ({isRead, refusedAt = -Infinity}) => !isRead || isWithin(1, refusedAt);
    const same = this.letters.find(known => known.id === letter.id || (stands(known) && says(known) === says(letter)));
    if (!same) this.letters.push({...letter, at: Date.now()});
    return !same?.isRead || same.id === letter.id;
  }
  unread(account) {
    return this.letters.filter(letter => letter.to === account && !letter.isRead && isFresh(letter));
  }
}

// What nobody has answered for so long goes.
const isFresh = ({at}) => isWithin(5, at);
const isWithin = (days, at) => Math.abs(Date.now() - at) < days * 24 * 60 * 60 * 1000;
