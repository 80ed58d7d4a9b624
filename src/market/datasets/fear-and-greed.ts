/** The fear and greed index from 0 to 100: its zones and its latest values. */
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { DIRECT_HOSTS } from '../../foundation/network/hosts';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isServerConfigured } from '../requests/app-server';
import { fetchDataset, cacheMarketDataset, getCachedDataset } from './dataset-cache';
import type { FearAndGreed, FearAndGreedIndex } from './types';
import { isRecord, isFiniteNumber } from '../../foundation/type-guards';
import { getStartOfDay, getToday, addDays } from '../../foundation/time/days';

const HIGHEST = { upTo: 100, source: 'Extreme Greed', name: 'Крайняя жадность', color: '#16C784' };
export const FEAR_AND_GREED_ZONES = [
  { upTo: 25, source: 'Extreme Fear', name: 'Крайний страх', color: '#EA3943' },
  { upTo: 46, source: 'Fear', name: 'Страх', color: '#F0883E' },
  { upTo: 54, source: 'Neutral', name: 'Нейтрально', color: '#E8B923' },
  { upTo: 75, source: 'Greed', name: 'Жадность', color: '#8DC63F' },
  HIGHEST,
];
const MAX_AGE = 30 * MINUTE;
/**
 * If the index of a past day is missing, the value of an earlier day is used instead. That day may be at most this many
 * days earlier.
 */
const MAX_DAYS_MISSING = 3;

/** Returns the zone that the publisher names, otherwise the one that contains the value. */
function findZone(value: number, sourceName?: string): typeof HIGHEST {
  return (
    FEAR_AND_GREED_ZONES.find(({ source }) => source === sourceName) ??
    FEAR_AND_GREED_ZONES.find(({ upTo }) => value <= upTo) ??
    HIGHEST
  );
}

export const getFearAndGreedName = (value: number, sourceName?: string): string => T(findZone(value, sourceName).name);
export const getFearAndGreedColor = (value: number, sourceName?: string): string => findZone(value, sourceName).color;

export function findFearAndGreedDaysAgo({ now, history }: FearAndGreed, days: number): { v: number } | null {
  const wanted = addDays(now?.d ?? getToday(), -days);
  const row = history?.findLast(([day]) => day <= wanted);
  return row && row[0] >= addDays(wanted, -MAX_DAYS_MISSING) ? { v: row[1] } : null;
}

/** Returns the stored fear and greed index; null when there is none. */
export function getCachedFearAndGreedIndex(): FearAndGreedIndex | null {
  const { data, at = 0 } = getCachedDataset('fng') ?? {};
  if (!isFiniteNumber(data?.now?.v)) return getCachedDataset('fng-direct');
  const { v, c, d = getToday() } = data.now;
  return {
    now: { v, c, t: getStartOfDay(d) },
    prev: findFearAndGreedDaysAgo(data, 1),
    week: findFearAndGreedDaysAgo(data, 7),
    at,
  };
}

function parsePublishedValue(entry: unknown): FearAndGreedIndex['now'] | null {
  if (!isRecord(entry)) return null;
  const value = Number.parseFloat(String(entry['value']));
  if (!isFiniteNumber(value)) return null;
  const c = String(entry['value_classification'] ?? '');
  return { v: Math.round(value), c, t: Number(entry['timestamp']) * 1000 || 0 };
}

async function fetchFromPublisher(): Promise<FearAndGreedIndex> {
  const answer = await net.json(`https://${DIRECT_HOSTS.fearAndGreed}/fng/?limit=8&format=json`, 12_000);
  const days = isRecord(answer) && Array.isArray(answer['data']) ? answer['data'].map(parsePublishedValue) : [];
  const [now, prev = null] = days;
  if (!now) throw new Error('no data');
  return cacheMarketDataset('fng-direct', { now, prev, week: days.slice(0, 8).at(-1) ?? null, at: Date.now() });
}

/**
 * Returns the stored index if it is less than 30 minutes old and `force` isn't set. Otherwise downloads the index from
 * the app's server, or from its publisher if the server doesn't deliver it.
 */
export async function loadFearAndGreedIndex(force = false): Promise<FearAndGreedIndex | null> {
  const known = getCachedFearAndGreedIndex();
  if (!force && known && !isOlderThan(known.at, MAX_AGE)) return known;
  const answer = isServerConfigured() ? await fetchDataset('fng').catch(() => null) : null;
  return answer?.data ? getCachedFearAndGreedIndex() : fetchFromPublisher();
}
