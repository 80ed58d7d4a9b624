/** The changes made in the profile editor, and the part of them that is sent to the server. */
import { server } from '../../../account/server';
import { isProfileGlowAllowed } from '../../rules/look';
import { validateUserName } from '../../rules/names';
import { getRating } from '../../rules/ranks';
import type { ProfileRecord } from '../../rules/records';
import { parseTickers } from '../../rules/tickers';
import { getPortfolioValueToPublish } from '../published-deposit';

/** The texts as typed. They are stored as a draft shortly after each change. */
export interface ProfileTexts {
  nick: string;
  about: string;
  tickers: string[];
}

export interface ProfileEdits extends ProfileTexts {
  badge: string | null;
  glow: string | null;
  depositShow: boolean;
}

export interface ProfileChanges extends Partial<ProfileEdits> {
  deposit?: number;
  code?: string;
}

export function getProfileTexts({ nick, about, tickers }: ProfileRecord): ProfileTexts {
  return { nick: nick ?? '', about: about ?? '', tickers: parseTickers(tickers) };
}

export function createProfileEdits(saved: ProfileRecord): ProfileEdits {
  return {
    ...getProfileTexts(saved),
    badge: saved.badge ?? null,
    glow: saved.glow ?? null,
    depositShow: saved.depositShow === true,
  };
}

export function isNameLocked({ nick, nickChangeAfter }: ProfileRecord): boolean {
  return Boolean(nick && nickChangeAfter);
}

/**
 * The error message for an invalid name, or an empty text if the name is valid. The caller must have removed spaces
 * around the name.
 */
export function getUserNameError(name: string): string {
  const code = validateUserName(name);
  return code ? server.errorText({ code }) : '';
}

/**
 * Sets the sticker, or removes it if `stickerKey` is null. Special highlights are allowed only together with the
 * sticker of a rank, so any other choice also removes a special highlight.
 */
export function chooseSticker(edits: ProfileEdits, stickerKey: string | null): void {
  edits.badge = stickerKey;
  if (!isProfileGlowAllowed(edits)) edits.glow = null;
}

/**
 * Returns the changes to send to the server. `mustSendDepositSwitch` includes the switch that shows the deposit in the
 * profile, even if it is unchanged. This is needed after a failed request that contained the switch, because the
 * request may have reached the server.
 */
export function createProfileUpdate(
  edits: ProfileEdits,
  saved: ProfileRecord,
  mustSendDepositSwitch = false,
): ProfileChanges {
  const before = createProfileEdits(saved);
  const changes: ProfileChanges = { about: edits.about.trim(), tickers: edits.tickers };
  if (edits.nick.trim() !== before.nick) changes.nick = edits.nick.trim();
  if (saved.depositShow !== undefined && (mustSendDepositSwitch || edits.depositShow !== before.depositShow)) {
    const deposit = getPortfolioValueToPublish();
    changes.depositShow = edits.depositShow;
    if (edits.depositShow && deposit !== null) changes.deposit = deposit;
  }
  if (getRating(saved) < 0) return changes;
  if (edits.badge !== before.badge) changes.badge = edits.badge;
  if (edits.glow !== before.glow) changes.glow = edits.glow;
  return changes;
}
