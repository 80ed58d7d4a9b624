/** What this device keeps of the signed-in account. It is no part of the diary: no restored copy brings a session back. */
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { config, enabled } from './server-addresses';

const FILE = 'qz-account';

export interface User {
  id: string;
  /** Only "account" is signed in. */
  kind: string;
  mail?: string;
  /** The name of an account of the oldest kind, which has no address. */
  login?: string;
  nick?: string;
  avatar?: string | null;
  badge?: string | null;
  glow?: string | null;
  role?: string;
  created?: string;
}

export interface AccountRecord {
  token?: string;
  user?: User | null;
  /** The data key, as base64url. */
  key?: string;
  /** The cloud copy's own state. */
  sync: Record<string, unknown>;
  /** The account that was signed in here last: signed in again, its copy and this diary are merged. */
  former?: Former;
}

interface Former {
  user: string;
  sync: Record<string, unknown>;
  /** The session was ended from elsewhere, or by the server: nobody here has asked for it. */
  unasked: boolean;
  mail?: string | undefined;
  /** What this person has left here beside a diary. */
  left?: Record<string, unknown> | undefined;
  /** The ids of the portfolios that were created here since: the account has never had them. */
  created?: string[];
}

let record: AccountRecord | null = null;
/** The session that the file held when this tab last read or wrote it. */
let filedToken: string | undefined;

function read(): AccountRecord {
  const stored = store.loadAux(FILE);
  const found = recordOrEmpty(stored);
  return { ...found, sync: recordOrEmpty(found['sync']) };
}

function take(): AccountRecord {
  record = read();
  filedToken = record.token;
  return record;
}

/** The live record. A sign-in, a sign-out and another tab's write replace it: ask anew after every wait. */
export function account(): AccountRecord {
  if (record) return record;
  // Older builds kept a session in the diary's settings.
  const old = config() as Record<string, unknown>;
  delete old['token'];
  delete old['user'];
  return take();
}

function session({ token, user: who, key }: AccountRecord): string {
  return JSON.stringify([token, who, key]);
}

function followOtherTab(): void {
  if (session(account()) !== session(take())) QZ.emit('server:account');
}

function write(whole: AccountRecord): boolean {
  record = whole;
  const written = store.saveAux(FILE, whole);
  if (written) filedToken = whole.token;
  return written;
}

/** Answers whether it was written. A session that another tab has just ended or replaced is never written back. */
export function saveAccount(): boolean {
  const whole = account();
  if (read().token === filedToken) return write(whole);
  followOtherTab();
  return false;
}

export function signedIn(): boolean {
  const { token, user: who } = account();
  return Boolean(token) && who?.kind === 'account' && enabled();
}

export function user(): User | null {
  return signedIn() ? (account().user ?? null) : null;
}

/** The address of the account whose person this device belongs to, also after its session was ended from elsewhere. */
export function getOwnerEmail(): string | undefined {
  const { former } = account();
  return signedIn() ? user()?.mail : former?.unasked ? former.mail : undefined;
}

export function isAdmin(): boolean {
  return user()?.role === 'admin';
}

export function setSession(whole: AccountRecord): void {
  write(whole);
  QZ.emit('server:account');
}

function endSession(unasked: boolean): void {
  const { user: who, sync, former } = account();
  const left = QZ.cloud?.leftBehind();
  const last = who ? { user: who.id, sync, unasked, mail: who.mail } : former;
  setSession({ sync: {}, ...(last && { former: last }) });
  if (!who || !left) return;
  // The session is over by now, also where there is no room for this.
  Object.assign(account().former ?? {}, { left });
  saveAccount();
}

/** Forgets the session and the data key on this device. The diary stays, and the server isn't told. */
export function signOut(): void {
  endSession(false);
}

/** Nothing of it is anywhere else now, so all that lies here goes along into whichever account comes next. */
export function signOutDeletedAccount(): void {
  signOut();
  delete account().former?.left;
  saveAccount();
}

/** The server has ended the session: the person hears that from now on nothing reaches the account. */
export function handleSessionEnded(): void {
  endSession(true);
  QZ.emit('server:signed-out');
}

/** Notes a portfolio that was created while nobody is signed in. */
export function portfolioCreated(id: string): void {
  const { former } = account();
  if (!former) return;
  former.created = [...(former.created ?? []), id];
  saveAccount();
}

/**
 * What is done to a whole diary while nobody is signed in is done here alone: the person is told so, and it may be somebody
 * else who uses the device. The next sign-in knows by what stays only whether the diary is as it was. `deleted` is the
 * portfolio that has gone: the account loses nothing by one that it has never had.
 */
export function resetFormerSyncState(deleted?: string): void {
  const { former } = account();
  if (!former || (deleted !== undefined && former.created?.includes(deleted))) return;
  const { hash, hand, marks } = former.sync;
  former.sync = { hash, hand, marks };
  saveAccount();
  // The overview says what the next sign-in will do.
  QZ.emit('notice');
}

export function forgetFormerAccount(): void {
  if (!account().former) return;
  delete account().former;
  saveAccount();
}

/** Takes over the user of an answer. `shown` is that part of a user whose change the listeners hear of. */
export function setUser<Answer extends { user?: User | null }>(
  answer: Answer,
  shown: (who: User) => unknown = (who) => who,
): Answer {
  const [before, now] = [account().user, answer?.user];
  if (!before || !now || JSON.stringify(before) === JSON.stringify(now)) return answer;
  account().user = now;
  saveAccount();
  if (JSON.stringify(shown(before)) !== JSON.stringify(shown(now))) QZ.emit('server:account');
  return answer;
}

QZ.on('aux:changed', (name) => {
  if (name === FILE && record) followOtherTab();
});
