/** The portfolio's dollar candles in the currency that its chart shows, each at the rate of its own time. */
import { engine } from '../../diary/engine';
import { calculateFxDifference } from '../../diary/ledger/operation-rates';
import { getFlowInCurrency } from '../../diary/rates/day-in-currency';
import type { Day, DayView, LiveView } from '../../diary/types';
import { clamp } from '../../foundation/helpers';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { alignCandleToIncome } from './daily-candles';
import { btcKey } from './held-markets';
import type { HourRow } from './hourly-prices';
import { hourlyPrices } from './update-hourly-prices';
import { type MinuteInterval, getCachedMinuteRows } from './minute-rows';
import type { MarketKey } from '../types';
import { findFirstRowIndex, mergeCandleRows } from '../bars/candle-rows';
import type { PortfolioCandle } from './valuation';
import { addDays, dayEndMs, dayStartMs, isoDate } from '../../foundation/time/days';

const NEAR = 7 * HOUR;
/** Bitcoin's key from before the average existed. */
const OLD_BTC = 'BTCUSDT';

let bitcoin: { signature: string; rows: readonly HourRow[] } = { signature: '', rows: [] };

/** Who holds bitcoin counts in that very one, wherever it is quoted. */
function bitcoinKey(): MarketKey {
  const held = engine.asset('BTC');
  const key = held && engine.mk(held);
  return key && hourlyPrices.rows(key).length > 0 ? key : btcKey();
}

/** Asked on every tick, joined anew only when the hours changed. */
function bitcoinRows(): readonly HourRow[] {
  const key = bitcoinKey();
  const rows = hourlyPrices.rows(key);
  const signature = [key, hourlyPrices.revision, rows.length, rows.at(-1)?.[4]].join(' ');
  if (bitcoin.signature !== signature) {
    const joined = [...hourlyPrices.rows(OLD_BTC)];
    mergeCandleRows(joined, rows);
    bitcoin = { signature, rows: joined };
  }
  return bitcoin.rows;
}

/** Bitcoin's hourly closes by hour, and the hours, ascending. */
export function btcHours(): { map: Map<number, number>; times: number[] } {
  const rows = bitcoinRows();
  return { map: new Map(rows.map((row) => [row[0], row[4]])), times: rows.map(([t]) => t) };
}

/** Bitcoin's price at both ends of one candle after the other; a missing hour takes the last known one. */
class BitcoinCourse {
  private readonly rows = bitcoinRows();
  private readonly fine: ReadonlyMap<number, HourRow>;
  private last: number | null = null;

  constructor(
    private readonly live: LiveView | null,
    private readonly length: number,
    candles: readonly PortfolioCandle[],
  ) {
    const [first, last] = [candles[0]?.t ?? 0, candles.at(-1)?.t ?? 0];
    const rows =
      length < HOUR ? getCachedMinuteRows(bitcoinKey(), `${length / MINUTE}m` as MinuteInterval, first, last) : null;
    this.fine = new Map(rows?.map((row) => [row[0], row]));
  }

  /** Within an hour it went its way evenly, where no minutes tell more. */
  private byHours(moment: number): number | null {
    const place = findFirstRowIndex(this.rows, moment);
    const [row, next] = [this.rows[place - 1], this.rows[place]];
    if (next?.[0] === moment && row?.[0] !== moment - HOUR) return next[1];
    if (!row || moment - row[0] > NEAR) return null;
    const [t, open, , , close] = row;
    const end = Math.min(t + HOUR, next?.[0] ?? Infinity, Date.now());
    return open + (close - open) * clamp((moment - t) / (end - t), 0, 1);
  }

  atStart({ t, from = t }: PortfolioCandle): number | null {
    return this.fine.get(from)?.[1] ?? this.byHours(from);
  }

  at(candle: PortfolioCandle, view: DayView | null): number | null {
    const { t, c, live } = candle;
    const ofDay = this.length >= DAY ? view?.btcPx : null;
    const told = this.fine.get(t)?.[4] ?? this.byHours(Math.min(Date.now(), t + this.length));
    // The running candle may have the value of now, of which its market's hours tell a minute later.
    const price = (live && c === this.live?.usd && this.live.btcPx) || ofDay || told;
    if (price) this.last = price;
    return price || view?.btcPx || this.last || this.live?.btcPx || null;
  }
}

function roubles(view: DayView | null, live: LiveView | null): number | null {
  const own = view?.usd && view.rub != null ? view.rub / view.usd : null;
  return own || view?.fx || live?.fx || engine.fxNow();
}

function unitsOf(code: string, view: DayView | null, live: LiveView | null): number | null {
  return engine.unitsAt(view, code) || engine.unitsAt(live, code) || engine.rate(code);
}

/**
 * What a dollar costs in a country's money at any moment. From one close to the next it glides as the dollar value of money
 * does that is held (`valuation.ts`): in its own currency that stays what it is.
 */
class MoneyCourse {
  private day = '';
  private now = 0;
  private units: number | null = null;
  private before: number | null = null;
  private midnight = 0;
  private span = 0;

  constructor(
    private readonly code: string,
    private readonly live: LiveView | null,
  ) {}

  /** Candles come day by day. */
  private turnTo(day: Day): void {
    const { code, live } = this;
    const view = engine.view(day);
    const earlier = view ? engine.view(addDays(day, -1)) : engine.lastClosed();
    this.day = day;
    this.now = Date.now();
    this.units = code === 'RUB' ? roubles(view, live) : unitsOf(code, view, live);
    this.before = earlier && earlier.d < day ? engine.unitsAt(earlier, code) : null;
    this.midnight = dayStartMs(day);
    this.span = view ? dayEndMs(day) - this.midnight : Math.max(1, this.now - this.midnight);
  }

  at(day: Day, moment: number): number | null {
    if (day !== this.day) this.turnTo(day);
    const { units, before } = this;
    const passed = clamp((Math.min(moment, this.now) - this.midnight) / this.span, 0, 1);
    if (!units || !before || passed === 1) return units;
    return 1 / (1 / before + (1 / units - 1 / before) * passed);
  }
}

/** Without the crumbs of the rates' fractions: a candle that stands still is neither red nor green. */
const clean = (amount: number): number => Math.round(amount * 1e6) / 1e6;

/** The body at the rates of its two ends, and what stood out from it at the last one. */
function turned({ o, h, l, c, ...candle }: PortfolioCandle, open: number, units: number): PortfolioCandle {
  const close = clean(c * units);
  return {
    ...candle,
    o: open,
    h: Math.max(open, close) + clean((h - Math.max(o, c)) * units),
    l: Math.min(open, close) - clean((Math.min(o, c) - l) * units),
    c: close,
  };
}

/** Its two ends alone: how far it went from them in bitcoin nobody can tell, since the dollar's highs and lows are mostly bitcoin's own. */
function bodyOf({ o: _o, h: _h, l: _l, c: _c, ...candle }: PortfolioCandle, o: number, c: number): PortfolioCandle {
  return { ...candle, o, h: Math.max(o, c), l: Math.min(o, c), c };
}

function times({ o, h, l, c, ...candle }: PortfolioCandle, units: number): PortfolioCandle {
  return { ...candle, o: o * units, h: h * units, l: l * units, c: c * units };
}

/** What the diary itself says of a day's candle. Until a day is closed, today's figures leave out what came. */
function countedDay(candle: PortfolioCandle, view: DayView | null, live: LiveView | null): DayView | null {
  if (candle.b == null) return null;
  return view?.cur ? view : candle.live && live?.cur && engine.lastClosed() ? live : null;
}

/** A candle whose rate isn't known yet is left out: a value of 0 would be false. */
export function convert(candles: PortfolioCandle[], code?: string | null, ms?: number | null): PortfolioCandle[] {
  if (!code || code === 'USD') return candles;
  const live = QZ.app?.live ?? null;
  const length = ms && ms > 0 ? ms : HOUR;
  const bitcoins = code === 'BTC' ? new BitcoinCourse(live, length, candles) : null;
  const money = bitcoins || code === 'USDT' ? null : new MoneyCourse(code, live);
  const converted: PortfolioCandle[] = [];
  for (const candle of candles) {
    const day = candle.d || isoDate(new Date(candle.t));
    const view = engine.view(day);
    const price = bitcoins?.at(candle, view);
    // A day may have an hour more than others.
    const end = length < DAY ? candle.t + length : Infinity;
    const units = money ? money.at(day, end) : bitcoins ? price && 1 / price : 1;
    if (!units) continue;
    const counted = countedDay(candle, view, live);
    const income = counted ? engine.pnlIn(counted, code) : candle.b && candle.b * units;
    // A day begins where the one before it ended, other candles with what their first hour or minutes came to.
    const first = candle.b === undefined ? Math.min(length, HOUR) : 0;
    const began = bitcoins?.atStart(candle);
    const atOpen = money?.at(day, candle.t + first) ?? (began ? 1 / began : units);
    const { flow = 0, own = [], late = [], ...value } = candle;
    const close = candle.c * units;
    const open = income != null ? close - income : candle.o * atOpen + calculateFxDifference(late, code, atOpen);
    const shown = money
      ? turned(value, clean(open), units)
      : bitcoins
        ? bodyOf(value, open, close)
        : times(value, units);
    const came = counted
      ? getFlowInCurrency(counted, code)
      : flow * units + calculateFxDifference([...own, ...late], code, units);
    if (came) shown.flow = came;
    converted.push(income === undefined ? shown : alignCandleToIncome(shown, income));
  }
  return converted;
}
