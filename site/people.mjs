// Who plays on the site, and what friends ask and tell each other. A real site has all this in its database.
import {createHash} from 'node:crypto';
import {EventEmitter} from 'node:events';
import {existsSync, readdirSync, readFileSync, renameSync, statfsSync, writeFileSync} from 'node:fs';
import {dirname} from 'node:path';
import {setImmediate} from 'node:timers/promises';

export const refusal = (why, status = 422) => Object.assign(new Error(why), {status});  // nobody needs to try again
export const hash = text => createHash('sha256').update(text).digest('hex');

const day = 24 * 60 * 60 * 1000, mostPeople = 500, mostLetters = 20000;
const stayOf = ({since, seen}) => Math.floor((seen - since) / 60000);  // minutes, until his page has asked something last
const least = (items, amountOf) => items.reduce((one, other) => amountOf(other) < amountOf(one) ? other : one);  // the first of these

export class People {
  changes = new EventEmitter().setMaxListeners(0);  // "change"

  constructor(file, pictures) {
    this.file = file;
    this.faces = readdirSync(pictures).filter(name => /^img_friend_\d+\.png$/.test(name)).map(name => `/pictures/${name}`);
    this.recall();
  }

  recall() {
    const text = existsSync(this.file) ? readFileSync(this.file, 'utf8') : '{}';
    try {
      const {people = {}, letters = [], firstPurchases = {}} = JSON.parse(text);
      this.people = people;  // by their accounts: {first_name, pic_square, score, since, seen}
      this.letters = letters;  // {id, from, to, what, item, at, isRead, isGiven, refusedAt}
      this.firstPurchases = firstPurchases;  // of each account that has bought something
    } catch ({message}) {  // somebody may have forgotten a comma there
      throw refusal(`${this.file} can't be read: ${message}`);
    }
  }

  // A server that is killed loses nothing: the file is there as it was, or as it is now. Somebody may have to take a person out by hand.
  // What comes at once is written at once: however many ask, nobody waits for more than that.
  keep() {
    return this.keeping ??= setImmediate().then(() => {
      delete this.keeping;
      for (const [id, one] of Object.entries(this.people)) if (stayOf(one) === 0 && Date.now() - one.since > day) delete this.people[id];
      this.letters = this.letters.filter(letter => this.isAlive(letter));
      for (let most = mostLetters; this.letters.length > mostLetters; most /= 2) {  // whoever has said most loses his first ones
        const said = {};
        this.letters = this.letters.reverse().filter(({from}) => (said[from] = (said[from] ?? 0) + 1) <= most).reverse();
      }
      const {people, letters, firstPurchases} = this;
      try {
        writeFileSync(`${this.file}.new`, JSON.stringify({people, letters, firstPurchases}, null, 1), {mode: 0o600});
        renameSync(`${this.file}.new`, this.file);
      } catch (error) {  // what isn't on the disk hasn't happened
        this.recall();
        throw error.code === 'ENOSPC' ? refusal(`The disk is full, and nothing new is kept. Make room for ${this.file}`, 507) : error;
      }
      this.version = hash(JSON.stringify(this.friendsOf()));
      this.changes.emit('change');
    });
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
  // `face`: if he has chosen one. Anybody can invent names, and must keep nobody out by that. So who never stayed for a minute is forgotten
  // after a day, and when there are too many, whoever has been here for the shortest time makes room: if he is real, he only has to say his
  // name again. What is left of the disk is for those who are here already.
  async enter({name, face}) {
    const {account, visible} = this.accountOf(name), accounts = Object.keys(this.people), isKnown = accounts.includes(account);
    const hasChosen = this.faces.includes(face), now = Date.now();
    if (isKnown && !hasChosen) return account;  // that needs no disk
    if (!isKnown) {
      const {bavail, blocks, bsize} = statfsSync(dirname(this.file));
      if (bavail * bsize < Math.min(2 ** 30, blocks * bsize / 10))
        throw refusal('The disk is nearly full: make room, and newcomers come in again.', 507);
      const faces = Object.values(this.people).map(({pic_square}) => pic_square);
      const rarest = least(this.faces, one => faces.filter(face => face === one).length);
      if (accounts.length >= mostPeople) delete this.people[least(accounts, id => stayOf(this.people[id]))];
      this.people[account] = {first_name: visible, pic_square: rarest, since: now, seen: now};
    }
    if (hasChosen) this.people[account].pic_square = face;
    await this.keep();
    return account;
  }
  friendsOf(account) {
    const friends = Object.entries(this.people).filter(([id]) => id !== account);
    return Object.fromEntries(friends.map(([id, {first_name, pic_square, score}]) => [id, {first_name, pic_square, score}]));
  }

  // One that comes again, or says what another one says that still waits, changes nothing. Who has said no is asked again a day later.
  write({id: name, ...letter}) {
    const {from, to, what, item} = letter, id = hash(name);  // short, whatever a browser calls it
    const same = this.letters.filter(one => one.id === id || one.to === to && one.from === from && one.what === what && one.item === item);
    if (same.some(one => !one.isRead || one.id === id)) return;
    const refusedAt = Math.max(0, ...same.map(one => one.refusedAt));
    this.letters.push({...letter, id, refusedAt, at: Date.now()});
  }
  unread(account) {
    const waits = ({to, isRead, refusedAt}) => to === account && !isRead && refusedAt + day <= Date.now();
    return this.letters.filter(letter => waits(letter) && this.isAlive(letter));
  }
  // What nobody has answered for days goes, and so does all that somebody has said who is gone.
  isAlive({at, from, to}) {
    return Math.abs(Date.now() - at) < 5 * day && Object.hasOwn(this.people, from) && Object.hasOwn(this.people, to);
  }
}
