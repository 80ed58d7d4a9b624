/** Completes a sign-in of any kind by storing its session and data key on this device. */
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import type { BackupMeta } from '../client/backup-requests';
import { getAccountRecord, type AccountRecord, replaceStoredAccount, type User } from '../client/account-record';
import { requestAppServer } from '../client/requests';
import { createInvalidResponseError } from '../server-error';

const RECORD_NAME = 'qz-device';

/** Options of requests to which the server may respond slowly, for example because it sends an email first. */
export const SLOW_REQUEST = { timeout: 30_000 };

export interface AccountSession {
  token: string;
  user: User;
  deviceKey?: string;
  /** The data key, encrypted with a key derived from the password. */
  keyPw?: string;
  dataKey?: string;
  e2e?: boolean;
  backup?: BackupMeta | null;
  /** Whether this sign-in has cancelled the account's deletion. */
  restored?: boolean;
}

/**
 * Keys that prove to the server that an account trusts this device, each stored under the account's email address. The
 * map contains only keys that couldn't be saved on the device yet.
 */
const unsavedDeviceKeys = new Map<string, string>();

function readDeviceKeys(): Map<string, unknown> {
  const stored = store.loadAux(RECORD_NAME);
  return new Map([...Object.entries(recordOrEmpty(stored)), ...unsavedDeviceKeys]);
}

/**
 * Returns the key that proves to the server that the account trusts this device, so that a sign-in needs no email code.
 * The key stays after a sign-out. Undefined if there is none.
 */
export function getTrustedDeviceKey(email = ''): string | undefined {
  const key = readDeviceKeys().get(email.trim().toLowerCase());
  return typeof key === 'string' ? key : undefined;
}

export function saveTrustedDeviceKey(accountEmail = '', key?: string): void {
  const email = accountEmail.trim().toLowerCase();
  if (!email || !key) return;
  unsavedDeviceKeys.set(email, key);
  if (store.saveAux(RECORD_NAME, Object.fromEntries(readDeviceKeys()))) unsavedDeviceKeys.clear();
}

/** Ends a session that this device doesn't store. If the server can't be reached, the session expires later. */
export async function revokeSession(token: string): Promise<void> {
  await requestAppServer('POST', '/auth/signout', {}, { token }).catch(() => null);
}

export function parseSession(response: unknown): AccountSession {
  if (isRecord(response) && response['token'] && typeof response['token'] === 'string' && isRecord(response['user']))
    return response as unknown as AccountSession;
  throw createInvalidResponseError();
}

/**
 * Returns the sync state that this device has stored for the account. It is empty if another account was signed in
 * before, or if the data key has changed. After a sign-out the old data key is no longer known, so a changed key isn't
 * noticed here.
 */
function getFormerSyncState(id: string, dataKey: string): AccountRecord['sync'] {
  const { user, key, sync, former } = getAccountRecord();
  if (user) return user.id === id && key === dataKey ? sync : {};
  return former?.user === id ? former.sync : {};
}

/** Stores a new session on this device and ends the previous one. */
export function replaceAccountSession(response: unknown, dataKey: string, typedEmail?: string): AccountSession {
  const session = parseSession(response);
  const { token, user } = session;
  const before = getAccountRecord();
  saveTrustedDeviceKey(user.mail || typedEmail, session.deviceKey);
  if (before.former?.left && before.former.user !== user.id) QZ.cloud?.dropLeftBehind(before.former.left);
  replaceStoredAccount({ token, user, key: dataKey, sync: getFormerSyncState(user.id, dataKey) });
  if (before.token && before.token !== token) void revokeSession(before.token);
  return session;
}
