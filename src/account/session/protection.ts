/** Requests for the account's sessions, authenticator and end-to-end encryption. */
import { getAccountRecord, getSignedInUser } from '../client/account-record';
import { requestWithSession } from '../client/requests';
import { requestWithPassword, type AccountSecurity } from './account-changes';
import { getTrustedDeviceKey, SLOW_REQUEST } from './store-new-session';
import { listNewSignIns, type SignIn, markSignInAsSeen } from './recent-sign-ins';

export interface SessionEntry extends SignIn {
  /** Whether this is the session of this device. */
  current?: boolean;
  lastUsed?: string;
}

export interface SessionList {
  /** The number of days after which an unused session ends. */
  ttl?: number;
  /** The numbers of days from which the user can choose `ttl`, the time after which an unused session ends. */
  ttls?: number[];
  sessions?: SessionEntry[];
}

type EndedSessions = { ended?: number };

export function fetchSessions(): Promise<SessionList> {
  return requestWithSession('GET', '/account/sessions');
}

export async function endSession(id: string): Promise<unknown> {
  const answer = await requestWithSession('POST', '/account/sessions/end', { id });
  markSignInAsSeen(id);
  return answer;
}

/** Ends all sessions but this one. The other devices must confirm their next sign-in by an email code. */
export async function endOtherSessions(): Promise<EndedSessions> {
  const answer = await requestWithSession<EndedSessions>('POST', '/account/sessions/end', {
    others: true,
    deviceKey: getTrustedDeviceKey(getSignedInUser()?.mail),
  });
  for (const { id } of listNewSignIns()) markSignInAsSeen(id);
  return answer;
}

export function setSessionLifetime(days: number): Promise<EndedSessions> {
  return requestWithSession('PUT', '/account/sessions/ttl', { days });
}

/**
 * Turns end-to-end encryption on or off. When it is turned on, the server deletes its copy of the data key. When it is
 * turned off, the server gets the key again.
 */
export function setEndToEndEncryption(on: boolean, password: string): Promise<AccountSecurity> {
  return requestWithPassword(
    '/account/e2e',
    password,
    { on, dataKey: on ? undefined : getAccountRecord().key },
    SLOW_REQUEST,
  );
}

export function startAuthenticatorSetup(password: string): Promise<{ secret: string; uri: string }> {
  return requestWithPassword('/account/2fa/setup', password);
}

/** Turns the authenticator on. The recovery codes are returned only this once. */
export function enableAuthenticator(code: string): Promise<Pick<AccountSecurity, 'totp'> & { recovery?: string[] }> {
  return requestWithSession('POST', '/account/2fa/enable', { code });
}

export function disableAuthenticator(code: string): Promise<Pick<AccountSecurity, 'totp'>> {
  return requestWithSession('POST', '/account/2fa/disable', { code });
}
