/** Checks passwords and limits the number of attempts. */
import { MINUTE } from '../../src/foundation/time/durations';
import { type ClientInfo, getClientNetwork } from '../requests/kit/client-info';
import { HttpError } from '../requests/kit/http-error';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import type { IsSignedInAddress } from '../sessions/session-store';
import type { Account, AccountStore } from './account-store';

const WINDOW_MS = 15 * MINUTE;
const LOCKED_ERROR = { status: 429, code: 'locked' } as const;

/** The rate limiters that count a wrong password, each with the key under which it is counted. */
type LimiterKeys = readonly (readonly [RateLimiter, string])[];

export class PasswordChecker {
  private readonly perOrigin: RateLimiter;
  /**
   * Counts the wrong passwords for an e-mail address from all networks together. Trusted devices, and networks in which
   * the account has a session, are left out. The limit is so high that a single attacker can't lock out the account's
   * owner.
   */
  private readonly perMailbox: RateLimiter;
  private readonly perNetwork: RateLimiter;

  constructor(
    private readonly accounts: AccountStore,
    storedLimiters: StoredRateLimiters,
    private readonly isSignedInAddress: IsSignedInAddress,
    unlimited: boolean,
  ) {
    const limiter = (whose: string, most: number) =>
      storedLimiters.createLimiter(`passwords ${whose}`, most, WINDOW_MS, LOCKED_ERROR);
    this.perOrigin = limiter('at a door', 10);
    this.perMailbox = limiter('for a mailbox', 100);
    this.perNetwork = limiter('of a network', unlimited ? Infinity : 30);
  }

  /**
   * Returns the account if the password is right, and throws otherwise. After too many wrong passwords, further
   * attempts are refused for a while, even for an address without an account, so nobody learns whether an account
   * exists.
   * A trusted device is counted separately, so that attackers can't lock out its owner.
   */
  checkSignIn(mail: string, authKey: string, { ip }: ClientInfo, knownDevice: string | null): Account {
    const account = this.accounts.findByEmailAddress(mail);
    const network = getClientNetwork(ip);
    const mailboxLimit: LimiterKeys = this.isSignedInAddress(mail, ip) ? [] : [[this.perMailbox, mail]];
    const limiterKeys: LimiterKeys = knownDevice
      ? [[this.perOrigin, `device:${knownDevice}`]]
      : [[this.perNetwork, network], [this.perOrigin, `mail:${mail} ${network}`], ...mailboxLimit];
    if (this.isPasswordRight(limiterKeys, account, authKey) && account) return account;
    throw new HttpError(403, 'bad_login', 'The address or the password is wrong');
  }

  /**
   * Checks the password of a signed-in user before an important change, and throws if it is wrong. Wrong passwords of
   * other users behind the same network address don't count here, so they can't lock out this user.
   */
  checkPassword(account: Account, authKey: string, { ip }: ClientInfo): void {
    const limiterKeys: LimiterKeys = [[this.perOrigin, `account:${account.id}`]];
    if (this.isPasswordRight(limiterKeys, account, authKey)) return;
    this.perNetwork.add(getClientNetwork(ip));
    throw new HttpError(403, 'bad_password', 'The password is wrong');
  }

  /**
   * Forgets wrong passwords that were entered for the account, so that they don't lock out its user. Call this after
   * the password was changed.
   */
  clearFailedAttempts({ id, mail }: Account, { ip }: ClientInfo): void {
    this.perMailbox.clearKey(mail);
    this.perOrigin.clearKey(`mail:${mail} ${getClientNetwork(ip)}`);
    this.perOrigin.clearKey(`account:${id}`);
  }

  private isPasswordRight(limiterKeys: LimiterKeys, account: Account | undefined, authKey: string): boolean {
    for (const [limiter, key] of limiterKeys) limiter.check(key);
    if (account && this.accounts.hasPassword(account.id, authKey)) return true;
    for (const [limiter, key] of limiterKeys) limiter.add(key);
    return false;
  }
}
