/**
 * Stores unsaved changes of the profile's texts on the device. Only one draft is stored, and only the account that it
 * belongs to can load it.
 */
import { store } from '../../../foundation/store';
import { isRecord, stringOrEmpty } from '../../../foundation/type-guards';
import type { ProfileRecord } from '../../rules/records';
import { parseTickers } from '../../rules/tickers';
import { isNameLocked, type ProfileTexts, getProfileTexts } from './profile-edits';

const RECORD_NAME = 'qz-profile-draft';

function hasChanges({ nick, about, tickers }: ProfileTexts, saved: ProfileRecord): boolean {
  const before = getProfileTexts(saved);
  return nick.trim() !== before.nick || about.trim() !== before.about || tickers.join() !== before.tickers.join();
}

export function deleteProfileDraft(): void {
  store.clearAux(RECORD_NAME);
}

export function saveProfileDraft(userId: string, texts: ProfileTexts, savedProfile: ProfileRecord): void {
  if (!hasChanges(texts, savedProfile)) return deleteProfileDraft();
  store.saveAux(RECORD_NAME, {
    uid: userId,
    nick: texts.nick.trim(),
    about: texts.about,
    tickers: texts.tickers.join(', '),
  });
}

/** Returns null if this user has no draft, or if the draft doesn't differ from the saved profile. */
export function loadProfileDraft(userId: string, savedProfile: ProfileRecord): ProfileTexts | null {
  const draft = store.loadAux(RECORD_NAME);
  if (!isRecord(draft) || draft['uid'] !== userId) return null;
  const nick = stringOrEmpty(isNameLocked(savedProfile) ? savedProfile.nick : draft['nick']);
  const texts = { nick, about: stringOrEmpty(draft['about']), tickers: parseTickers(stringOrEmpty(draft['tickers'])) };
  if (hasChanges(texts, savedProfile)) return texts;
  deleteProfileDraft();
  return null;
}
