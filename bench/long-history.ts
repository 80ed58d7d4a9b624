/** Creates a ten-year diary for benchmarks, with 50 assets, 10,000 operations and a closed day for each date. */
import { createEmptyDiary } from '../src/diary/document/document';
import type { StoredPrices, DayRecord, Diary, Operation } from '../src/diary/types';
import { addDays, getStartOfDay, countDaysBetween, getToday } from '../src/foundation/time/days';
import { DAY } from '../src/foundation/time/durations';

const CATEGORIES = ['Крипта', 'Альта', 'Акции', 'Стейкинг', 'Прочее'];

export const HISTORY_DAYS = 3650;
export const HISTORY_ASSETS = 50;
const OPS = 10_000;
export const FIRST_DAY = '2015-01-01';

/** Returns a generator of random numbers from 0 to 1, which gives the same numbers on every run. */
function createSeededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}

function createOperation(i: number, random: () => number): Operation {
  const d = addDays(FIRST_DAY, Math.floor((i * HISTORY_DAYS) / OPS));
  const asset = `C${1 + Math.floor(random() * (HISTORY_ASSETS - 1))}`;
  const op = { id: `op${i}`, d, t: getStartOfDay(d) + i, asset, qty: 1 + random(), price: 10 + random() };
  const kind = random();
  if (kind < 0.1 || i < 10) return { ...op, type: 'deposit', asset: 'USDT', qty: 5000, price: 1 };
  if (kind < 0.6) return { ...op, type: 'buy', fund: 'USDT', fee: 0.1 };
  if (kind < 0.8) return { ...op, type: 'sell', fund: 'USDT', fee: 0.1, qty: op.qty / 2 };
  if (kind < 0.9) return { ...op, type: 'income', qty: 0.01 };
  return { ...op, type: 'transfer', qty: 0.1, toAsset: `C${1 + Math.floor(random() * (HISTORY_ASSETS - 1))}` };
}

function createClosedDay(d: string, random: () => number): DayRecord {
  const assets: StoredPrices = {};
  for (let i = 1; i < HISTORY_ASSETS; i++) assets[`C${i}`] = { p: 10 + random() };
  return { d, src: 'auto', assets, fx: 80 + random(), btcPx: 40_000 };
}

/** Returns a ten-year diary in the form in which a diary is read from storage, before it is migrated or computed. */
export function createLongHistory(): Diary {
  const random = createSeededRandom(7);
  const doc = createEmptyDiary();
  for (const name of CATEGORIES) doc.categories.push({ name, plan: 0.1, color: '#123456' });
  for (let i = 0; i < HISTORY_ASSETS; i++) {
    const id = i ? `C${i}` : 'USDT';
    doc.assets.push({
      id,
      ticker: id,
      name: id,
      sym: null,
      color: '#123456',
      createdAt: 0,
      archived: false,
      cat: i ? (CATEGORIES[i % CATEGORIES.length] ?? '') : 'Валютный фонд',
      kind: i ? 'market' : 'cash',
    });
  }
  for (let i = 0; i < OPS; i++) doc.ops.push(createOperation(i, random));
  for (let i = 0; i < HISTORY_DAYS; i++) doc.days.push(createClosedDay(addDays(FIRST_DAY, i), random));
  return JSON.parse(JSON.stringify(doc)) as Diary;
}

/**
 * Shifts the dates of all closed days and operations so that the last closed day is yesterday. Changes `doc` itself and
 * returns it.
 */
export function moveHistoryToYesterday(doc: Diary): Diary {
  const by = countDaysBetween(doc.days.at(-1)?.d ?? getToday(), getToday()) - 1;
  doc.days = doc.days.map((day) => ({ ...day, d: addDays(day.d, by) }));
  for (const op of doc.ops) Object.assign(op, { d: addDays(op.d, by), t: op.t + by * DAY });
  return doc;
}
