/**
 * Bitcoin's daily closing prices in dollars, for days that have no bitcoin price in the diary. They are cached on the
 * device.
 */
import type { Day } from '../../../diary/types';
import { store } from '../../../foundation/store';
import { HOUR } from '../../../foundation/time/durations';
import { recordOrEmpty } from '../../../foundation/type-guards';
import { DEFAULT_EXCHANGE } from '../../../market/exchanges/exchanges';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { addDays, getStartOfDay, formatIsoDay } from '../../../foundation/time/days';

const RECORD_NAME = 'qz-btc-1d';
const PAIR = 'BTCUSDT';
/**
 * How many days after the diary's first day the known prices may begin. If they begin later, earlier prices are
 * fetched.
 */
const START_TOLERANCE_DAYS = 2;

let cachedCloses: Map<Day, number> | null = null;
let isLoading = false;
/**
 * The start days for which the exchange has already returned its history. Another request for them would bring nothing
 * new.
 */
const requestedStartDays = new Set<Day>();

function readStoredCloses(): Map<Day, number> {
  const record = store.loadAux(RECORD_NAME);
  const entries = Object.entries(recordOrEmpty(record));
  return new Map(entries.filter((entry): entry is [Day, number] => typeof entry[1] === 'number'));
}

function addStoredCandles(closesByDay: Map<Day, number>): void {
  try {
    for (const [t, , , , close] of candles.rows(candles.instrument(DEFAULT_EXCHANGE, PAIR).key, '1D')) {
      closesByDay.set(formatIsoDay(new Date(t + 12 * HOUR)), close);
    }
  } catch {
    // If the candle storage can't be read, only the closing prices that are already known are used.
  }
}

async function fetchCloses(closesByDay: Map<Day, number>, firstDay: Day, onLoaded: () => void): Promise<void> {
  isLoading = true;
  const start = getStartOfDay(addDays(firstDay, -START_TOLERANCE_DAYS));
  const fetchedCandles = await ex.klinesRange(PAIR, '1D', start, Date.now() + 1).catch(() => null);
  isLoading = false;
  if (!fetchedCandles) return;
  requestedStartDays.add(firstDay);
  const countBefore = closesByDay.size;
  for (const { t, c } of fetchedCandles) closesByDay.set(new Date(t).toISOString().slice(0, 10), c);
  if (closesByDay.size === countBefore) return;
  store.saveAux(RECORD_NAME, Object.fromEntries(closesByDay));
  onLoaded();
}

/**
 * Returns the closing prices that are known now. If they begin too late for `firstDay`, earlier prices are fetched.
 * `onLoaded` is called if this request has added any.
 */
export function getBitcoinClosingPrices(firstDay: Day | undefined, onLoaded: () => void): ReadonlyMap<Day, number> {
  const closesByDay = (cachedCloses ??= readStoredCloses());
  addStoredCandles(closesByDay);
  if (!firstDay || isLoading || requestedStartDays.has(firstDay)) return closesByDay;
  const latestStart = addDays(firstDay, START_TOLERANCE_DAYS);
  if (![...closesByDay.keys()].some((day) => day <= latestStart)) void fetchCloses(closesByDay, firstDay, onLoaded);
  return closesByDay;
}
