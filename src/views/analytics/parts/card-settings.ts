/** The user's settings of each card. They are stored in the diary and may be damaged, so each value is checked. */
import { periodRange } from '../../../app/kit/periods';
import { displayCur } from '../../../app/rates/display-currency';
import { save } from '../../../app/save';
import { getChartSettings, ensureSettingsRecord, readSettingsRecord } from '../../../charts/model/settings';
import { engine } from '../../../diary/engine';
import type { Settings } from '../../../diary/settings';
import type { Day } from '../../../diary/types';
import { isCalendarDay } from '../../../foundation/time/days';
import type { AnalyticsTimeframe } from '../figures/buckets';
import type { CardPeriod } from './card';

export const PERIOD_CODES = ['1M', '3M', '6M', '1Y', 'ALL'] as const;
export const TFS: readonly AnalyticsTimeframe[] = ['D', 'W', 'M', 'Q', 'Y'];

export function getAnalyticsSetting(key: keyof Settings): unknown {
  return getChartSettings()[key];
}

export function saveAnalyticsSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  getChartSettings()[key] = value;
  save();
}

/** Saves a setting that has a value of its own for each card. */
export function saveCardSetting(
  id: string,
  key: 'cardPeriod' | 'cardRange' | 'anCardCur' | 'anCardTf',
  value: unknown,
): void {
  ensureSettingsRecord(key)[id] = value;
  save();
}

/** Returns the stored choice if it is one of the offered values. */
export function findOfferedCode<Code>(offered: readonly Code[], chosen: unknown): Code | undefined {
  return offered.find((code) => code === chosen);
}

/**
 * Returns a stored list, or null if the user has never chosen anything. An empty list means that the user has
 * deselected everything.
 */
export function getListSetting(key: keyof Settings): string[] | null {
  const list = getAnalyticsSetting(key);
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : null;
}

export function cardRange(id: string): { from: Day | null; to: Day | null } {
  const { from, to } = readSettingsRecord(id, readSettingsRecord('cardRange'));
  return { from: isCalendarDay(from) ? from : null, to: isCalendarDay(to) ? to : null };
}

export function cardPeriod(id: string): CardPeriod {
  const own = findOfferedCode([...PERIOD_CODES, 'CUSTOM'], readSettingsRecord('cardPeriod')[id]);
  const code = own ?? findOfferedCode(PERIOD_CODES, getAnalyticsSetting('periodAnalytics')) ?? '1Y';
  return { code, ...periodRange(code, cardRange(id)) };
}

export function cardCur(id: string): string {
  return findOfferedCode(engine.curList(), readSettingsRecord('anCardCur')[id]) ?? displayCur();
}

export function nextCur(id: string): string {
  const list = engine.curList();
  return list[(list.indexOf(cardCur(id)) + 1) % list.length] ?? 'USD';
}

export function cardTf(id: string): AnalyticsTimeframe {
  return findOfferedCode(TFS, readSettingsRecord('anCardTf')[id]) ?? 'D';
}
