/** Sharp moves: records the values that rules watch, and calculates how far they have moved within a rule's window. */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { LiveView, EpochMilliseconds } from '../../diary/types';
import { MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { listAllAlertRules } from '../rules/rule-list';
import { listRulesIncludingGeneratedOnes } from '../rules/held-asset-moves';
import { getUnambiguousRuleAssetId, getRuleWindowMinutes } from '../rules/rule-subject';
import {
  addWatchedValueSample,
  saveWatchedValueSamplesIfDue,
  clearWatchedValueSamples,
  startOfMinute,
  loadWatchedValueSamples,
  areWatchedValueSamplesLoaded,
  getWatchedValueSamples,
} from './watched-value-samples';
import { memoizePerMinute } from './memoize-per-minute';
import type { PriceMove } from './types';
import { type WatchedValue, getValueWatchedByAlert } from './watched-value';

interface PriceRange {
  lo: number;
  hi: number;
  /** How many recorded samples and candles the lowest and highest value were taken from. */
  count: number;
}

const getCachedRange = memoizePerMinute<PriceRange>();
const getCachedInstrumentKey = memoizePerMinute<string>();

/**
 * Records the current values that are watched by alert rules on sharp moves, so that later values can be compared with
 * them. Disabled rules are ignored. If there are no alert rules at all, the recorded values are removed from memory.
 */
export function recordValuesWatchedByAlerts(live: LiveView | null): void {
  if (listAllAlertRules().length === 0) return clearWatchedValueSamples();
  const rules = listRulesIncludingGeneratedOnes().filter(({ type, enabled }) => enabled && type === 'jump');
  if (rules.length === 0) return;
  if (!areWatchedValueSamplesLoaded()) return void loadWatchedValueSamples();
  const now = Date.now();
  const rulesByValue = new Map(
    rules.map((rule) => [`${rule.target}:${getUnambiguousRuleAssetId(rule)}:${rule.quote}`, rule]),
  );
  for (const rule of rulesByValue.values()) {
    const watchedValue = getValueWatchedByAlert(rule, live);
    if (watchedValue) addWatchedValueSample(watchedValue.key, watchedValue.source, watchedValue.value, now);
  }
  saveWatchedValueSamplesIfDue();
}

function extendRange(range: PriceRange, low: number, high: number): void {
  range.lo = Math.min(range.lo, low);
  range.hi = Math.max(range.hi, high);
  range.count++;
}

function readMinuteCandles({ market, source }: WatchedValue, from: EpochMilliseconds): ReturnType<typeof candles.rows> {
  if (!market) return [];
  try {
    const key = getCachedInstrumentKey(source, () => candles.instrument(market.src, market.sym).key);
    return candles.rows(key, '1m', from);
  } catch {
    // Without candles the recorded samples are used alone.
    return [];
  }
}

/**
 * Returns the lowest and the highest value within the rule's window. Samples of the current minute are left out,
 * because the result is cached until the minute ends.
 */
function findRangeBeforeCurrentMinute(watchedValue: WatchedValue, windowMinutes: number): PriceRange {
  const currentMinute = startOfMinute(Date.now());
  const from = currentMinute - windowMinutes * MINUTE;
  const range = { lo: Infinity, hi: 0, count: 0 };
  for (const [start, low, high] of getWatchedValueSamples(watchedValue.key, watchedValue.source))
    if (start >= from && start < currentMinute) extendRange(range, low, high);
  for (const [, , high, low] of readMinuteCandles(watchedValue, from + 1)) extendRange(range, low, high);
  return range;
}

/**
 * Returns how far the rule's value has moved within its window. Returns null if there is no current value, or too few
 * earlier ones to compare it with.
 */
export function getPriceMove(rule: StoredAlertRule, live: LiveView | null): PriceMove | null {
  const watchedValue = getValueWatchedByAlert(rule, live);
  if (!watchedValue) return null;
  const { key, source, value: cur } = watchedValue;
  const windowMinutes = getRuleWindowMinutes(rule);
  const series = getWatchedValueSamples(key, source);
  const range = {
    ...getCachedRange(`${key} ${source} ${windowMinutes} ${String(series[0])}`, () =>
      findRangeBeforeCurrentMinute(watchedValue, windowMinutes),
    ),
  };
  const currentMinute = series.at(-1);
  if (currentMinute?.[0] === startOfMinute(Date.now())) extendRange(range, currentMinute[1], currentMinute[2]);
  if (range.count < 2 || !(range.lo > 0)) return null;
  const [lo, hi] = [Math.min(range.lo, cur), Math.max(range.hi, cur)];
  return { up: cur / lo - 1, down: cur / hi - 1, cur, lo, hi };
}
