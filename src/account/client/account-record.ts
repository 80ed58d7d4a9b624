/**
 * The signed-in account as stored on this device. Backups don't contain this record, so restoring a backup never signs
 * anybody in.
 */
import { emit, on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { getServerSettings, hasServerAddress } from './server-addresses';

const RECORD_NAME = 'qz-account';

export interface User {
  id: string;
  /** The server always sends "account". A stored user of any other kind counts as signed out. */
  kind: string;
  mail?: string;
  /** The login name of an account that has no email address. */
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
  /** The key that encrypts the diary's copy in the account, as base64url. */
  key?: string;
  /** The state of the synchronisation with the account (see `SyncState`). */
  sync: Record<string, unknown>;
  /**
   * The last account that was signed in on this device, stored when its session ended. If the same account signs in
   * again, its copy of the diary and this device's diary can be merged.
   */
  former?: SignedOutAccount;
}

interface SignedOutAccount {
  user: string;
  sync: Record<string, unknown>;
  /** Whether the session was ended by the server or from another device, not by a sign-out here. */
  unasked: boolean;
  mail?: string | undefined;
  /**
   * The alerts, favourites and demo account that stayed on this device after the account was signed out. If another
   * user signs in while this device has no diary, they are removed, except what was changed since the sign-out. Missing
   * if the account doesn't have all of them, because this device then has the only copy.
   */
  left?: Record<string, unknown> | undefined;
  /**
   * The ids of the portfolios that were created on this device after the account was signed out. The account has never
   * contained them.
   */
  created?: string[];
}

let cachedRecord: AccountRecord | null = null;
/** The session token that the stored record had when this tab last read or wrote it. */
let storedToken: string | undefined;

function readAccountRecord(): AccountRecord {
  const stored = store.loadAux(RECORD_NAME);
  const found = recordOrEmpty(stored);
  return { ...found, sync: recordOrEmpty(found['sync']) };
}

function reloadAccountRecord(): AccountRecord {
  cachedRecord = readAccountRecord();
  storedToken = cachedRecord.token;
  return cachedRecord;
}

/**
 * The account record in memory. Read it again after every `await`, because a sign-in, a sign-out or another tab can
 * replace it.
 */
export function getAccountRecord(): AccountRecord {
  if (cachedRecord) return cachedRecord;
  // Older versions stored the session in the diary's settings, so it is removed from there.
  const old = getServerSettings() as Record<string, unknown>;
  delete old['token'];
  delete old['user'];
  return reloadAccountRecord();
}

function serializeSession({ token, user: who, key }: AccountRecord): string {
  return JSON.stringify([token, who, key]);
}

function adoptSessionOfOtherTab(): void {
  if (serializeSession(getAccountRecord()) !== serializeSession(reloadAccountRecord())) emit('server:account');
}

function writeAccountRecord(newRecord: AccountRecord): boolean {
  cachedRecord = newRecord;
  const written = store.saveAux(RECORD_NAME, newRecord);
  if (written) storedToken = newRecord.token;
  return written;
}

/**
 * Stores the account record and returns whether that succeeded. If another tab has ended or replaced the session,
 * nothing is stored, and the other tab's record is loaded instead.
 */
export function saveAccountRecord(): boolean {
  const newRecord = getAccountRecord();
  if (readAccountRecord().token === storedToken) return writeAccountRecord(newRecord);
  adoptSessionOfOtherTab();
  return false;
}

/** Whether a user is signed in. This is false without a server address, even if a session is stored. */
export function isUserSignedIn(): boolean {
  const { token, user: who } = getAccountRecord();
  return Boolean(token) && who?.kind === 'account' && hasServerAddress();
}

export function getSignedInUser(): User | null {
  return isUserSignedIn() ? (getAccountRecord().user ?? null) : null;
}

/**
 * Returns the email address of the signed-in account. If the server or another device has ended the session, returns
 * the address of the account that was signed in before. Returns undefined after a sign-out on this device.
 */
export function getAccountEmailUnlessSignedOut(): string | undefined {
  const { former } = getAccountRecord();
  return isUserSignedIn() ? getSignedInUser()?.mail : former?.unasked ? former.mail : undefined;
}

export function isAdmin(): boolean {
  return getSignedInUser()?.role === 'admin';
}

export function replaceStoredAccount(newAccount: AccountRecord): void {
  writeAccountRecord(newAccount);
  emit('server:account');
}

function endLocalSession(isEndedByServer: boolean): void {
  const { user: who, sync, former } = getAccountRecord();
  const leftoverData = QZ.cloud?.leftBehind();
  const lastAccount = who ? { user: who.id, sync, unasked: isEndedByServer, mail: who.mail } : former;
  replaceStoredAccount({ sync: {}, ...(lastAccount && { former: lastAccount }) });
  if (!who || !leftoverData) return;
  // The session is already deleted at this point, so it ends even if the storage has no room for the leftover data.
  Object.assign(getAccountRecord().former ?? {}, { left: leftoverData });
  saveAccountRecord();
}

/** Removes the session and the data key from this device. The diary stays, and the server isn't informed. */
export function signOutOnThisDevice(): void {
  endLocalSession(false);
}

/**
 * Signs out after the account was deleted. The alerts, favourites and demo account stay on this device even if another
 * user signs in, because no other copy of them exists.
 */
export function signOutAfterAccountDeletion(): void {
  signOutOnThisDevice();
  delete getAccountRecord().former?.left;
  saveAccountRecord();
}

/** Signs out because the server has ended the session, and lets the app tell the user. */
export function handleSessionEnded(): void {
  endLocalSession(true);
  emit('server:signed-out');
}

/**
 * Records that a portfolio was created while nobody was signed in. The account has never had this portfolio, so
 * `resetSignedOutAccountSyncState` ignores its deletion.
 */
export function recordPortfolioCreatedWhileSignedOut(portfolioId: string): void {
  const { former } = getAccountRecord();
  if (!former) return;
  former.created = [...(former.created ?? []), portfolioId];
  saveAccountRecord();
}

/**
 * Deletes most of the sync state that is stored for the account that was last signed in. Must be called when the whole
 * diary is replaced or a portfolio is deleted. The next sign-in then doesn't merge the diary with the account's copy:
 * if they differ, the user must choose one. Does nothing while a user is signed in, or if the account has never had the
 * deleted portfolio.
 */
export function resetSignedOutAccountSyncState(deletedPortfolioId?: string): void {
  const { former } = getAccountRecord();
  if (!former || (deletedPortfolioId !== undefined && former.created?.includes(deletedPortfolioId))) return;
  const { hash, hand, marks } = former.sync;
  former.sync = { hash, hand, marks };
  saveAccountRecord();
  // This event updates the overview, which shows what the next sign-in will do.
  emit('notice');
}

export function forgetSignedOutAccount(): void {
  if (!getAccountRecord().former) return;
  delete getAccountRecord().former;
  saveAccountRecord();
}

/**
 * Stores the user contained in a server's response and returns the response. Listeners are informed only if the fields
 * given by `selectDisplayedFields` have changed.
 */
export function updateStoredUser<Answer extends { user?: User | null }>(
  response: Answer,
  selectDisplayedFields: (storedUser: User) => unknown = (storedUser) => storedUser,
): Answer {
  const [before, now] = [getAccountRecord().user, response?.user];
  if (!before || !now || JSON.stringify(before) === JSON.stringify(now)) return response;
  getAccountRecord().user = now;
  saveAccountRecord();
  if (JSON.stringify(selectDisplayedFields(before)) !== JSON.stringify(selectDisplayedFields(now)))
    emit('server:account');
  return response;
}

on('aux:changed', (name) => {
  if (name === RECORD_NAME && cachedRecord) adoptSessionOfOtherTab();
});
