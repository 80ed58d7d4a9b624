/** The difficulty of the Bitcoin network: its adjustments, the next one's forecast and the hash rate. */
import { WEEK } from '../../src/foundation/time/durations';
import { valueAtPath, listOr } from '../../src/foundation/untrusted';
import { num, seconds } from '../../src/market/exchanges/adapters/adapter';
import { fromJson, requireValue, requireRows } from '../gathering/source-reader';
import { byDay, type DayValue, utcDay } from './days';
import { EVERY_MS, type MarketDocument, type Site } from './document';

const ADDRESS = 'https://mempool.space/api/v1';
const SITE: Site = { name: 'mempool.space', url: 'https://mempool.space/mining' };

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
  source: Site;
}

/** The first block is no adjustment. */
function adjustment(row: readonly unknown[]): Adjustment[] {
  const [time, height, difficulty, ratio] = row.map(num);
  if (!time || !height || !difficulty) return [];
  return [{ d: utcDay(time * 1000), height, difficulty, ...(ratio ? { change: ratio - 1 } : {}) }];
}

function readAdjustments(answer: unknown): Adjustment[] {
  return requireRows(listOr(answer).flatMap((row) => adjustment(listOr(row))));
}

/** A day's hash rate is mostly luck; a week's mean is not. */
function weeklyMeans(days: readonly unknown[]): DayValue[] {
  const weeks = new Map<number, number[]>();
  for (const day of days) {
    const [t, rate] = [seconds(valueAtPath(day, 'timestamp')), num(valueAtPath(day, 'avgHashrate'))];
    if (!t || !rate) continue;
    const week = t - (t % WEEK);
    weeks.set(week, [...(weeks.get(week) ?? []), rate]);
  }
  return [...weeks].map(([t, rates]) => [utcDay(t), rates.reduce((sum, rate) => sum + rate) / rates.length]);
}

function readMining(answer: unknown) {
  const fields = ['time', 'height', 'difficulty', 'adjustment'];
  return {
    hashrate: num(valueAtPath(answer, 'currentHashrate')) ?? undefined,
    history: requireRows(
      listOr(valueAtPath(answer, 'difficulty')).flatMap((row) =>
        adjustment(fields.map((name) => valueAtPath(row, name))),
      ),
    ),
    weeks: weeklyMeans(listOr(valueAtPath(answer, 'hashrates'))),
  };
}

function readForecast(answer: unknown) {
  const figure = (name: string) => requireValue(num(valueAtPath(answer, name)));
  return {
    change: figure('difficultyChange') / 100,
    eta: figure('estimatedRetargetDate'),
    blocks: figure('remainingBlocks'),
    height: figure('nextRetargetHeight'),
    avg: num(valueAtPath(answer, 'timeAvg')) ?? undefined,
  };
}

function byHeight(...lists: (readonly Adjustment[] | undefined)[]): Adjustment[] {
  const rows = new Map(lists.flatMap((list) => list ?? []).map((row) => [row.height, row]));
  return [...rows.values()].toSorted((a, b) => a.height - b.height);
}

export const difficulty: MarketDocument<Difficulty> = {
  id: 'difficulty',
  everyMs: EVERY_MS,
  async gather(ask, before) {
    const { avg, ...next } = await ask.now(`${ADDRESS}/difficulty-adjustment`, fromJson(readForecast));
    const lately = await ask.now(`${ADDRESS}/mining/hashrate/3m`, fromJson(readMining));
    const ever = await ask.daily(`${ADDRESS}/mining/hashrate/all`, fromJson(readMining));
    const adjustments = await ask.daily(`${ADDRESS}/mining/difficulty-adjustments`, fromJson(readAdjustments));
    const history = byHeight(before?.history, ever?.history, adjustments, lately.history);
    const last = requireValue(history.at(-1));
    return {
      current: { difficulty: last.difficulty, since: last.d, height: last.height, hashrate: lately.hashrate },
      next: { ...next, difficulty: last.difficulty * (1 + next.change) },
      history,
      // The three months begin in the middle of a week.
      hashHist: byDay(lately.weeks, before?.hashHist, ever?.weeks, lately.weeks.slice(1)),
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
