/** The user's settings of each card. They are stored in the diary and may be damaged, so each value is checked. */
import { getPeriodRange } from '../../../app/kit/periods';
import { getDisplayCurrency } from '../../../app/rates/display-currency';
import { saveDiaryLater } from '../../../app/save';
import { getOpenDiarySettings, ensureNestedSettings, readNestedSettings } from '../../../charts/model/chart-settings';
import { engine } from '../../../diary/engine';
import type { Settings } from '../../../diary/settings';
import type { Day } from '../../../diary/types';
import { isCalendarDay } from '../../../foundation/time/days';
import type { AnalyticsTimeframe } from '../figures/buckets';
import type { CardPeriod } from './card';

export const PERIOD_CODES = ['1M', '3M', '6M', '1Y', 'ALL'] as const;
export const ANALYTICS_TIMEFRAMES: readonly AnalyticsTimeframe[] = ['D', 'W', 'M', 'Q', 'Y'];

export function getAnalyticsSetting(key: keyof Settings): unknown {
  return getOpenDiarySettings()[key];
}

export function saveAnalyticsSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  getOpenDiarySettings()[key] = value;
  saveDiaryLater();
}

/** Saves a setting that has a value of its own for each card. */
export function saveCardSetting(
  cardId: string,
  key: 'cardPeriod' | 'cardRange' | 'anCardCur' | 'anCardTf',
  value: unknown,
): void {
  ensureNestedSettings(key)[cardId] = value;
  saveDiaryLater();
}

export function findValidChoice<Code>(options: readonly Code[], storedValue: unknown): Code | undefined {
  return options.find((code) => code === storedValue);
}

/**
 * Returns a stored list, or null if none is stored. An empty list is a choice of the user, while null means that the
 * default applies.
 */
export function getListSetting(key: keyof Settings): string[] | null {
  const list = getAnalyticsSetting(key);
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : null;
}

/** Returns the dates that the user has entered for the card's custom period, even while another period is selected. */
export function getEnteredCustomPeriodDates(cardId: string): { from: Day | null; to: Day | null } {
  const { from, to } = readNestedSettings(cardId, readNestedSettings('cardRange'));
  return { from: isCalendarDay(from) ? from : null, to: isCalendarDay(to) ? to : null };
}

export function getCardPeriod(cardId: string): CardPeriod {
  const ownCode = findValidChoice([...PERIOD_CODES, 'CUSTOM'], readNestedSettings('cardPeriod')[cardId]);
  const code = ownCode ?? findValidChoice(PERIOD_CODES, getAnalyticsSetting('periodAnalytics')) ?? '1Y';
  return { code, ...getPeriodRange(code, getEnteredCustomPeriodDates(cardId)) };
}

export function getCardCurrency(cardId: string): string {
  return findValidChoice(engine.curList(), readNestedSettings('anCardCur')[cardId]) ?? getDisplayCurrency();
}

export function getNextCardCurrency(cardId: string): string {
  const currencies = engine.curList();
  return currencies[(currencies.indexOf(getCardCurrency(cardId)) + 1) % currencies.length] ?? 'USD';
}

export function getCardTimeframe(cardId: string): AnalyticsTimeframe {
  return findValidChoice(ANALYTICS_TIMEFRAMES, readNestedSettings('anCardTf')[cardId]) ?? 'D';
}
