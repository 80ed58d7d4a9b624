/** Who may write, how often, and with how many links. Admins are held to no count. */
import { longAgo } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { Office } from '../accounts/office';
import type { Account } from '../accounts/records';
import { Refusal } from '../requests/kit/refusal';
import { Tally } from '../requests/kit/tally';
import type { Square } from './square';

const MOST_LINKS = 3;
const LINK = /https?:\/\/(?:www\.)?|\bwww\./gi;

/** In a minute, and in a day. */
const MOST = { post: [3, 30], reply: [10, 300], reaction: [60, 2000], report: [10, 50], photo: [5, 30] } as const;

type Deed = keyof typeof MOST;

export class Manners {
  private readonly tallies = new Map<string, Tally[]>();

  constructor(
    private readonly office: Office,
    private readonly square: Square,
  ) {
    for (const [deed, [minute, day]] of Object.entries(MOST)) {
      this.tallies.set(deed, [new Tally(day, DAY, { status: 429, code: 'too_many' }), new Tally(minute, MINUTE)]);
    }
  }

  refuseBanned({ id }: Account): void {
    const ban = this.square.bans.current(id);
    if (ban) throw new Refusal(403, 'banned', 'This account may not write', { reason: ban.reason });
  }

  refuseNameless({ id }: Account): void {
    if (!this.square.profiles.of(id).nick) throw new Refusal(403, 'profile_required', 'Choose a name first');
  }

  refuseLinks(account: Account, text: string): void {
    const links = text.match(LINK)?.length ?? 0;
    if (links === 0 || this.office.people.isAdmin(account)) return;
    if (links > MOST_LINKS) throw new Refusal(400, 'too_many_links', 'At most three links');
    if (!longAgo(account.created, HOUR) && !this.office.settings.unlimited) {
      throw new Refusal(403, 'links_new_account', 'No links in the first hour of an account');
    }
  }

  /** Call it last, so that what is refused for another reason isn't counted. */
  count(account: Account, deed: Deed): void {
    if (this.office.settings.unlimited || this.office.people.isAdmin(account)) return;
    const tallies = this.tallies.get(deed) ?? [];
    for (const tally of tallies) tally.check(account.id);
    for (const tally of tallies) tally.add(account.id);
  }
}
