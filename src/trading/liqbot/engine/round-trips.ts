/**
 * Simulates when and at what price positions open and close. The result doesn't depend on the size of the positions.
 */
import type { Candle } from '../../../market/types';
import { MAINTENANCE_MARGIN_RATE } from '../../account/margin';
import { getTradeSignal } from './signal';
import type { TradingTerms } from './trading-terms';
import type { CandleLiquidations, ExitReason, SignalRule } from './types';

/** 1 is a long position, -1 a short one. */
type Direction = 1 | -1;

/** The start of a position. It is opened at the opening price of the candle with the index `i0`. */
export interface SignalEntry {
  i0: number;
  d: Direction;
}

export interface RoundTrip extends SignalEntry {
  entry: number;
  i1: number;
  exit: number;
  why: ExitReason;
  /** Whether a candle opened beyond the stop loss, so that the exit price was worse than the stop. */
  gapped: boolean;
}

/**
 * The prices of all candles, in one array each for open, high, low and close. The optimisation reads them hundreds of
 * times, and arrays of numbers are faster to read than candle objects.
 */
export type PriceArrays = Record<'o' | 'h' | 'l' | 'c', Float64Array>;

export function createPriceArrays(candles: readonly Candle[]): PriceArrays {
  const column = (price: keyof PriceArrays): Float64Array => {
    const values = new Float64Array(candles.length);
    for (const [index, candle] of candles.entries()) values[index] = candle[price];
    return values;
  };
  return { o: column('o'), h: column('h'), l: column('l'), c: column('c') };
}

export function getLiquidationPrice(entry: number, direction: Direction, leverage: number): number {
  return entry * (1 - direction / leverage + direction * MAINTENANCE_MARGIN_RATE);
}

/**
 * Whether the stop loss is reached before the liquidation price. The leverage then doesn't affect when a position
 * closes. If both prices are equal, the stop loss counts.
 */
export function isStopBeforeLiquidation({ stop, leverage }: TradingTerms): boolean {
  return stop > 0 && stop <= 1 / leverage - MAINTENANCE_MARGIN_RATE + 1e-12;
}

export function findSignalEntries(
  candleCount: number,
  liquidations: readonly CandleLiquidations[],
  rule: Partial<SignalRule>,
): SignalEntry[] {
  const entries: SignalEntry[] = [];
  for (let i0 = 1; i0 < candleCount; i0++) {
    const side = getTradeSignal(liquidations[i0 - 1], rule);
    if (side) entries.push({ i0, d: side === 'buy' ? 1 : -1 });
  }
  return entries;
}

/**
 * Simulates one position. If a candle opens beyond the target or the stop loss, the position closes at the opening
 * price. If a candle reaches both of them after its opening, the position closes with the loss.
 */
function simulateRoundTrip(
  { o, h, l, c }: PriceArrays,
  { i0, d }: SignalEntry,
  terms: TradingTerms,
  usesStop: boolean,
): RoundTrip {
  const entry = o[i0] || (c[i0] as number);
  const lossExitPrice = usesStop ? entry * (1 - d * terms.stop) : getLiquidationPrice(entry, d, terms.leverage);
  const target = terms.take > 0 ? entry * (1 + d * terms.take) : d * Infinity;
  const floor = d > 0 ? lossExitPrice : target;
  const ceiling = d > 0 ? target : lossExitPrice;
  const lastAllowedIndex = i0 + terms.bars - 1;
  const last = Math.min(lastAllowedIndex, o.length - 1);

  let i1 = i0;
  while (i1 < last && (l[i1] as number) > floor && (h[i1] as number) < ceiling) i1++;

  const open = (i1 > i0 && o[i1]) || entry;
  let exit = c[i1] as number;
  let why: ExitReason = i1 === lastAllowedIndex ? 'time' : 'end';
  let gapped = false;
  if (d * open >= d * target) {
    exit = open;
    why = 'tp';
  } else if (d > 0 ? (l[i1] as number) <= lossExitPrice : (h[i1] as number) >= lossExitPrice) {
    gapped = usesStop && d * open < d * lossExitPrice;
    exit = gapped ? open : lossExitPrice;
    why = usesStop ? 'sl' : 'liq';
  } else if (d > 0 ? (h[i1] as number) >= target : (l[i1] as number) <= target) {
    exit = target;
    why = 'tp';
  }
  return { i0, d, entry, i1, exit, why, gapped };
}

/** Simulates the positions one after another. Signals that come while a position is open are skipped. */
export function simulateNonOverlappingRoundTrips(
  prices: PriceArrays,
  entries: readonly SignalEntry[],
  terms: TradingTerms,
): RoundTrip[] {
  const usesStop = isStopBeforeLiquidation(terms);
  const roundTrips: RoundTrip[] = [];
  let lastExitIndex = -1;
  for (const entry of entries) {
    if (entry.i0 <= lastExitIndex) continue;
    const roundTrip = simulateRoundTrip(prices, entry, terms, usesStop);
    roundTrips.push(roundTrip);
    lastExitIndex = roundTrip.i1;
  }
  return roundTrips;
}
