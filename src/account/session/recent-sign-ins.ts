/**
 * Fetches the account's state from the server, and keeps a list of new sign-ins on other devices until the user has
 * confirmed them.
 */
import { emit, on } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';
import type { BackupMeta } from '../client/backup-requests';
import { updateStoredUser, isUserSignedIn, type User, getSignedInUser } from '../client/account-record';
import { requestWithSession } from '../client/requests';
import { getTrustedDeviceKey, saveTrustedDeviceKey } from './store-new-session';

const RECORD_NAME = 'qz-signins';
const MAX_SEEN = 50;
const MAX_NEW = 3;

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
  /** The number of the account's sessions, including the one of this device. */
  sessions?: number;
  recent?: SignIn[];
}

let newSignInList: SignIn[] = [];
let listUserId: string | undefined;
let checkedAt = -Infinity;
let isChecking = false;
/**
 * The ids of sign-ins about which the user needn't be asked again. They are kept here only if the device couldn't store
 * them. Otherwise this is null.
 */
let unsavedSeenIds: unknown[] | null = null;

function readSeenIds(): unknown[] {
  const stored = unsavedSeenIds ?? store.loadAux(RECORD_NAME);
  return Array.isArray(stored) ? stored : [];
}

function updateNewSignIns(signIns: readonly SignIn[]): void {
  const seenIds = readSeenIds();
  const unseen = signIns.filter((one) => isRecord(one) && typeof one.id === 'string' && !seenIds.includes(one.id));
  const before = JSON.stringify(newSignInList);
  newSignInList = unseen.slice(0, MAX_NEW);
  listUserId = getSignedInUser()?.id;
  if (JSON.stringify(newSignInList) !== before) emit('notice');
}

/** Fetches the account's state, and updates the stored user and the list of new sign-ins. */
export async function fetchOwnAccount(): Promise<AccountState> {
  const answer = await requestWithSession<AccountState>('GET', '/me');
  const [oldEmail, email] = [getSignedInUser()?.mail, answer?.user?.mail];
  // If the email address was changed on another device, this device needs its key under the new address, for example to
  // reset a forgotten PIN.
  if (email !== oldEmail) saveTrustedDeviceKey(email, getTrustedDeviceKey(oldEmail));
  updateStoredUser(answer, ({ nick, avatar, role }) => [nick, avatar, role]);
  if (Array.isArray(answer?.recent)) updateNewSignIns(answer.recent);
  return answer;
}

/** Returns up to three new sign-ins on other devices that the user hasn't confirmed yet. */
export function listNewSignIns(): SignIn[] {
  return isUserSignedIn() ? newSignInList : [];
}

/** Returns the new sign-ins. They are fetched again at most every five minutes, unless `force` is set. */
export async function loadNewSignIns(force = false): Promise<SignIn[]> {
  if (isUserSignedIn() && !isChecking && (force || isOlderThan(checkedAt, 5 * MINUTE))) {
    isChecking = true;
    checkedAt = Date.now();
    await fetchOwnAccount().catch(() => null);
    isChecking = false;
  }
  return listNewSignIns();
}

/**
 * Stores that the user needn't be asked about this sign-in again, because the user has confirmed it or its session was
 * ended.
 */
export function markSignInAsSeen(id: string): void {
  const seenIds = readSeenIds();
  if (!seenIds.includes(id)) {
    const ids = [...seenIds, id].slice(-MAX_SEEN);
    unsavedSeenIds = store.saveAux(RECORD_NAME, ids) ? null : ids;
  }
  updateNewSignIns(newSignInList);
}

on('server:account', () => {
  if (getSignedInUser()?.id !== listUserId) updateNewSignIns([]);
});
on('aux:changed', (name) => {
  if (name === RECORD_NAME) updateNewSignIns(newSignInList);
});
