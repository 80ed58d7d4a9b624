/** Loads candles and their liquidations for the liquidation bot. */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { tfLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { isCalendarDay, dayEndMs, dayStartMs } from '../../foundation/time/days';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { align, type ChartTimeframe, getCandleEnd, getTimeframeLength } from '../../market/bars/timeframes';
import { cut, fetchCandlesInWindows, type TimeRange } from '../../market/bars/paged-candles';
import { candles as market } from '../../market/candles';
import { chartEvents } from '../../market/chartEvents';
import { ex } from '../../market/ex';
import type { Candle, Candles, Instrument } from '../../market/types';
import type { BotHistory, BotSettings, CandleLiquidations } from './engine/types';
import { num } from '../../foundation/text/numbers';
import { isoAt } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';

/**
 * The most candles that `span` accepts. At 1 minute they cover 20.8 days, so a 30-day history with
 * its 43,200 candles needs a larger timeframe.
 */
export const MAX_BARS = 30_000;
/**
 * Serves twice: with fewer averaged candles, `candles` turns to the chart's own source, and with
 * fewer usable ones, `history` refuses the test.
 */
const FEWEST_BARS = 30;
const CANDLES_A_WINDOW = 2000;
/** Below the number of candles for which the server returns liquidations in one response. */
const CANDLES_A_PIECE = 10_000;

/** The properties of a chart that are needed to load its history. */
export interface ChartedInstrument {
  source: { own: Instrument };
  state: { tf: ChartTimeframe };
}

type Wish = Pick<BotSettings, 'days'> & Partial<Pick<BotSettings, 'tf' | 'from' | 'to' | 'scope'>>;

export function coinOf({ source: { own } }: Pick<AssetChart, 'source'>): string {
  return ex.baseOf(own.src, own.sym).toUpperCase();
}

/**
 * A positive `days` counts back from `now` and ignores the dates. Otherwise both dates must be
 * valid; the last day counts in full, but no further than `now`. A start in the future therefore
 * fails too, as the capped end lies before it.
 */
function datesOf({ days, from, to }: Wish, now: number): TimeRange {
  if (days > 0) return { from: now - days * DAY, to: now };
  if (!isCalendarDay(from) || !isCalendarDay(to)) throw new Error(T('Укажите даты начала и конца'));
  const range = { from: dayStartMs(from), to: Math.min(now, dayEndMs(to)) };
  if (range.to <= range.from) throw new Error(T('Конец раньше начала'));
  return range;
}

/**
 * Checks a wish before anything is loaded. `now` is read once, so the range and the age limit are
 * measured from the same moment.
 */
export function span(
  widget: ChartedInstrument,
  wish: Wish,
  now = Date.now(),
): TimeRange & { tf: ChartTimeframe; ms: number } {
  const tf = wish.tf || widget.state.tf;
  const ms = getTimeframeLength(tf);
  if (ms < MINUTE) throw new Error(T('Бот работает на свечах от 1 минуты'));
  const { from, to } = datesOf(wish, now);
  // The extra day lets the date named in the message pass: at 15:00, the start of the day 365 days
  // ago is 365 days and 15 hours back.
  if (from < now - 366 * DAY) {
    const d = fmtDate(isoAt(now - 365 * DAY), 'short');
    throw new Error(T('Сервер хранит ликвидации год — выберите даты не раньше {d}', { d }));
  }
  if ((to - from) / ms > MAX_BARS) {
    const values = { tf: tfLabel(tf), n: num(MAX_BARS, 0) };
    throw new Error(
      T('Слишком длинный период для {tf}: больше {n} свечей. Выберите таймфрейм крупнее или даты короче.', values),
    );
  }
  return { tf, from, to, ms };
}

async function averaged(pair: string, tf: ChartTimeframe, range: TimeRange): Promise<Candles> {
  const ask = async ({ from, to }: TimeRange): Promise<Candles> => {
    const rows = (await QZ.server?.avgCandles(pair, tf, from, to)) ?? [];
    return rows.map(([t, o, h, l, c, v]) => ({ t, o, h, l, c, v })).filter(({ o }) => o > 0);
  };
  return fetchCandlesInWindows(range, cut(range, CANDLES_A_WINDOW * getTimeframeLength(tf)), 2, ask, () => false);
}

/**
 * Loads the average candles of all exchanges from the server. If there are too few, the chart's own data source is
 * used.
 */
export async function candles(
  { source: { own } }: ChartedInstrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
): Promise<Candles> {
  const pair = QZ.server?.enabled() && ex.aggregateSymbol(own.src, own.sym);
  // A failed request counts as an empty answer, so that the chart's source can still step in.
  const served = pair ? await averaged(pair, tf, { from: align(from, tf), to }).catch(() => []) : [];
  // `to` is exclusive. Less one millisecond, a `to` of exactly 12:00 falls in the hourly candle of
  // 11:00 and not in the next one.
  return served.length >= FEWEST_BARS ? served : market.range(own, tf, from, getCandleEnd(align(to - 1, tf), tf));
}

/**
 * Loads the liquidations of candles. `since` is when the server began to record them, or infinite if it hasn't recorded
 * any. Before that time, missing liquidations don't mean that there were none.
 */
async function liquidationsOf(key: string, pts: readonly Candle[], tf: ChartTimeframe, scope: 'all' | 'venue') {
  const ms = getTimeframeLength(tf);
  const [from, to] = [pts[0]?.t ?? 0, Math.min(Date.now(), getCandleEnd(pts.at(-1)?.t ?? 0, tf)) + 1];
  const wish = { min: 0, tf: Math.min(ms, DAY), scope };
  const { liquidations: series } = await chartEvents.load(key, from, to, { liquidations: wish });
  if (series?.state !== 'partial') throw new Error(T('Нет данных о ликвидациях для этой монеты'));
  // An undefined `since` fails here, whereas null goes on and becomes Infinity below, which
  // `history` reports as missing liquidations.
  if (!series.archiveComplete || series.since === undefined) throw new Error(T('Нет данных'));
  // A candle without dots stays null; if only one side was liquidated, the other is 0.
  const liq = chartEvents
    .dots(series, pts, ms)
    .map((dots) => dots && { l: dots.long?.usd ?? 0, s: dots.short?.usd ?? 0 });
  return { liq, source: series.source, since: series.since ?? Infinity };
}

/**
 * Loads the history for a test. It begins when the server began to record liquidations, because earlier candles would
 * seem to have none.
 */
export async function history(widget: ChartedInstrument, asked: Wish | number): Promise<BotHistory> {
  const wish: Wish = typeof asked === 'number' ? { days: asked } : { ...asked };
  const { tf, from, to, ms } = span(widget, wish);
  const loaded = await candles(widget, tf, from, to);
  if (loaded.partial) throw new Error(T('Нет данных'));
  // The extra candle length keeps the candle that was already running at `from`: for 10:20 on
  // hourly candles, the one of 10:00 stays.
  const all = loaded.filter(({ t, o }) => t >= from - ms && t < to && o > 0);
  if (all.length < FEWEST_BARS) throw new Error(T('Слишком мало свечей для теста'));

  const scope = wish.scope === 'venue' ? 'venue' : 'all';
  let liq: CandleLiquidations[] = [];
  let since = 0;
  let source = '';
  // The pieces are ranges of indexes, not of times. Joined in order, they keep `liq` parallel to
  // `all`; `since` and `source` end up as those of the last piece.
  for (const piece of cut({ from: 0, to: all.length }, CANDLES_A_PIECE)) {
    const found = await liquidationsOf(widget.source.own.key, all.slice(piece.from, piece.to), tf, scope);
    liq = liq.concat(found.liq);
    ({ since, source } = found);
  }

  const pts = all.filter(({ t }) => t >= since);
  // Comes before the count of candles: with an infinite `since`, `pts` is empty, and the message
  // would otherwise blame the number of candles.
  if (since >= to) throw new Error(T('Нет данных о ликвидациях'));
  if (pts.length < FEWEST_BARS) throw new Error(T('Слишком мало свечей для теста'));
  // With candles in time order, the filter drops them only at the start, so taking as many entries
  // from the end of `liq` keeps the indexes equal: of 1000 candles with 200 before `since`, the
  // last 800. `pts` can't be empty here, which matters because `slice(-0)` would return
  // everything.
  return { pts, liq: liq.slice(-pts.length), from: pts[0]?.t ?? 0, to: pts.at(-1)?.t ?? 0, tf, source };
}
