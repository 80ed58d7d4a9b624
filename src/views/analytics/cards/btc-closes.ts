/**
 * Bitcoin's daily closing prices in dollars, for days that have no bitcoin price in the diary. They are cached on the
 * device.
 */
import type { Day } from '../../../diary/types';
import { store } from '../../../foundation/store';
import { HOUR } from '../../../foundation/time/durations';
import { recordOrEmpty } from '../../../foundation/type-guards';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { addDays, dayStartMs, isoDate } from '../../../foundation/time/days';

const FILE = 'qz-btc-1d';
const PAIR = 'BTCUSDT';
/** How many days later than the diary the closing prices may begin before more are fetched. */
const SLACK = 2;

let closes: Map<Day, number> | null = null;
let loading = false;
/**
 * The start days for which the exchange has already returned its history. Another request for them would bring nothing
 * new.
 */
const answered = new Set<Day>();

function stored(): Map<Day, number> {
  const record = store.loadAux(FILE);
  const entries = Object.entries(recordOrEmpty(record));
  return new Map(entries.filter((entry): entry is [Day, number] => typeof entry[1] === 'number'));
}

function addArchived(closesByDay: Map<Day, number>): void {
  try {
    for (const [t, , , , close] of candles.rows(candles.instrument('mexc', PAIR).key, '1D')) {
      closesByDay.set(isoDate(new Date(t + 12 * HOUR)), close);
    }
  } catch {
    // The candle storage can't be read. The closing prices that are already known are used.
  }
}

async function load(closesByDay: Map<Day, number>, firstDay: Day, onLoaded: () => void): Promise<void> {
  loading = true;
  const start = dayStartMs(addDays(firstDay, -SLACK));
  const fetchedCandles = await ex.klinesRange(PAIR, '1D', start, Date.now() + 1).catch(() => null);
  loading = false;
  if (!fetchedCandles) return;
  answered.add(firstDay);
  const countBefore = closesByDay.size;
  for (const { t, c } of fetchedCandles) closesByDay.set(new Date(t).toISOString().slice(0, 10), c);
  if (closesByDay.size === countBefore) return;
  store.saveAux(FILE, Object.fromEntries(closesByDay));
  onLoaded();
}

/**
 * Returns the closing prices that are known now. If they begin too late for `firstDay`, more are fetched, and
 * `onLoaded` is called when days were added.
 */
export function btcCloses(firstDay: Day | undefined, onLoaded: () => void): ReadonlyMap<Day, number> {
  const closesByDay = (closes ??= stored());
  addArchived(closesByDay);
  if (!firstDay || loading || answered.has(firstDay)) return closesByDay;
  const latestStart = addDays(firstDay, SLACK);
  if (![...closesByDay.keys()].some((day) => day <= latestStart)) void load(closesByDay, firstDay, onLoaded);
  return closesByDay;
}
