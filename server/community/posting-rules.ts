/**
 * Rules for posting: who may write, how often, and with how many links. Admins may post any number of times and with
 * any number of links.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import type { Account } from '../accounts/account-store';
import { HttpError } from '../requests/kit/http-error';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { CommunityStores } from './community-stores';

const MAX_LINKS = 3;
const LINK = /https?:\/\/(?:www\.)?|\bwww\./gi;

/** How often an account may perform each action, per minute and per day. */
const ACTION_LIMITS = {
  post: [3, 30],
  reply: [10, 300],
  reaction: [60, 2000],
  report: [10, 50],
  photo: [5, 30],
} as const;

type PostingAction = keyof typeof ACTION_LIMITS;

export class PostingRules {
  private readonly limiters = new Map<string, RateLimiter[]>();

  constructor(
    private readonly services: AccountServices,
    private readonly data: CommunityStores,
  ) {
    for (const [action, [minute, day]] of Object.entries(ACTION_LIMITS)) {
      this.limiters.set(action, [
        new RateLimiter(day, DAY, { status: 429, code: 'too_many' }),
        new RateLimiter(minute, MINUTE),
      ]);
    }
  }

  checkNotBanned({ id }: Account): void {
    const ban = this.data.bans.findActive(id);
    if (ban) throw new HttpError(403, 'banned', 'This account may not write', { reason: ban.reason });
  }

  checkHasName({ id }: Account): void {
    if (!this.data.profiles.getProfile(id).nick) throw new HttpError(403, 'profile_required', 'Choose a name first');
  }

  checkLinks(account: Account, text: string): void {
    const links = text.match(LINK)?.length ?? 0;
    if (links === 0 || this.services.auth.isAdmin(account)) return;
    if (links > MAX_LINKS) throw new HttpError(400, 'too_many_links', 'At most three links');
    if (!isOlderThan(account.created, HOUR) && !this.services.settings.unlimited) {
      throw new HttpError(403, 'links_new_account', 'No links in the first hour of an account');
    }
  }

  /**
   * Counts an action and throws if there were too many. Call it after all other checks, so that refused actions don't
   * count.
   */
  countAction(account: Account, action: PostingAction): void {
    if (this.services.settings.unlimited || this.services.auth.isAdmin(account)) return;
    const limiters = this.limiters.get(action) ?? [];
    for (const limiter of limiters) limiter.check(account.id);
    for (const limiter of limiters) limiter.add(account.id);
  }
}
