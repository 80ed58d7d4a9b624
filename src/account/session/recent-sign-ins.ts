/** The account's state at the server, and its sign-ins elsewhere that the person hasn't answered for yet. */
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
  /** Of the session that it began. */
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
  /** How many devices are signed in. */
  sessions?: number;
  recent?: SignIn[];
}

let shown: SignIn[] = [];
let shownFor: string | undefined;
let checkedAt = -Infinity;
let checking = false;
/** What the storage refused still counts for this run. */
let unwritten: unknown[] | null = null;

function answered(): unknown[] {
  const stored = unwritten ?? store.loadAux(ANSWERED);
  return Array.isArray(stored) ? stored : [];
}

function show(signIns: readonly SignIn[]): void {
  const done = answered();
  const open = signIns.filter((one) => isRecord(one) && typeof one.id === 'string' && !done.includes(one.id));
  const before = JSON.stringify(shown);
  shown = open.slice(0, MOST_SHOWN);
  shownFor = user()?.id;
  if (JSON.stringify(shown) !== before) QZ.emit('notice');
}

export async function me(): Promise<AccountState> {
  const answer = await authed<AccountState>('GET', '/me');
  setUser(answer, ({ nick, avatar, role }) => [nick, avatar, role]);
  if (Array.isArray(answer?.recent)) show(answer.recent);
  return answer;
}

export function newSignIns(): SignIn[] {
  return signedIn() ? shown : [];
}

export async function checkSignIns(force = false): Promise<SignIn[]> {
  if (signedIn() && !checking && (force || isOlderThan(checkedAt, 5 * MINUTE))) {
    checking = true;
    checkedAt = Date.now();
    await me().catch(() => null);
    checking = false;
  }
  return newSignIns();
}

export function signInSeen(id: string): void {
  const done = answered();
  if (!done.includes(id)) {
    const ids = [...done, id].slice(-MOST_ANSWERED);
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
