/** Checks passwords, and lets nobody try many. */
import { MINUTE } from '../../src/foundation/time/durations';
import { type Caller, networkOf } from '../requests/caller';
import { Refusal } from '../requests/refusal';
import { Tally } from '../requests/tally';
import type { Account, Accounts } from './records';

const SPAN_MS = 15 * MINUTE;
const LOCKED = { status: 429, code: 'locked' };

export class Guesses {
  private readonly perDoor = new Tally(10, SPAN_MS, LOCKED);
  private readonly perAddress: Tally;

  constructor(
    private readonly accounts: Accounts,
    unlimited: boolean,
  ) {
    this.perAddress = new Tally(unlimited ? Infinity : 30, SPAN_MS, LOCKED);
  }

  /**
   * A mailbox without an account is locked like any other. A device that the account knows is counted by itself,
   * so strangers can't lock its owner out.
   */
  signIn(mail: string, authKey: string, caller: Caller, knownDevice: string | null): Account {
    const account = this.accounts.byMail(mail);
    const door = knownDevice ? `device:${knownDevice}` : `mail:${mail}`;
    if (!knownDevice) this.perAddress.check(networkOf(caller.ip));
    if (this.tryAt(door, caller, account, authKey) && account) return account;
    throw new Refusal(403, 'bad_login', 'The address or the password is wrong');
  }

  /** Before a signed-in person changes something that matters. */
  confirm(account: Account, authKey: string, caller: Caller): void {
    this.perAddress.check(networkOf(caller.ip));
    if (this.tryAt(`account:${account.id}`, caller, account, authKey)) return;
    throw new Refusal(403, 'bad_password', 'The password is wrong');
  }

  /** A new password makes the earlier guesses worthless. */
  forget(account: Account): void {
    this.perDoor.forget(`mail:${account.mail}`);
    this.perDoor.forget(`account:${account.id}`);
  }

  private tryAt(door: string, { ip }: Caller, account: Account | undefined, authKey: string): boolean {
    this.perDoor.check(door);
    if (account && this.accounts.hasPassword(account.id, authKey)) return true;
    this.perDoor.add(door);
    this.perAddress.add(networkOf(ip));
    return false;
  }
}
