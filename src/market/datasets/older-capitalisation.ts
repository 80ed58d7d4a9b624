/** The market capitalisation of the years before the server's history, from TradingView through the Android host. */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { fetchTradingViewHistory, type TradingViewCandleRow } from '../shares/history';
import { cacheMarketDataset, getCachedDataset } from './dataset-cache';
import type { Capitalisation, DayValue } from './types';
import { round } from '../../foundation/helpers';

const LEAST_DAYS = 30;
let triedAt: number | null = null;

function lacksOlderYears(data: Capitalisation): boolean {
  const first = data.history?.[0]?.[0];
  return !first || first > '2015-01-01';
}

function joinHistories(older: readonly DayValue[], own: readonly DayValue[] = []): DayValue[] {
  const first = own[0]?.[0];
  return [...older.filter(([day]) => !first || day < first), ...own];
}

/** Adds the stored older years to the server's history of the market capitalisation, if the server lacks them. */
export function addOlderMarketCapHistory(data: Capitalisation): Capitalisation {
  const long = getCachedDataset('caplong');
  if (!long || !lacksOlderYears(data)) return data;
  return { ...data, history: joinHistories(long.cap, data.history), dom: joinHistories(long.dom, data.dom) };
}

/** Converts daily bars to closes by day. Bars begin at midnight UTC, so the day is that of UTC, not the device's. */
function listDailyCloses(
  bars: TradingViewCandleRow[] | { error: string } | undefined,
  unit: number,
  least: number,
  most: number,
): DayValue[] {
  return (Array.isArray(bars) ? bars : [])
    .filter(([, , , , close]) => close > least && close < most)
    .map(([t, , , , close]) => [new Date(t).toISOString().slice(0, 10), round(close / unit, 2)]);
}

/**
 * Downloads the older years if the server's history lacks them, at most once a day. A failed download isn't repeated
 * for ten minutes. Returns whether new data were stored.
 */
export async function downloadOlderMarketCapHistory(): Promise<boolean> {
  const data = getCachedDataset('mcap')?.data;
  if (
    !data ||
    !lacksOlderYears(data) ||
    !isOlderThan(getCachedDataset('caplong')?.at, DAY) ||
    !isOlderThan(triedAt, 10 * MINUTE)
  )
    return false;
  triedAt = Date.now();
  const answer = await fetchTradingViewHistory([
    { key: 'cap', sym: 'CRYPTOCAP:TOTAL', tf: '1D', bars: 5000 },
    { key: 'dom', sym: 'CRYPTOCAP:BTC.D', tf: '1D', bars: 5000 },
  ]).catch(() => null);
  const cap = listDailyCloses(answer?.['cap'], 1e9, 1e9, Infinity);
  if (cap.length < LEAST_DAYS) return false;
  cacheMarketDataset('caplong', { at: Date.now(), cap, dom: listDailyCloses(answer?.['dom'], 1, 0, 100) });
  return true;
}
