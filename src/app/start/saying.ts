/** Selects a random quotation for the splash. */
import { i18n, T } from '../../foundation/i18n';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { QZ } from '../../foundation/qz';
import { getActiveSkin } from '../appearance/skins';
import { SAYINGS } from './sayings';
import { SAYINGS_ZH } from './sayings-zh';

const LAST_INDEX_KEY = 'qz-quote-last';

export interface DisplayedSaying {
  text: string;
  author: string;
  role: string;
  /** Set on the quotations of the Petersburg theme. They have line breaks and a style of their own. */
  isAboutCity?: true;
}

/**
 * Returns a random index, different from `lastIndex` if there is more than one. `random` returns a number from 0 to
 * below 1.
 */
export function pickRandomIndex(count: number, lastIndex: number | null, random = Math.random): number {
  const draw = (): number => Math.floor(random() * count);
  const unwanted = count > 1 ? lastIndex : null;
  let index = draw();
  for (let again = 0; again < 20 && index === unwanted; again++) index = draw();
  return index;
}

export function getSaying(index: number, language: string): DisplayedSaying | null {
  if (language === 'zh') {
    const [text, who, role] = SAYINGS_ZH[index] ?? [];
    return text && who && role ? { text, author: who, role } : null;
  }
  const quotation = SAYINGS[index];
  if (!quotation) return null;
  const [en, ru, authorEn, authorRu, roleEn, roleRu] = quotation;
  return language === 'ru'
    ? { text: ru, author: authorRu, role: roleRu }
    : { text: en, author: authorEn, role: roleEn };
}

function getCityLine(randomFraction: number): DisplayedSaying | null {
  const lines = getActiveSkin().id === 'spb' ? (QZ.spb?.LINES ?? []) : [];
  const line = lines[Math.floor(randomFraction * lines.length)];
  return line
    ? { text: T(line[0]).replaceAll(' / ', '\n'), author: T(line[1]), role: T(line[2]), isAboutCity: true }
    : null;
}

/** Chooses a quotation once. The returned function gives it in the current language. */
export function chooseSplashSaying(): () => DisplayedSaying | null {
  const stored = getLocalItem(LAST_INDEX_KEY);
  const index = pickRandomIndex(SAYINGS.length, stored === null ? null : Number(stored));
  setLocalItem(LAST_INDEX_KEY, String(index));
  const randomFraction = Math.random();
  return () => getCityLine(randomFraction) ?? getSaying(index, i18n.base());
}
