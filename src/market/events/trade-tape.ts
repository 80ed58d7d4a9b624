/**
 * Collects the trades that charts have loaded and stores them on the device, because exchanges publish only their
 * latest trades.
 */
import { on } from '../../foundation/bus';
import { store } from '../../foundation/store';
import type { TradeOrLiquidation, TradeSide } from './events';
import { FUTURES_TRADES_EXCHANGE } from './recorded-events';
import type { InstrumentKey } from '../types';

const FILE = 'qz-bigtape';
const MOST = 6000;
const STORED_TAPES = 20;
const STORED_EVENTS = 1500;
const SAVE_AFTER = 5000;

type TapeRow = [id: string, t: number, side: TradeSide, price: number, usd: number, ex: string, sym: string];

interface Tape {
  events: TradeOrLiquidation[];
  known: Map<string, TradeOrLiquidation>;
}

let tapes: Map<InstrumentKey, Tape> | null = null;
let saving: ReturnType<typeof setTimeout> | null = null;

/**
 * Returns the key by which an order is recognised when it is loaded again: its exchange, time and side. Its id can't be
 * used, because an exchange's list of latest trades may begin in the middle of an order, which then has another id and
 * a smaller size. Only big trades that the server has recorded are recognised by their id.
 */
function getOrderKey({ ex, id, t, side }: TradeOrLiquidation): string {
  return ex === FUTURES_TRADES_EXCHANGE ? `${ex}:${id}` : `${ex}:${t}:${side}`;
}

function addEvents(tape: Tape, events: readonly TradeOrLiquidation[]): boolean {
  let changed = false;
  for (const event of events) {
    const name = getOrderKey(event);
    const known = tape.known.get(name);
    if (known && known.usd >= event.usd) continue;
    tape.known.set(name, event);
    changed = true;
  }
  if (!changed) return false;
  tape.events = [...tape.known.values()].toSorted((a, b) => a.t - b.t);
  for (const old of tape.events.splice(0, tape.events.length - MOST)) tape.known.delete(getOrderKey(old));
  return true;
}

function getTape(all: Map<InstrumentKey, Tape>, key: InstrumentKey): Tape {
  const tape = all.get(key) ?? { events: [], known: new Map<string, TradeOrLiquidation>() };
  all.set(key, tape);
  return tape;
}

function addStoredEvents(all: Map<InstrumentKey, Tape>): void {
  const file = store.loadAux(FILE) as { v?: number; t?: Record<InstrumentKey, TapeRow[]> } | null;
  if (file?.v !== 1) return;
  for (const [key, rows] of Object.entries(file.t ?? {})) {
    addEvents(
      getTape(all, key),
      rows.map(([id, t, side, price, usd, ex, sym]) => ({ id, t, side, price, usd, ex, sym })),
    );
  }
}

function loadTapes(): Map<InstrumentKey, Tape> {
  if (!tapes) {
    tapes = new Map();
    addStoredEvents(tapes);
  }
  return tapes;
}

/** Adds the trades that another browser tab has stored. */
on('aux:changed', (name) => {
  if (name === FILE && tapes) addStoredEvents(tapes);
});

function getNewestTime(tape: Tape): number {
  return tape.events.at(-1)?.t ?? 0;
}

function save(): void {
  const kept = [...loadTapes()].toSorted(([, a], [, b]) => getNewestTime(b) - getNewestTime(a)).slice(0, STORED_TAPES);
  const t = Object.fromEntries(
    kept.map(([key, { events }]): [InstrumentKey, TapeRow[]] => [
      key,
      events
        .slice(-STORED_EVENTS)
        .map(({ id, t: at, side, price, usd, ex, sym }) => [
          id,
          at,
          side,
          Number(price.toPrecision(10)),
          Math.round(usd),
          ex,
          sym,
        ]),
    ]),
  );
  store.saveAux(FILE, { v: 1, t });
}

/** Adds trades to those collected for an instrument, and returns the newest few thousand of them, oldest first. */
export function collectRecentTrades(
  key: InstrumentKey,
  events: readonly TradeOrLiquidation[],
): readonly TradeOrLiquidation[] {
  const tape = getTape(loadTapes(), key);
  if (addEvents(tape, events)) {
    if (saving) clearTimeout(saving);
    saving = setTimeout(save, SAVE_AFTER);
  }
  return tape.events;
}
