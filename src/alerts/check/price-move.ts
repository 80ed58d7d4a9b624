/** Sharp moves: records the values that rules watch, and calculates how far they have moved within a rule's window. */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { LiveView, EpochMilliseconds } from '../../diary/types';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { TRADINGVIEW } from '../../market/archive/instruments';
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

/** Exchanges are closed for up to nine days in a row, for example in China at New Year. */
const MAX_MARKET_PAUSE = 10 * DAY;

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

/**
 * Returns the one-minute candles since `from`. For a share or an index, the price at that moment is added: while its
 * exchange is closed, this is the last closing price.
 */
function readCandlesSince({ market, source }: WatchedValue, from: EpochMilliseconds): ReturnType<typeof candles.rows> {
  if (!market) return [];
  try {
    const key = getCachedInstrumentKey(source, () => candles.instrument(market.src, market.sym).key);
    const rows = candles.rows(key, '1m', from + 1);
    if (market.src !== TRADINGVIEW || candles.settledTo(key, '1h') < from) return rows;
    const [, , , , close] = candles.rows(key, '1h', from - MAX_MARKET_PAUSE, from).at(-1) ?? [];
    return close ? [[from, close, close, close, close], ...rows] : rows;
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
  for (const [, , high, low] of readCandlesSince(watchedValue, from)) extendRange(range, low, high);
  return range;
}

/**
 * Returns how far the rule's value has moved within its window. Returns null if there is no current value, or too few
 * earlier ones to compare it with.
 */
export function getPriceMove(rule: StoredAlertRule, live: LiveView | null): PriceMove | null {
  const watchedValue = getValueWatchedByAlert(rule, live);
  if (!watchedValue) return null;
  const { key, source, value: cur, usd = 1 } = watchedValue;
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
  return { up: cur / lo - 1, down: cur / hi - 1, cur: cur * usd, lo: lo * usd, hi: hi * usd };
}
