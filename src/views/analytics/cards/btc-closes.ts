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

function addArchived(known: Map<Day, number>): void {
  try {
    for (const [t, , , , close] of candles.rows(candles.instrument('mexc', PAIR).key, '1D')) {
      known.set(isoDate(new Date(t + 12 * HOUR)), close);
    }
  } catch {
    // The candle storage can't be read. The closing prices that are already known are used.
  }
}

async function load(known: Map<Day, number>, from: Day, onLoaded: () => void): Promise<void> {
  loading = true;
  const start = dayStartMs(addDays(from, -SLACK));
  const days = await ex.klinesRange(PAIR, '1D', start, Date.now() + 1).catch(() => null);
  loading = false;
  if (!days) return;
  answered.add(from);
  const before = known.size;
  for (const { t, c } of days) known.set(new Date(t).toISOString().slice(0, 10), c);
  if (known.size === before) return;
  store.saveAux(FILE, Object.fromEntries(known));
  onLoaded();
}

/**
 * Returns the closing prices that are known now. If they begin too late for `firstDay`, more are fetched, and
 * `onLoaded` is called when days were added.
 */
export function btcCloses(needFrom: Day | undefined, onLoaded: () => void): ReadonlyMap<Day, number> {
  const known = (closes ??= stored());
  addArchived(known);
  if (!needFrom || loading || answered.has(needFrom)) return known;
  const early = addDays(needFrom, SLACK);
  if (![...known.keys()].some((day) => day <= early)) void load(known, needFrom, onLoaded);
  return known;
}
