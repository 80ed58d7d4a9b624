/** The portfolio's dollar candles in the currency that its chart shows, each at the rate of its own time. */
import { engine } from '../../diary/engine';
import type { DayView, LiveView } from '../../diary/types';
import { HOUR } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { withIncome } from './days';
import { btcKey } from './held-markets';
import type { HourRow } from './hourly';
import { hourly } from './hourly-update';
import { firstAt, mergeInto } from '../bars/rows';
import type { PortfolioCandle } from './valuation';
import { isoDate } from '../../foundation/time/days';

const NEAR = 7 * HOUR;
/** Bitcoin's key from before the average existed. */
const OLD_BTC = 'BTCUSDT';

let bitcoin: { signature: string; rows: readonly HourRow[] } = { signature: '', rows: [] };

/** Asked on every tick, joined anew only when the hours changed. */
function bitcoinRows(): readonly HourRow[] {
  const rows = hourly.rows(btcKey());
  const signature = [hourly.revision, rows.length, rows.at(-1)?.[4]].join(' ');
  if (bitcoin.signature !== signature) {
    const joined = [...hourly.rows(OLD_BTC)];
    mergeInto(joined, rows);
    bitcoin = { signature, rows: joined };
  }
  return bitcoin.rows;
}

/** Bitcoin's hourly closes by hour, and the hours, ascending. */
export function btcHours(): { map: Map<number, number>; times: number[] } {
  const rows = bitcoinRows();
  return { map: new Map(rows.map((row) => [row[0], row[4]])), times: rows.map(([t]) => t) };
}

/** Bitcoin's price at one candle after the other; a missing hour takes the last known one. */
class BitcoinCourse {
  private readonly rows = bitcoinRows();
  private last: number | null = null;

  constructor(
    private readonly live: LiveView | null,
    private readonly length: number,
  ) {}

  private hourly(t: number): number | null {
    const end = Math.min(Date.now() + 1, t + this.length);
    const row = this.rows[firstAt(this.rows, end) - 1];
    return row && end - row[0] <= NEAR ? row[4] : null;
  }

  at(candle: PortfolioCandle, view: DayView | null): number | null {
    const price = (candle.live && this.live?.btcPx) || this.hourly(candle.t);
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

function bar(
  candle: PortfolioCandle,
  view: DayView | null,
  live: LiveView | null,
  code: string,
  units: number,
): number | null {
  if (candle.b == null) return null;
  const counted = view?.cur ? view : candle.live && live?.cur ? live : null;
  return counted ? engine.pnlIn(counted, code) : candle.b * units;
}

/** A candle whose rate isn't known yet is left out: a value of 0 would be false. */
export function convert(candles: PortfolioCandle[], code?: string | null, ms?: number | null): PortfolioCandle[] {
  if (!code || code === 'USD') return candles;
  const live = QZ.app?.live ?? null;
  const course = code === 'BTC' ? new BitcoinCourse(live, ms && ms > 0 ? ms : HOUR) : null;
  const converted: PortfolioCandle[] = [];
  for (const candle of candles) {
    const view = engine.view(candle.d || isoDate(new Date(candle.t)));
    let units: number | null = 1;
    if (course) {
      const price = course.at(candle, view);
      units = price && 1 / price;
    } else if (code === 'RUB') units = roubles(view, live);
    else if (code !== 'USDT') units = unitsOf(code, view, live);
    if (!units) continue;
    const { o, h, l, c } = candle;
    const own: PortfolioCandle = { ...candle, o: o * units, h: h * units, l: l * units, c: c * units };
    if (candle.flow) own.flow = candle.flow * units;
    converted.push(candle.b === undefined ? own : withIncome(own, bar(candle, view, live, code, units)));
  }
  return converted;
}
