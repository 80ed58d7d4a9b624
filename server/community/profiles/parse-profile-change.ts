/** Checks the changes to a profile and returns what has to be stored. Nothing is stored here. */
import { type Static, Type } from 'typebox';
import { MAX_LENGTH } from '../../../src/community/rules/limits';
import { BADGES, isProfileGlowAllowed, GLOWS, getRatingRequiredForSticker } from '../../../src/community/rules/look';
import { validateUserName } from '../../../src/community/rules/names';
import { parseTickers } from '../../../src/community/rules/tickers';
import { DAY, SECOND } from '../../../src/foundation/time/durations';
import type { Account } from '../../accounts/account-store';
import { OptionalOrNull, createInvalidFieldErrorOption } from '../../requests/kit/body';
import { NonNegativeNumber } from '../../requests/kit/query';
import { HttpError } from '../../requests/kit/http-error';
import { parseUserText } from '../../requests/kit/user-text';
import type { CommunityServices } from '../services';
import type { Profile, ProfileChange } from './profile-store';

const NAME_COOLDOWN_MS = 182 * DAY;

/** Names that users could mistake for official accounts. Digits and punctuation are removed before the check. */
const RESERVED_NAMES =
  /jovimar|^(?:ruzer|admin|administrator|moderator|support|official|team|system|anonymous|админ|администратор|администрация|модератор|поддержка|команда|аноним)$/i;

export const PROFILE_FIELDS = {
  nick: Type.Optional(Type.String(createInvalidFieldErrorOption('login_format'))),
  about: Type.Optional(Type.String()),
  tickers: Type.Optional(Type.Array(Type.String(), { maxItems: 100 })),
  badge: OptionalOrNull(Type.Unsafe<string>(Type.Enum(BADGES.map(([key]) => key)))),
  glow: OptionalOrNull(Type.Unsafe<string>(Type.Enum(GLOWS.map(([key]) => key)))),
  depositShow: Type.Optional(Type.Boolean()),
  deposit: OptionalOrNull(NonNegativeNumber),
  code: OptionalOrNull(Type.String({ maxLength: 32 })),
};

type ProfileBody = Static<Type.TObject<typeof PROFILE_FIELDS>>;

/** Returns until when the name can't be changed; null if it can be changed now. */
export function getNextNameChangeTime({ renamed_at: at }: Profile): number | null {
  return at !== null && Date.now() < at + NAME_COOLDOWN_MS ? at + NAME_COOLDOWN_MS : null;
}

function parseNameChange(
  { profiles, auth }: CommunityServices,
  account: Account,
  profile: Profile,
  body: ProfileBody,
): ProfileChange {
  const nick = body.nick?.trim() ?? profile.nick;
  if (nick === profile.nick) return {};
  const errorCode = validateUserName(nick);
  if (errorCode) throw new HttpError(400, errorCode, 'This is no name');
  const until = getNextNameChangeTime(profile);
  if (until) {
    const retryAfter = Math.ceil((until - Date.now()) / SECOND);
    throw new HttpError(429, 'nick_too_soon', 'A name changes once in half a year', { retryAfter });
  }
  if (RESERVED_NAMES.test(nick.replace(/[\d_.-]/g, '')) && !auth.isAdmin(account)) {
    throw new HttpError(409, 'login_reserved', 'This name is kept for the team');
  }
  const otherProfile = profiles.findByNick(nick);
  if (otherProfile && otherProfile.account !== account.id)
    throw new HttpError(409, 'login_taken', 'This name is taken');
  return { nick, renamed_at: profile.nick ? Date.now() : null };
}

/**
 * Checks a change of the badge or highlight. Neither can be changed while the rating is negative. A user who changes
 * only the highlight can keep the badge, even if the rating has fallen below the one that the badge needs.
 */
function parseBadgeAndGlowChange(
  profile: Profile,
  { badge = profile.badge, glow = profile.glow }: ProfileBody,
): ProfileChange {
  if (badge === profile.badge && glow === profile.glow) return {};
  if (profile.rating < 0) throw new HttpError(403, 'rating_negative', 'Below zero the look stays as it is');
  const neededRating = badge === profile.badge ? 0 : (getRatingRequiredForSticker(badge) ?? 0);
  if (profile.rating < neededRating)
    throw new HttpError(403, 'level_required', 'This sticker needs a higher rating', { need: neededRating });
  if (!isProfileGlowAllowed({ badge, glow }))
    throw new HttpError(403, 'special_glow', "This highlight needs a rank's sticker");
  return { badge, glow };
}

/**
 * Returns the changes to the deposit, an amount that users can show on their profile. The amount is deleted when the
 * user hides it.
 */
function getDepositChange(
  profile: Profile,
  { depositShow = profile.deposit_show > 0, deposit }: ProfileBody,
): ProfileChange {
  if (!depositShow) return { deposit_show: 0, deposit_usd: null, deposit_at: null };
  if (typeof deposit !== 'number') return { deposit_show: 1 };
  return { deposit_show: 1, deposit_usd: Math.round(deposit), deposit_at: Date.now() };
}

export function parseProfileChange(services: CommunityServices, account: Account, body: ProfileBody): ProfileChange {
  const profile = services.profiles.getProfile(account.id);
  return {
    ...parseNameChange(services, account, profile, body),
    ...parseBadgeAndGlowChange(profile, body),
    ...getDepositChange(profile, body),
    ...(body.about !== undefined && { about: parseUserText(body.about, 0, MAX_LENGTH.about) }),
    ...(body.tickers && { tickers: JSON.stringify(parseTickers(body.tickers)) }),
  };
}
