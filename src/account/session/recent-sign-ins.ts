/** The account's state on the server, and new sign-ins on other devices that the user hasn't confirmed yet. */
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';
import type { BackupMeta } from '../client/backup-requests';
import { setUser, signedIn, type User, user } from '../client/account-record';
import { authed } from '../client/requests';

const ANSWERED = 'qz-signins';
const MOST_ANSWERED = 50;
const MOST_SHOWN = 3;

export interface SignIn {
  /** The id of the session that the sign-in started. */
  id: string;
  platform?: string;
  version?: string;
  via?: string;
  created?: string;
  ip?: string;
}

export interface AccountState {
  user?: User;
  backup?: BackupMeta | null;
  /** The number of signed-in devices. */
  sessions?: number;
  recent?: SignIn[];
}

let shown: SignIn[] = [];
let shownFor: string | undefined;
let checkedAt = -Infinity;
let checking = false;
/** Ids that couldn't be stored. They count until the app is closed. */
let unwritten: unknown[] | null = null;

function answered(): unknown[] {
  const stored = unwritten ?? store.loadAux(ANSWERED);
  return Array.isArray(stored) ? stored : [];
}

function show(signIns: readonly SignIn[]): void {
  const seenIds = answered();
  const unseen = signIns.filter((one) => isRecord(one) && typeof one.id === 'string' && !seenIds.includes(one.id));
  const before = JSON.stringify(shown);
  shown = unseen.slice(0, MOST_SHOWN);
  shownFor = user()?.id;
  if (JSON.stringify(shown) !== before) QZ.emit('notice');
}

/** Fetches the account's state and stores the changed user. */
export async function me(): Promise<AccountState> {
  const answer = await authed<AccountState>('GET', '/me');
  setUser(answer, ({ nick, avatar, role }) => [nick, avatar, role]);
  if (Array.isArray(answer?.recent)) show(answer.recent);
  return answer;
}

/** Returns sign-ins on other devices about which the user must still be asked. */
export function newSignIns(): SignIn[] {
  return signedIn() ? shown : [];
}

/** Fetches new sign-ins, at most every five minutes unless `force` is set. */
export async function checkSignIns(force = false): Promise<SignIn[]> {
  if (signedIn() && !checking && (force || isOlderThan(checkedAt, 5 * MINUTE))) {
    checking = true;
    checkedAt = Date.now();
    await me().catch(() => null);
    checking = false;
  }
  return newSignIns();
}

/** Stores that the user has answered the question about a sign-in. */
export function signInSeen(id: string): void {
  const seenIds = answered();
  if (!seenIds.includes(id)) {
    const ids = [...seenIds, id].slice(-MOST_ANSWERED);
    unwritten = store.saveAux(ANSWERED, ids) ? null : ids;
  }
  show(shown);
}

QZ.on('server:account', () => {
  if (user()?.id !== shownFor) show([]);
});
QZ.on('aux:changed', (name) => {
  if (name === ANSWERED) show(shown);
});
