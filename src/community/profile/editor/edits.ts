/** What the owner has changed in the editor, and what of it goes to the server. */
import { server } from '../../../account/server';
import { isGlowAllowed } from '../../rules/look';
import { validateName } from '../../rules/names';
import { ratingOf } from '../../rules/ranks';
import type { ProfileRecord } from '../../rules/records';
import { parseTickers } from '../../rules/tickers';
import { depositNow } from '../deposit';

/** The part that outlives the sheet as a draft. The texts stand as typed. */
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

/** The first rule that a trimmed name breaks, in words; empty when it passes. */
export function nameProblem(name: string): string {
  const code = validateName(name);
  return code ? server.errorText({ code }) : '';
}

/** A special highlight leaves with the rank's sticker. */
export function chooseSticker(edits: ProfileEdits, badge: string | null): void {
  edits.badge = badge;
  if (!isGlowAllowed(edits)) edits.glow = null;
}

/** `switchInDoubt`: an earlier save carried the deposit's switch, and may have arrived though its answer didn't. */
export function changesOf(edits: ProfileEdits, saved: ProfileRecord, switchInDoubt = false): ProfileChanges {
  const before = createProfileEdits(saved);
  const changes: ProfileChanges = { about: edits.about.trim(), tickers: edits.tickers };
  if (edits.nick.trim() !== before.nick) changes.nick = edits.nick.trim();
  if (saved.depositShow !== undefined && (switchInDoubt || edits.depositShow !== before.depositShow)) {
    const deposit = depositNow();
    changes.depositShow = edits.depositShow;
    if (edits.depositShow && deposit !== null) changes.deposit = deposit;
  }
  if (ratingOf(saved) < 0) return changes;
  if (edits.badge !== before.badge) changes.badge = edits.badge;
  if (edits.glow !== before.glow) changes.glow = edits.glow;
  return changes;
}
