/** Rules for posting: who may write, how often, and with how many links. Admins may write any number. */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import type { Account } from '../accounts/account-store';
import { HttpError } from '../requests/kit/http-error';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { CommunityData } from './data';

const MOST_LINKS = 3;
const LINK = /https?:\/\/(?:www\.)?|\bwww\./gi;

/** The limits per minute and per day. */
const MOST = { post: [3, 30], reply: [10, 300], reaction: [60, 2000], report: [10, 50], photo: [5, 30] } as const;

type Deed = keyof typeof MOST;

export class PostingRules {
  private readonly tallies = new Map<string, RateLimiter[]>();

  constructor(
    private readonly office: AccountServices,
    private readonly square: CommunityData,
  ) {
    for (const [action, [minute, day]] of Object.entries(MOST)) {
      this.tallies.set(action, [
        new RateLimiter(day, DAY, { status: 429, code: 'too_many' }),
        new RateLimiter(minute, MINUTE),
      ]);
    }
  }

  refuseBanned({ id }: Account): void {
    const ban = this.square.bans.current(id);
    if (ban) throw new HttpError(403, 'banned', 'This account may not write', { reason: ban.reason });
  }

  refuseNameless({ id }: Account): void {
    if (!this.square.profiles.of(id).nick) throw new HttpError(403, 'profile_required', 'Choose a name first');
  }

  refuseLinks(account: Account, text: string): void {
    const links = text.match(LINK)?.length ?? 0;
    if (links === 0 || this.office.people.isAdmin(account)) return;
    if (links > MOST_LINKS) throw new HttpError(400, 'too_many_links', 'At most three links');
    if (!isOlderThan(account.created, HOUR) && !this.office.settings.unlimited) {
      throw new HttpError(403, 'links_new_account', 'No links in the first hour of an account');
    }
  }

  /**
   * Counts an action and throws if there were too many. Call it after all other checks, so that refused actions don't
   * count.
   */
  count(account: Account, action: Deed): void {
    if (this.office.settings.unlimited || this.office.people.isAdmin(account)) return;
    const limiters = this.tallies.get(action) ?? [];
    for (const limiter of limiters) limiter.check(account.id);
    for (const limiter of limiters) limiter.add(account.id);
  }
}
