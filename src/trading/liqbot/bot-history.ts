/** Loads candles and their liquidations for the liquidation bot. */
import { server } from '../../account/server';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { getChartTimeframeLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { isCalendarDay, getEndOfDay, getStartOfDay } from '../../foundation/time/days';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { getCandleStart, type ChartTimeframe, getCandleEnd, getTimeframeLengthMs } from '../../market/bars/timeframes';
import { splitTimeRange, fetchCandlesInWindows, type TimeRange } from '../../market/bars/paged-candles';
import { candles } from '../../market/candles';
import { chartEvents } from '../../market/chartEvents';
import { ex } from '../../market/ex';
import type { Candle, Candles, Instrument } from '../../market/types';
import type { LiquidationBotHistory, LiquidationBotSettings, CandleLiquidations } from './engine/types';
import { formatNumber } from '../../foundation/text/numbers';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

/**
 * The maximum number of candles that the liquidation bot loads for a backtest or a replay. Longer periods are refused.
 */
export const MAX_BOT_CANDLES = 30_000;
const MIN_CANDLES = 30;
const CANDLES_PER_REQUEST = 2000;
/** The maximum number of candles in one request for liquidations. For more candles, several requests are made. */
const CANDLES_PER_LIQUIDATION_REQUEST = 10_000;

/** The properties of a chart that are needed to load its history. */
export interface ChartedInstrument {
  source: { own: Instrument };
  state: { tf: ChartTimeframe };
}

type HistoryRequest = Pick<LiquidationBotSettings, 'days'> &
  Partial<Pick<LiquidationBotSettings, 'tf' | 'from' | 'to' | 'scope'>>;

/** Returns the ticker of the chart's coin in capital letters, for example "BTC" for the pair "BTCUSDT". */
export function getCoinOfChart({ source: { own } }: Pick<AssetChart, 'source'>): string {
  return ex.baseOf(own.src, own.sym).toUpperCase();
}

function getRequestedRange({ days, from, to }: HistoryRequest, now: number): TimeRange {
  if (days > 0) return { from: now - days * DAY, to: now };
  if (!isCalendarDay(from) || !isCalendarDay(to)) throw new Error(T('Укажите даты начала и конца'));
  const range = { from: getStartOfDay(from), to: Math.min(now, getEndOfDay(to)) };
  if (range.to <= range.from) throw new Error(T('Конец раньше начала'));
  return range;
}

/**
 * Returns the period for a backtest or a replay, its timeframe and the length of a candle in milliseconds (`ms`).
 * Throws an error with a message for the user if the bot can't use this period or timeframe.
 */
export function getBotHistoryPeriod(
  widget: ChartedInstrument,
  request: HistoryRequest,
  now = Date.now(),
): TimeRange & { tf: ChartTimeframe; ms: number } {
  const tf = request.tf || widget.state.tf;
  const ms = getTimeframeLengthMs(tf);
  if (ms < MINUTE) throw new Error(T('Бот работает на свечах от 1 минуты'));
  const { from, to } = getRequestedRange(request, now);
  if (from < now - 366 * DAY) {
    const d = formatDate(getDayOfMoment(now - 365 * DAY), 'short');
    throw new Error(T('Сервер хранит ликвидации год — выберите даты не раньше {d}', { d }));
  }
  if ((to - from) / ms > MAX_BOT_CANDLES) {
    const values = { tf: getChartTimeframeLabel(tf), n: formatNumber(MAX_BOT_CANDLES, 0) };
    throw new Error(
      T('Слишком длинный период для {tf}: больше {n} свечей. Выберите таймфрейм крупнее или даты короче.', values),
    );
  }
  return { tf, from, to, ms };
}

async function fetchAverageCandles(pair: string, tf: ChartTimeframe, range: TimeRange): Promise<Candles> {
  const fetchWindow = async ({ from, to }: TimeRange): Promise<Candles> => {
    const rows = await server.avgCandles(pair, tf, from, to);
    return rows.map(([t, o, h, l, c, v]) => ({ t, o, h, l, c, v })).filter(({ o }) => o > 0);
  };
  return fetchCandlesInWindows(
    range,
    splitTimeRange(range, CANDLES_PER_REQUEST * getTimeframeLengthMs(tf)),
    2,
    fetchWindow,
    () => false,
  );
}

/**
 * Loads candles of the average price of all exchanges from the server. If there are too few, loads candles from the
 * chart's own data source instead.
 */
export async function loadBotCandles(
  { source: { own } }: ChartedInstrument,
  tf: ChartTimeframe,
  from: number,
  to: number,
): Promise<Candles> {
  const averageSymbol = server.enabled() && ex.aggregateSymbol(own.src, own.sym);
  const serverCandles = averageSymbol
    ? await fetchAverageCandles(averageSymbol, tf, { from: getCandleStart(from, tf), to }).catch(() => [])
    : [];
  return serverCandles.length >= MIN_CANDLES
    ? serverCandles
    : candles.range(own, tf, from, getCandleEnd(getCandleStart(to - 1, tf), tf));
}

/**
 * Loads the liquidations of candles. The returned `since` is when the server began to record them, or infinite if it
 * hasn't recorded any. Earlier candles may have had liquidations that are missing here.
 */
async function loadLiquidations(key: string, pts: readonly Candle[], tf: ChartTimeframe, scope: 'all' | 'venue') {
  const ms = getTimeframeLengthMs(tf);
  const [from, to] = [pts[0]?.t ?? 0, Math.min(Date.now(), getCandleEnd(pts.at(-1)?.t ?? 0, tf)) + 1];
  const request = { min: 0, tf: Math.min(ms, DAY), scope };
  const { liquidations: series } = await chartEvents.load(key, from, to, { liquidations: request });
  if (series?.state !== 'partial') throw new Error(T('Нет данных о ликвидациях для этой монеты'));
  if (!series.archiveComplete || series.since === undefined) throw new Error(T('Нет данных'));
  const liquidations = chartEvents
    .dots(series, pts, ms)
    .map((dots) => dots && { l: dots.long?.usd ?? 0, s: dots.short?.usd ?? 0 });
  return { liq: liquidations, source: series.source, since: series.since ?? Infinity };
}

/**
 * Loads the candles and liquidations for a backtest or a replay. Candles from before the server began to record
 * liquidations are left out, because they would seem to have none.
 */
export async function loadBotHistory(
  widget: ChartedInstrument,
  daysOrRequest: HistoryRequest | number,
): Promise<LiquidationBotHistory> {
  const request: HistoryRequest = typeof daysOrRequest === 'number' ? { days: daysOrRequest } : { ...daysOrRequest };
  const { tf, from, to, ms } = getBotHistoryPeriod(widget, request);
  const loaded = await loadBotCandles(widget, tf, from, to);
  if (loaded.partial) throw new Error(T('Нет данных'));
  const validCandles = loaded.filter(({ t, o }) => t >= from - ms && t < to && o > 0);
  if (validCandles.length < MIN_CANDLES) throw new Error(T('Слишком мало свечей для теста'));

  const scope = request.scope === 'venue' ? 'venue' : 'all';
  let liquidations: CandleLiquidations[] = [];
  let since = 0;
  let source = '';
  for (const part of splitTimeRange({ from: 0, to: validCandles.length }, CANDLES_PER_LIQUIDATION_REQUEST)) {
    const loadedPart = await loadLiquidations(widget.source.own.key, validCandles.slice(part.from, part.to), tf, scope);
    liquidations = liquidations.concat(loadedPart.liq);
    ({ since, source } = loadedPart);
  }

  const candlesWithData = validCandles.filter(({ t }) => t >= since);
  if (since >= to) throw new Error(T('Нет данных о ликвидациях'));
  if (candlesWithData.length < MIN_CANDLES) throw new Error(T('Слишком мало свечей для теста'));
  return {
    pts: candlesWithData,
    liq: liquidations.slice(-candlesWithData.length),
    from: candlesWithData[0]?.t ?? 0,
    to: candlesWithData.at(-1)?.t ?? 0,
    tf,
    source,
  };
}
