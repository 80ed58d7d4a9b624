/** The difficulty of the Bitcoin network: past adjustments, the forecast of the next one, and the hash rate. */
import { WEEK } from '../../src/foundation/time/durations';
import { getValueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { parseNumber, parseSecondsAsMs } from '../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireValue, requireNonEmptyRows } from '../dataset-cache/data-source-reader';
import { mergeByDay, type DayValue, toUtcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDatasetSpec, type SourceSite } from './market-dataset';

const API_URL = 'https://mempool.space/api/v1';
const SITE: SourceSite = { name: 'mempool.space', url: 'https://mempool.space/mining' };

interface Adjustment {
  d: string;
  height: number;
  difficulty: number;
  change?: number;
}

interface Difficulty {
  current: { difficulty: number; since: string; height: number; hashrate: number | undefined };
  next: { difficulty: number; change: number; eta: number; blocks: number; height: number };
  history: Adjustment[];
  hashHist: DayValue[];
  tip: { height: number; avg: number | undefined; at: number };
  source: SourceSite;
}

/**
 * Parses a difficulty adjustment into a list with one entry. The list is empty for an incomplete row, and for the
 * network's first block, which has no adjustment.
 */
function parseAdjustment(row: readonly unknown[]): Adjustment[] {
  const [time, height, difficulty, ratio] = row.map(parseNumber);
  if (!time || !height || !difficulty) return [];
  return [{ d: toUtcDay(time * 1000), height, difficulty, ...(ratio ? { change: ratio - 1 } : {}) }];
}

function readAdjustments(response: unknown): Adjustment[] {
  return requireNonEmptyRows(arrayOrEmpty(response).flatMap((row) => parseAdjustment(arrayOrEmpty(row))));
}

/** Returns weekly averages of the hash rate, because daily values vary too much by chance. */
function computeWeeklyAverages(days: readonly unknown[]): DayValue[] {
  const weeks = new Map<number, number[]>();
  for (const day of days) {
    const [t, rate] = [
      parseSecondsAsMs(getValueAtPath(day, 'timestamp')),
      parseNumber(getValueAtPath(day, 'avgHashrate')),
    ];
    if (!t || !rate) continue;
    const week = t - (t % WEEK);
    weeks.set(week, [...(weeks.get(week) ?? []), rate]);
  }
  return [...weeks].map(([t, rates]) => [toUtcDay(t), rates.reduce((sum, rate) => sum + rate) / rates.length]);
}

function readMining(response: unknown) {
  const fields = ['time', 'height', 'difficulty', 'adjustment'];
  return {
    hashrate: parseNumber(getValueAtPath(response, 'currentHashrate')) ?? undefined,
    history: requireNonEmptyRows(
      arrayOrEmpty(getValueAtPath(response, 'difficulty')).flatMap((row) =>
        parseAdjustment(fields.map((name) => getValueAtPath(row, name))),
      ),
    ),
    weeks: computeWeeklyAverages(arrayOrEmpty(getValueAtPath(response, 'hashrates'))),
  };
}

function readForecast(response: unknown) {
  const getNumber = (name: string) => requireValue(parseNumber(getValueAtPath(response, name)));
  return {
    change: getNumber('difficultyChange') / 100,
    eta: getNumber('estimatedRetargetDate'),
    blocks: getNumber('remainingBlocks'),
    height: getNumber('nextRetargetHeight'),
    avg: parseNumber(getValueAtPath(response, 'timeAvg')) ?? undefined,
  };
}

function mergeByHeight(...lists: (readonly Adjustment[] | undefined)[]): Adjustment[] {
  const rows = new Map(lists.flatMap((list) => list ?? []).map((row) => [row.height, row]));
  return [...rows.values()].toSorted((a, b) => a.height - b.height);
}

export const difficultyDataset: MarketDatasetSpec<Difficulty> = {
  id: 'difficulty',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(reader, previous) {
    const { avg, ...next } = await reader.fetchNow(
      `${API_URL}/difficulty-adjustment`,
      createJsonBodyParser(readForecast),
    );
    const lastMonths = await reader.fetchNow(`${API_URL}/mining/hashrate/3m`, createJsonBodyParser(readMining));
    const allTime = await reader.fetchOncePerDay(`${API_URL}/mining/hashrate/all`, createJsonBodyParser(readMining));
    const adjustments = await reader.fetchOncePerDay(
      `${API_URL}/mining/difficulty-adjustments`,
      createJsonBodyParser(readAdjustments),
    );
    const history = mergeByHeight(previous?.history, allTime?.history, adjustments, lastMonths.history);
    const last = requireValue(history.at(-1));
    return {
      current: { difficulty: last.difficulty, since: last.d, height: last.height, hashrate: lastMonths.hashrate },
      next: { ...next, difficulty: last.difficulty * (1 + next.change) },
      history,
      // The first week of `lastMonths` is incomplete, because the three months begin in the middle of it. It is only
      // used if the other lists don't contain this week.
      hashHist: mergeByDay(lastMonths.weeks, previous?.hashHist, allTime?.weeks, lastMonths.weeks.slice(1)),
      tip: { height: next.height - next.blocks, avg, at: Date.now() },
      source: SITE,
    };
  },
  summary: ({ current, next: { change, eta }, history }) => ({
    difficulty: current.difficulty,
    next: { change, eta },
    last: history.at(-1),
  }),
};
