/** What was typed into the profile and not saved waits on the device, for the account that typed it. */
import { store } from '../../../foundation/store';
import { isRecord, textOr } from '../../../foundation/untrusted';
import type { ProfileRecord } from '../../rules/records';
import { parseTickers } from '../../rules/tickers';
import { nameLocked, type Words, wordsOf } from './edits';

const FILE = 'qz-profile-draft';

function differs({ nick, about, tickers }: Words, saved: ProfileRecord): boolean {
  const before = wordsOf(saved);
  return nick.trim() !== before.nick || about.trim() !== before.about || tickers.join() !== before.tickers.join();
}

export function dropDraft(): void {
  store.clearAux(FILE);
}

export function keepDraft(uid: string, words: Words, saved: ProfileRecord): void {
  if (!differs(words, saved)) return dropDraft();
  store.saveAux(FILE, { uid, nick: words.nick.trim(), about: words.about, tickers: words.tickers.join(', ') });
}

/** Null when there is none that says anything new. */
export function takeDraft(uid: string, saved: ProfileRecord): Words | null {
  const draft = store.loadAux(FILE);
  if (!isRecord(draft) || draft['uid'] !== uid) return null;
  const nick = textOr(nameLocked(saved) ? saved.nick : draft['nick']);
  const words = { nick, about: textOr(draft['about']), tickers: parseTickers(textOr(draft['tickers'])) };
  if (differs(words, saved)) return words;
  dropDraft();
  return null;
}
