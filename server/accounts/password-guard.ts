/** Checks passwords, and lets nobody try many. */
import { MINUTE } from '../../src/foundation/time/durations';
import { type ClientInfo, clientAddressOf } from '../requests/kit/client-info';
import { HttpError } from '../requests/kit/http-error';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import type { IsSignedInAddress } from '../sessions/session-store';
import type { Account, AccountStore } from './account-store';

const SPAN_MS = 15 * MINUTE;
const LOCKED = { status: 429, code: 'locked' } as const;

/** What a wrong password counts for. */
type Counts = readonly (readonly [RateLimiter, string])[];

export class PasswordGuard {
  private readonly perDoor: RateLimiter;
  /** From everywhere. So many that no single stranger can shut an account's owner out. */
  private readonly perMailbox: RateLimiter;
  private readonly perNetwork: RateLimiter;

  constructor(
    private readonly accounts: AccountStore,
    kept: StoredRateLimiters,
    private readonly isHome: IsSignedInAddress,
    unlimited: boolean,
  ) {
    const tally = (whose: string, most: number) => kept.createLimiter(`passwords ${whose}`, most, SPAN_MS, LOCKED);
    this.perDoor = tally('at a door', 10);
    this.perMailbox = tally('for a mailbox', 100);
    this.perNetwork = tally('of a network', unlimited ? Infinity : 30);
  }

  /**
   * A mailbox without an account is locked like any other. A device that the account knows is counted by itself,
   * so that even many strangers together can't lock its owner out.
   */
  signIn(mail: string, authKey: string, { ip }: ClientInfo, knownDevice: string | null): Account {
    const account = this.accounts.byEmailAddress(mail);
    const network = clientAddressOf(ip);
    const everywhere: Counts = this.isHome(mail, ip) ? [] : [[this.perMailbox, mail]];
    const counts: Counts = knownDevice
      ? [[this.perDoor, `device:${knownDevice}`]]
      : [[this.perNetwork, network], [this.perDoor, `mail:${mail} ${network}`], ...everywhere];
    if (this.isRight(counts, account, authKey) && account) return account;
    throw new HttpError(403, 'bad_login', 'The address or the password is wrong');
  }

  /** Before a signed-in person changes something that matters. A neighbour's guesses are no reason to refuse it. */
  confirm(account: Account, authKey: string, { ip }: ClientInfo): void {
    const counts: Counts = [[this.perDoor, `account:${account.id}`]];
    if (this.isRight(counts, account, authKey)) return;
    this.perNetwork.add(clientAddressOf(ip));
    throw new HttpError(403, 'bad_password', 'The password is wrong');
  }

  /** A new password makes the earlier guesses worthless. */
  clearFailedAttempts({ id, mail }: Account, { ip }: ClientInfo): void {
    this.perMailbox.clearKey(mail);
    this.perDoor.clearKey(`mail:${mail} ${clientAddressOf(ip)}`);
    this.perDoor.clearKey(`account:${id}`);
  }

  private isRight(counts: Counts, account: Account | undefined, authKey: string): boolean {
    for (const [tally, key] of counts) tally.check(key);
    if (account && this.accounts.hasPassword(account.id, authKey)) return true;
    for (const [tally, key] of counts) tally.add(key);
    return false;
  }
}
