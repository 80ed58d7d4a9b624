/** The Fear & Greed Index, with one value per day. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { getValueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { parseNumber, parseSecondsAsMs, parseText } from '../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireValue } from '../dataset-cache/data-source-reader';
import { mergeByDay, type DayValue, toUtcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDatasetSpec, type SourceSite } from './market-dataset';

const API_URL = 'https://api.alternative.me/fng/';
const SITE: SourceSite = { name: 'Alternative.me', url: 'https://alternative.me/crypto/fear-and-greed-index/' };

/**
 * `v` is the index from 0 to 100, `d` its UTC day, and `next` a time in milliseconds that is
 * missing if the source doesn't tell it.
 */
interface FearAndGreedData {
  now: { v: number; c: string; d: string; next?: number };
  history: DayValue[];
  source: SourceSite;
}

/**
 * Relies on the source listing the newest value first, since the first valid row becomes `now`.
 */
function parseIndex(response: unknown, now: number): FearAndGreedData {
  const rows = arrayOrEmpty(getValueAtPath(response, 'data')).flatMap((row) => {
    const [v, t] = [parseNumber(getValueAtPath(row, 'value')), parseSecondsAsMs(getValueAtPath(row, 'timestamp'))];
    // Null is checked explicitly because 0 is a valid index. A bad row is skipped without
    // rejecting the others.
    if (v === null || v < 0 || v > 100 || t === null) return [];
    return [
      {
        v,
        c: parseText(getValueAtPath(row, 'value_classification')),
        d: toUtcDay(t),
        left: parseSecondsAsMs(getValueAtPath(row, 'time_until_update')),
      },
    ];
  });
  // `left` is taken out here because it shrinks with each request and must not get into the stored
  // data.
  const { left: msUntilUpdate, ...latest } = requireValue(rows[0]);
  // The time of the next update is rounded to the minute, because otherwise each request would look like changed data.
  const next = msUntilUpdate === null ? {} : { next: Math.round((now + msUntilUpdate) / MINUTE) * MINUTE };
  return { now: { ...latest, ...next }, history: rows.map(({ d, v }) => [d, v]), source: SITE };
}

export const fearAndGreedDataset: MarketDatasetSpec<FearAndGreedData> = {
  id: 'fng',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(reader, previous) {
    const read = createJsonBodyParser((response) => parseIndex(response, Date.now()));
    // If this request fails, the whole update fails and the previous data stays. The full history
    // below is optional.
    const latest = await reader.fetchNow(`${API_URL}?limit=8`, read);
    const allTime = await reader.fetchOncePerDay(`${API_URL}?limit=0`, read);
    return { ...latest, history: mergeByDay(previous?.history, allTime?.history, latest.history) };
  },
  summary({ now: { v, c, d }, history }) {
    // Counts back from the day of the latest value, not from the clock: "2026-12-23" gives
    // "2026-12-22". `prev` is undefined if that day is missing.
    const yesterday = toUtcDay(Date.parse(d) - DAY);
    return { v, c, prev: history.findLast(([day]) => day === yesterday)?.[1] };
  },
};
