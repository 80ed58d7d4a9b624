/** What protects the account: its sessions, the authenticator, and who holds the key to its copy. */
import { account, user } from '../client/account-record';
import { authed } from '../client/requests';
import { confirmed, type AccountSecurity } from './account-changes';
import { deviceKey, SLOW_REQUEST } from './install';
import { newSignIns, type SignIn, signInSeen } from './recent-sign-ins';

export interface SessionEntry extends SignIn {
  /** This device's. */
  current?: boolean;
  lastUsed?: string;
}

export interface SessionList {
  /** Days after which an unused session ends, and those that may be chosen. */
  ttl?: number;
  ttls?: number[];
  sessions?: SessionEntry[];
}

type Ended = { ended?: number };

export function sessions(): Promise<SessionList> {
  return authed('GET', '/account/sessions');
}

export async function endSession(id: string): Promise<unknown> {
  const answer = await authed('POST', '/account/sessions/end', { id });
  signInSeen(id);
  return answer;
}

/** Only this device stays trusted. */
export async function endOtherSessions(): Promise<Ended> {
  const answer = await authed<Ended>('POST', '/account/sessions/end', {
    others: true,
    deviceKey: deviceKey(user()?.mail),
  });
  for (const { id } of newSignIns()) signInSeen(id);
  return answer;
}

export function setSessionTtl(days: number): Promise<Ended> {
  return authed('PUT', '/account/sessions/ttl', { days });
}

/** On, the server forgets the data key; off, it is given it again. */
export function setE2E(on: boolean, password: string): Promise<AccountSecurity> {
  return confirmed('/account/e2e', password, { on, dataKey: on ? undefined : account().key }, SLOW_REQUEST);
}

export function totpSetup(password: string): Promise<{ secret: string; uri: string }> {
  return confirmed('/account/2fa/setup', password);
}

/** The recovery codes are told this once. */
export function totpEnable(code: string): Promise<Pick<AccountSecurity, 'totp'> & { recovery?: string[] }> {
  return authed('POST', '/account/2fa/enable', { code });
}

export function totpDisable(code: string): Promise<Pick<AccountSecurity, 'totp'>> {
  return authed('POST', '/account/2fa/disable', { code });
}
