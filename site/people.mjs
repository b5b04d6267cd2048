// Who plays on the site, and what friends ask and tell each other. A real site has all this in its database.
import {createHash} from 'node:crypto';
import {EventEmitter} from 'node:events';
import {existsSync, readdirSync, readFileSync, renameSync, writeFileSync} from 'node:fs';

export const refusal = (why, status = 422) => Object.assign(new Error(why), {status});  // the page needn't ask again
export const hash = text => createHash('sha256').update(text).digest('hex');

export class People {
  changes = new EventEmitter().setMaxListeners(0);  // "change"
  people = {};          // by their accounts
  sessions = {};        // from the browser's cookie to the account
  letters = [];         // {id, from, to, what, item, at, isRead, isGiven}
  firstPurchases = {};  // of each account that has bought something

  constructor(file, pictures) {
    this.file = file;
    this.faces = readdirSync(pictures).filter(name => /^img_friend_\d+\.png$/.test(name)).map(name => `/pictures/${name}`);
    if (existsSync(file)) Object.assign(this, JSON.parse(readFileSync(file)));
  }

  // A server that is killed loses nothing: the file is there as it was, or as it is now.
  keep() {
    this.letters = this.letters.filter(isFresh);
    const {people, sessions, letters, firstPurchases} = this;
    writeFileSync(`${this.file}.new`, JSON.stringify({people, sessions, letters, firstPurchases}), {mode: 0o600});
    renameSync(`${this.file}.new`, this.file);
    this.changes.emit('change');
  }

  // The account of whoever says this name. There are no passwords, since this is for people who know each other: the same name is the same
  // player, whatever device writes it.
  accountOf(name = '') {
    const longest = 24, visible = String(name).replace(/\p{Bidi_Control}/gu, '').replace(/[\s\p{Cc}]+/gu, ' ').trim();
    const letters = visible.normalize('NFKC').toLowerCase().replace(/\p{Default_Ignorable_Code_Point}/gu, '');
    if (!letters || visible.length > 10 * longest || [...new Intl.Segmenter().segment(visible)].length > longest)
      throw refusal('That is no name.');
    return {account: hash(letters).slice(0, 32), visible};
  }
  // `face`: if he has chosen one.
  enter({name, face}) {
    const {account, visible} = this.accountOf(name), taken = Object.values(this.people).map(({pic_square}) => pic_square);
    this.people[account] ??= {first_name: visible, pic_square: this.faces.find(one => !taken.includes(one)) ?? this.faces[0]};
    if (this.faces.includes(face)) this.people[account].pic_square = face;
    return account;
  }
  friendsOf(account) {
    return Object.fromEntries(Object.entries(this.people).filter(([id]) => id !== account));
  }

  // One that comes again, or says what another one says that still waits, changes nothing.
  write(letter) {
    const says = ({from, to, what, item}) => JSON.stringify([from, to, what, item]);
    if (!this.letters.some(known => known.id === letter.id || (!known.isRead && says(known) === says(letter))))
      this.letters.push({...letter, at: Date.now()});
  }
  // Who has helped this account, and at which gates.
  helpersOf(account) {
    return this.letters.filter(({to, what}) => to === account && what === 'helped').map(({from, item}) => ({friend: from, gate: item}));
  }
  unread(account) {
    return this.letters.filter(letter => letter.to === account && !letter.isRead && isFresh(letter));
  }
}

// What nobody has answered for so long goes.
const isFresh = ({at}) => Math.abs(Date.now() - at) < 5 * 24 * 60 * 60 * 1000;
