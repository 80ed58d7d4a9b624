/** Converts the portfolio's candles from dollars to the chart's currency, each at the rate of its own time. */
import { engine } from '../../diary/engine';
import { calculateInflowDifferenceAtOwnRates } from '../../diary/ledger/operation-rates';
import { getNetInflowInCurrency } from '../../diary/rates/day-in-currency';
import type { Day, DayView, LiveView } from '../../diary/types';
import { clamp } from '../../foundation/helpers';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { alignCandleChangeToPnl } from './daily-candles';
import { getBitcoinMarketKey } from './held-markets';
import type { OhlcRow } from './hourly-prices';
import { hourlyPrices } from './update-hourly-prices';
import { type MinuteInterval, getCachedMinuteRows } from './minute-rows';
import type { MarketKey } from '../types';
import { findFirstRowIndexFrom, mergeCandleRows } from '../bars/candle-rows';
import type { PortfolioCandle } from './valuation';
import { addDays, getEndOfDay, getStartOfDay, formatIsoDay } from '../../foundation/time/days';

const MAX_PRICE_AGE = 7 * HOUR;
/**
 * The market key under which earlier versions stored bitcoin's hourly prices. These came from a single exchange instead
 * of the average of all.
 */
const OLD_BITCOIN_KEY = 'BTCUSDT';

let cachedBitcoin: { signature: string; rows: readonly OhlcRow[] } = { signature: '', rows: [] };

/**
 * Returns the key of the market whose price the diary uses for bitcoin, so that values are converted to bitcoin at the
 * same price. If the diary has no bitcoin or no prices of it, returns the key of bitcoin's average price.
 */
function getBitcoinKey(): MarketKey {
  const held = engine.asset('BTC');
  const key = held && engine.mk(held);
  return key && hourlyPrices.getRows(key).length > 0 ? key : getBitcoinMarketKey();
}

/**
 * Returns bitcoin's hourly prices, together with those that earlier versions stored. The merged list is cached, because
 * this function is called with every price update.
 */
function getBitcoinRows(): readonly OhlcRow[] {
  const key = getBitcoinKey();
  const rows = hourlyPrices.getRows(key);
  const signature = [key, hourlyPrices.revision, rows.length, rows.at(-1)?.[4]].join(' ');
  if (cachedBitcoin.signature !== signature) {
    const joined = [...hourlyPrices.getRows(OLD_BITCOIN_KEY)];
    mergeCandleRows(joined, rows);
    cachedBitcoin = { signature, rows: joined };
  }
  return cachedBitcoin.rows;
}

/** Returns bitcoin's hourly closes by time, and their times in ascending order. */
export function getHourlyBitcoinCloses(): { map: Map<number, number>; times: number[] } {
  const rows = getBitcoinRows();
  return { map: new Map(rows.map((row) => [row[0], row[4]])), times: rows.map(([t]) => t) };
}

/**
 * Bitcoin's price at the start and at the end of each candle. A finished daily candle ends with the diary's price of
 * that day. If the price at the end of a shorter candle isn't known, the diary's price of that day is used, too,
 * although it is the price at the end of the day. If the diary has none, the price of an earlier candle or the current
 * price is used.
 */
class BitcoinPrices {
  private readonly rows = getBitcoinRows();
  private readonly minuteRows: ReadonlyMap<number, OhlcRow>;
  private last: number | null = null;

  constructor(
    private readonly live: LiveView | null,
    private readonly length: number,
    candles: readonly PortfolioCandle[],
  ) {
    const [first, last] = [candles[0]?.t ?? 0, candles.at(-1)?.t ?? 0];
    const rows =
      length < HOUR ? getCachedMinuteRows(getBitcoinKey(), `${length / MINUTE}m` as MinuteInterval, first, last) : null;
    this.minuteRows = new Map(rows?.map((row) => [row[0], row]));
  }

  /**
   * Returns bitcoin's price at a moment, for when there are no minute candles. The price is interpolated between the
   * open and the close of the hour that contains the moment. If this hour isn't stored, the close of an earlier hour is
   * used; null if that is older than `MAX_PRICE_AGE`.
   */
  private getHourlyPrice(moment: number): number | null {
    const place = findFirstRowIndexFrom(this.rows, moment);
    const [row, next] = [this.rows[place - 1], this.rows[place]];
    if (next?.[0] === moment && row?.[0] !== moment - HOUR) return next[1];
    if (!row || moment - row[0] > MAX_PRICE_AGE) return null;
    const [t, open, , , close] = row;
    const end = Math.min(t + HOUR, next?.[0] ?? Infinity, Date.now());
    return open + (close - open) * clamp((moment - t) / (end - t), 0, 1);
  }

  getOpenPrice({ t, from = t }: PortfolioCandle): number | null {
    return this.minuteRows.get(from)?.[1] ?? this.getHourlyPrice(from);
  }

  getClosePrice(candle: PortfolioCandle, view: DayView | null): number | null {
    const { t, c, live } = candle;
    const ofDay = this.length >= DAY ? view?.btcPx : null;
    const told = this.minuteRows.get(t)?.[4] ?? this.getHourlyPrice(Math.min(Date.now(), t + this.length));
    // The current candle may already have the live value, while the hourly prices follow up to a minute later.
    const price = (live && c === this.live?.usd && this.live.btcPx) || ofDay || told;
    if (price) this.last = price;
    return price || view?.btcPx || this.last || this.live?.btcPx || null;
  }
}

function getRublesPerDollar(view: DayView | null, live: LiveView | null): number | null {
  const own = view?.usd && view.rub != null ? view.rub / view.usd : null;
  return own || view?.fx || live?.fx || engine.fxNow();
}

function getUnitsPerDollar(code: string, view: DayView | null, live: LiveView | null): number | null {
  return engine.unitsAt(view, code) || engine.unitsAt(live, code) || engine.rate(code);
}

/**
 * The exchange rate of a currency to the dollar at any moment, interpolated between the rates of two days.
 * `valuation.ts` calculates the dollar value of held cash in the same way, so 100 euros in cash are always shown as 100
 * euros.
 */
class CurrencyRates {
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

  /** Loads the rates of a day. Candles are converted in the order of their time, so each day is loaded only once. */
  private loadDay(day: Day): void {
    const { code, live } = this;
    const view = engine.view(day);
    const earlier = view ? engine.view(addDays(day, -1)) : engine.lastClosed();
    this.day = day;
    this.now = Date.now();
    this.units = code === 'RUB' ? getRublesPerDollar(view, live) : getUnitsPerDollar(code, view, live);
    this.before = earlier && earlier.d < day ? engine.unitsAt(earlier, code) : null;
    this.midnight = getStartOfDay(day);
    this.span = view ? getEndOfDay(day) - this.midnight : Math.max(1, this.now - this.midnight);
  }

  getRate(day: Day, moment: number): number | null {
    if (day !== this.day) this.loadDay(day);
    const { units, before } = this;
    const passed = clamp((Math.min(moment, this.now) - this.midnight) / this.span, 0, 1);
    if (!units || !before || passed === 1) return units;
    return 1 / (1 / before + (1 / units - 1 / before) * passed);
  }
}

/** Removes rounding errors, so that a candle without a change is shown neither as a rise nor as a fall. */
const roundAmount = (amount: number): number => Math.round(amount * 1e6) / 1e6;

/**
 * Converts a candle from dollars to another currency. `open` is the open, already converted. `units` is the exchange
 * rate at the candle's end, which is used for the other prices.
 */
function convertCandle({ o, h, l, c, ...candle }: PortfolioCandle, open: number, units: number): PortfolioCandle {
  const close = roundAmount(c * units);
  return {
    ...candle,
    o: open,
    h: Math.max(open, close) + roundAmount((h - Math.max(o, c)) * units),
    l: Math.min(open, close) - roundAmount((Math.min(o, c) - l) * units),
    c: close,
  };
}

/**
 * Creates a candle in bitcoin from its open and close only. The high and low of the dollar candle can't be converted,
 * because they mostly come from changes of bitcoin's own price.
 */
function createBodyCandle(
  { o: _o, h: _h, l: _l, c: _c, ...candle }: PortfolioCandle,
  o: number,
  c: number,
): PortfolioCandle {
  return { ...candle, o, h: Math.max(o, c), l: Math.min(o, c), c };
}

function multiplyCandle({ o, h, l, c, ...candle }: PortfolioCandle, units: number): PortfolioCandle {
  return { ...candle, o: o * units, h: h * units, l: l * units, c: c * units };
}

/**
 * Returns the view of the day that a daily candle covers, which has the day's income in each currency. Returns null for
 * a shorter candle, and if the day's income isn't known. Today's live view is used only if the diary has a closed day,
 * because before that it doesn't include deposits.
 */
function getDayFigures(candle: PortfolioCandle, view: DayView | null, live: LiveView | null): DayView | null {
  if (candle.b == null) return null;
  return view?.cur ? view : candle.live && live?.cur && engine.lastClosed() ? live : null;
}

/**
 * Converts candles to a currency. A candle whose rate isn't known yet is left out, because a value of 0 would be wrong.
 */
export function convertCandles(
  candles: PortfolioCandle[],
  code?: string | null,
  ms?: number | null,
): PortfolioCandle[] {
  if (!code || code === 'USD') return candles;
  const live = QZ.app?.live ?? null;
  const length = ms && ms > 0 ? ms : HOUR;
  const bitcoins = code === 'BTC' ? new BitcoinPrices(live, length, candles) : null;
  const money = bitcoins || code === 'USDT' ? null : new CurrencyRates(code, live);
  const converted: PortfolioCandle[] = [];
  for (const candle of candles) {
    const day = candle.d || formatIsoDay(new Date(candle.t));
    const view = engine.view(day);
    const price = bitcoins?.getClosePrice(candle, view);
    // A daily candle ends with its day, which may have 23 or 25 hours.
    const end = length < DAY ? candle.t + length : Infinity;
    const units = money ? money.getRate(day, end) : bitcoins ? price && 1 / price : 1;
    if (!units) continue;
    const counted = getDayFigures(candle, view, live);
    const income = counted ? engine.pnlIn(counted, code) : candle.b && candle.b * units;
    // A daily candle opens at the rate of its midnight. The open of a shorter one was valued at the end of its first
    // hour or minutes, so it uses the rate of that moment.
    const first = candle.b === undefined ? Math.min(length, HOUR) : 0;
    const began = bitcoins?.getOpenPrice(candle);
    const atOpen = money?.getRate(day, candle.t + first) ?? (began ? 1 / began : units);
    const { flow = 0, own = [], late = [], ...value } = candle;
    const close = candle.c * units;
    const open =
      income != null ? close - income : candle.o * atOpen + calculateInflowDifferenceAtOwnRates(late, code, atOpen);
    const shown = money
      ? convertCandle(value, roundAmount(open), units)
      : bitcoins
        ? createBodyCandle(value, open, close)
        : multiplyCandle(value, units);
    const came = counted
      ? getNetInflowInCurrency(counted, code)
      : flow * units + calculateInflowDifferenceAtOwnRates([...own, ...late], code, units);
    if (came) shown.flow = came;
    converted.push(income === undefined ? shown : alignCandleChangeToPnl(shown, income));
  }
  return converted;
}
