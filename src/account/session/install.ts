/** How a sign-in of any kind ends: its session and the data key become this device's. */
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import type { BackupMeta } from '../client/backup-requests';
import { account, type AccountRecord, setSession, type User } from '../client/account-record';
import { request } from '../client/requests';
import { createInvalidResponseError } from '../server-error';

const DEVICES = 'qz-device';

/** Deriving keys and sending letters take the server its time. */
export const SLOW_REQUEST = { timeout: 30_000 };

export interface AccountSession {
  token: string;
  user: User;
  deviceKey?: string;
  /** The data key, wrapped by the password. */
  keyPw?: string;
  dataKey?: string;
  e2e?: boolean;
  backup?: BackupMeta | null;
  /** This sign-in called off the account's deletion. */
  restored?: boolean;
}

/** What the storage refused still serves this run. */
const unwritten = new Map<string, string>();

function deviceKeys(): Map<string, unknown> {
  const stored = store.loadAux(DEVICES);
  return new Map([...Object.entries(recordOrEmpty(stored)), ...unwritten]);
}

/** What tells the server that this device was confirmed by a letter before. It outlives a sign-out. */
export function deviceKey(mail = ''): string | undefined {
  const key = deviceKeys().get(mail.trim().toLowerCase());
  return typeof key === 'string' ? key : undefined;
}

export function keepDevice(mail = '', key?: string): void {
  const name = mail.trim().toLowerCase();
  if (!name || !key) return;
  unwritten.set(name, key);
  if (store.saveAux(DEVICES, Object.fromEntries(deviceKeys()))) unwritten.clear();
}

/** Ends a session that this device doesn't hold. One that the server doesn't hear of ends by its age. */
export async function revokeSession(token: string): Promise<void> {
  await request('POST', '/auth/signout', {}, { token }).catch(() => null);
}

export function parseSession(answer: unknown): AccountSession {
  if (isRecord(answer) && answer['token'] && typeof answer['token'] === 'string' && isRecord(answer['user']))
    return answer as unknown as AccountSession;
  throw createInvalidResponseError();
}

/**
 * What this diary had agreed on with the same account. After a sign-out the key is gone, and the copy that was agreed on
 * shows whether it is still the same: it opens, or it doesn't.
 */
function agreedWith(id: string, dataKey: string): AccountRecord['sync'] {
  const { user, key, sync, former } = account();
  if (user) return user.id === id && key === dataKey ? sync : {};
  return former?.user === id ? former.sync : {};
}

export function install(answer: unknown, key: string, typed?: string): AccountSession {
  const session = parseSession(answer);
  const { token, user } = session;
  const before = account();
  keepDevice(user.mail || typed, session.deviceKey);
  if (before.former?.left && before.former.user !== user.id) QZ.cloud?.dropLeftBehind(before.former.left);
  setSession({ token, user, key, sync: agreedWith(user.id, key) });
  if (before.token && before.token !== token) void revokeSession(before.token);
  return session;
}
