/** Creates small diaries, assets, operations and closed days for tests. */
import type { ComputedDiary } from './document/computed-diary';
import { createEmptyDiary } from './document/document';
import { NO_BITCOIN_AND_USDC_PRICES } from './rates/market-snapshot';
import { getMomentAtTimeOfDay } from './document/moments';
import type { Asset, Day, DayRecord, Diary, NewOperation, Operation, OperationType } from './types';
import { computeDiary } from './days/compute-diary';
import { countDaysBetween } from '../foundation/time/days';

export function createCoin(id: string, fields: Partial<Asset> = {}): Asset {
  return {
    id,
    ticker: id,
    name: id,
    sym: `${id}USDT`,
    cat: id,
    color: '#000000',
    kind: 'market',
    createdAt: 0,
    archived: false,
    ...fields,
  };
}

export const USDT = createCoin('USDT', { sym: null, cat: 'Валютный фонд', kind: 'cash' });

/** Creates a diary with the assets USDT, BTC and ETH, each in a category of its own. */
export function createDiary(fields: Partial<Diary> = {}): Diary {
  const doc = createEmptyDiary();
  doc.categories.push({ name: 'BTC', plan: 0, color: '#000000' }, { name: 'ETH', plan: 0, color: '#000000' });
  return { ...doc, assets: [USDT, createCoin('BTC'), createCoin('ETH')].map((asset) => ({ ...asset })), ...fields };
}

let operationCount = 0;

/** Creates an operation on the day `d`, at noon if `fields` has no time. */
export function createOperation(d: Day, type: OperationType, fields: Partial<NewOperation> = {}): Operation {
  return { id: `op${++operationCount}`, d, t: getMomentAtTimeOfDay(d, fields.time), type, ...fields };
}

/**
 * Returns how many rubles a dollar costs on this day. Each day has a different rate, so that tests notice a rate of the
 * wrong day.
 */
export function getTestRubleRate(d: Day): number {
  return 100 + countDaysBetween('2024-03-10', d) / 8;
}

/** Creates the record of a day that the app has closed with these prices. */
export function createClosedDay(d: Day, prices: Record<string, number>, fields: Partial<DayRecord> = {}): DayRecord {
  const assets = Object.fromEntries(Object.entries(prices).map(([id, p]) => [id, { p }]));
  return { d, src: 'auto', assets, fx: getTestRubleRate(d), btcPx: prices['BTC'] ?? null, ...fields };
}

/** Computes the figures of a diary as of a given day. */
export function computeDiaryOn(doc: Diary, today: Day): ComputedDiary {
  return computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES, today);
}
