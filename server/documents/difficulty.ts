/** The difficulty of the Bitcoin network: past adjustments, the forecast of the next one, and the hash rate. */
import { WEEK } from '../../src/foundation/time/durations';
import { valueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { num, seconds } from '../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireValue, requireRows } from '../gathering/source-reader';
import { byDay, type DayValue, utcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDocument, type SourceSite } from './document';

const ADDRESS = 'https://mempool.space/api/v1';
const SITE: SourceSite = { name: 'mempool.space', url: 'https://mempool.space/mining' };

/**
 * `change` is a fraction, 0.05 for a rise of 5 per cent, and is missing if the source gives no
 * ratio.
 */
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

/** Parses an adjustment. The network's first block is none and is left out. */
function adjustment(row: readonly unknown[]): Adjustment[] {
  // The order of the columns matters: `readMining` puts its named fields into the same order
  // before calling this.
  const [time, height, difficulty, ratio] = row.map(num);
  if (!time || !height || !difficulty) return [];
  // The source gives the ratio of new to old difficulty, so 1.05 becomes 0.05.
  return [{ d: utcDay(time * 1000), height, difficulty, ...(ratio ? { change: ratio - 1 } : {}) }];
}

/**
 * Unusable rows are skipped, but a response with none left is rejected.
 */
function readAdjustments(response: unknown): Adjustment[] {
  return requireRows(arrayOrEmpty(response).flatMap((row) => adjustment(arrayOrEmpty(row))));
}

/** Returns weekly averages of the hash rate, because daily values vary too much by chance. */
function weeklyMeans(days: readonly unknown[]): DayValue[] {
  const weeks = new Map<number, number[]>();
  for (const day of days) {
    const [t, rate] = [seconds(valueAtPath(day, 'timestamp')), num(valueAtPath(day, 'avgHashrate'))];
    if (!t || !rate) continue;
    // Weeks are counted from 1 January 1970 and so begin on a Thursday: 23 December 2026 falls
    // into the week of the 17th. These fixed limits let weeks from different responses share the
    // same day.
    const week = t - (t % WEEK);
    weeks.set(week, [...(weeks.get(week) ?? []), rate]);
  }
  // Each list has at least one rate, so `reduce` needs no initial value and the division is never
  // by zero.
  return [...weeks].map(([t, rates]) => [utcDay(t), rates.reduce((sum, rate) => sum + rate) / rates.length]);
}

function readMining(response: unknown) {
  const fields = ['time', 'height', 'difficulty', 'adjustment'];
  return {
    hashrate: num(valueAtPath(response, 'currentHashrate')) ?? undefined,
    history: requireRows(
      arrayOrEmpty(valueAtPath(response, 'difficulty')).flatMap((row) =>
        adjustment(fields.map((name) => valueAtPath(row, name))),
      ),
    ),
    weeks: weeklyMeans(arrayOrEmpty(valueAtPath(response, 'hashrates'))),
  };
}

function readForecast(response: unknown) {
  // Rejects the whole forecast if one of these numbers is missing. Only `avg` may be absent.
  const getNumber = (name: string) => requireValue(num(valueAtPath(response, name)));
  return {
    change: getNumber('difficultyChange') / 100,
    eta: getNumber('estimatedRetargetDate'),
    blocks: getNumber('remainingBlocks'),
    height: getNumber('nextRetargetHeight'),
    avg: num(valueAtPath(response, 'timeAvg')) ?? undefined,
  };
}

/**
 * For the same height the row of the later list wins. Sorting is needed because a Map keeps the
 * order of insertion, and callers take the last row as the newest.
 */
function byHeight(...lists: (readonly Adjustment[] | undefined)[]): Adjustment[] {
  const rows = new Map(lists.flatMap((list) => list ?? []).map((row) => [row.height, row]));
  return [...rows.values()].toSorted((a, b) => a.height - b.height);
}

export const difficulty: MarketDocument<Difficulty> = {
  id: 'difficulty',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(reader, previous) {
    // `avg` is split off because it belongs to `tip`, while the rest becomes `next`.
    const { avg, ...next } = await reader.now(`${ADDRESS}/difficulty-adjustment`, parseJsonWith(readForecast));
    const lastMonths = await reader.now(`${ADDRESS}/mining/hashrate/3m`, parseJsonWith(readMining));
    const allTime = await reader.readOncePerDay(`${ADDRESS}/mining/hashrate/all`, parseJsonWith(readMining));
    const adjustments = await reader.readOncePerDay(
      `${ADDRESS}/mining/difficulty-adjustments`,
      parseJsonWith(readAdjustments),
    );
    // The last three months come last, so the most recently loaded rows replace stored ones.
    const history = byHeight(previous?.history, allTime?.history, adjustments, lastMonths.history);
    const last = requireValue(history.at(-1));
    // The forecast multiplies the current difficulty: 100 with a change of 0.03 gives 103. The
    // incomplete first week also stands at the front of the `hashHist` lists, where it only fills
    // a gap and any other value for that week replaces it.
    return {
      current: { difficulty: last.difficulty, since: last.d, height: last.height, hashrate: lastMonths.hashrate },
      next: { ...next, difficulty: last.difficulty * (1 + next.change) },
      history,
      // The first week is left out, because the three months begin in the middle of it.
      hashHist: byDay(lastMonths.weeks, previous?.hashHist, allTime?.weeks, lastMonths.weeks.slice(1)),
      tip: { height: next.height - next.blocks, avg, at: Date.now() },
      source: SITE,
    };
  },
  // The tile gets only the change and time of the forecast, and the newest adjustment as `last`.
  summary: ({ current, next: { change, eta }, history }) => ({
    difficulty: current.difficulty,
    next: { change, eta },
    last: history.at(-1),
  }),
};
