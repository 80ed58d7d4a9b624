/**
 * Creates the profile data that a viewer receives. The photo and text of a hidden profile are sent only to its owner.
 * The owner needs them, because the next save of the profile would otherwise delete the text.
 */
import type { Account } from '../../accounts/account-store';
import type { Profile } from './profile-store';

function isHiddenFrom({ hidden, account }: Profile, viewer: Account | undefined): boolean {
  return hidden > 0 && account !== viewer?.id;
}

/**
 * Returns the name, photo, badge and highlight that are shown with everything that the user writes. With a negative
 * rating there is no badge or highlight.
 */
export function toAuthorSummary(profile: Profile, viewer: Account | undefined) {
  const { account, nick, photo, rating } = profile;
  const avatar = photo && !isHiddenFrom(profile, viewer) ? `/v1/avatars/${account}/${photo}` : null;
  const { badge = null, glow = null } = rating < 0 ? {} : profile;
  return { nick, avatar, badge, glow };
}

export function toProfileCard(profile: Profile, viewer: Account | undefined) {
  const { deposit_usd: usd, deposit_at: at } = profile;
  return {
    ...toAuthorSummary(profile, viewer),
    about: isHiddenFrom(profile, viewer) ? '' : profile.about,
    tickers: JSON.parse(profile.tickers) as string[],
    hidden: profile.hidden > 0,
    deposit: usd === null || at === null ? null : { usd, at: new Date(at).toISOString() },
  };
}
