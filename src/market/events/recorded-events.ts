/** Requests the events that the app's server records: big trades on the futures market, and liquidations. */
import { isCoolingDown } from '../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import {
  getDollarPairCoin,
  createEmptyEventSeries,
  normalizeTradesOrLiquidations,
  type EventMarket,
  type EventSeries,
  type RawTradeOrLiquidation,
} from './events';
import { EXCHANGE_NAMES } from '../exchanges/exchanges';

/** The futures exchanges whose liquidations the server records. */
export const LIQUIDATION_EXCHANGES = ['binance', 'bybit', 'okx', 'bitget', 'htx', 'gate'] as const;
export const LIQUIDATION_EXCHANGE_NAMES: Readonly<Record<string, string | undefined>> = {
  ...Object.fromEntries(LIQUIDATION_EXCHANGES.map((id) => [id, EXCHANGE_NAMES[id]])),
  bitmex: 'BitMEX',
};

/** The exchange id of the big futures trades that the server has recorded. */
export const FUTURES_TRADES_EXCHANGE = 'binance-f';
const TRADES_TIMEOUT = 12_000;
const BARS_TIMEOUT = 15_000;
/** A path that the server doesn't support isn't requested again for this long. */
const UNSUPPORTED_PATH_COOLDOWN = HOUR;
const MOST_BARS = 20_000;
const PAGE = 200;
const MAX_PAGES = 5;

const absentUntil = new Map<string, number>();

async function requestServer(
  path: string,
  query: Record<string, string | number>,
  timeout: number,
): Promise<Record<string, unknown>> {
  const server = QZ.server;
  if (!server || isCoolingDown(absentUntil.get(path), UNSUPPORTED_PATH_COOLDOWN)) throw new Error(path);
  try {
    const text = new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]));
    return ((await server.request('GET', `${path}?${text}`, undefined, { timeout })) ?? {}) as Record<string, unknown>;
  } catch (error) {
    if ((error as { status?: number }).status === 404) absentUntil.set(path, Date.now() + UNSUPPORTED_PATH_COOLDOWN);
    throw error;
  }
}

function numberOrNull(value: unknown): number | null {
  const number = value == null ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : null;
}

export interface RecordedTrades {
  events: RawTradeOrLiquidation[];
  source: string;
  since: number | null;
  keepDays: number | null;
}

/**
 * Returns the recorded big trades. Returns null if the market isn't a coin's pair against the dollar, or if the server
 * doesn't deliver a list.
 */
export async function fetchRecordedBigTrades(
  market: EventMarket,
  from: number,
  to: number,
  minUsd: number,
): Promise<RecordedTrades | null> {
  const coin = getDollarPairCoin(market.sym);
  if (!QZ.server?.enabled() || market.ex === 'tv' || !coin || !/^[A-Z0-9]{1,15}$/.test(coin)) return null;
  try {
    const query = { sym: coin, from: Math.floor(from), to: Math.floor(to), min: Math.floor(minUsd) };
    const answer = await requestServer('/bigtrades', query, TRADES_TIMEOUT);
    if (!Array.isArray(answer.items)) return null;
    const events = (answer.items as [t: number, side: string, price: number, usd: number, n?: number][]).map(
      ([t, side, price, usd, n]): RawTradeOrLiquidation => ({
        id: `f${t}${side}${usd}`,
        t,
        side,
        price,
        usd,
        ...(n ? { n } : {}),
        ex: FUTURES_TRADES_EXCHANGE,
        sym: coin,
      }),
    );
    return {
      events,
      source: typeof answer.source === 'string' && answer.source ? answer.source : 'Binance Futures',
      since: numberOrNull(answer.since),
      keepDays: numberOrNull(answer.keepDays),
    };
  } catch {
    return null;
  }
}

export interface LiquidationQuery extends EventMarket {
  from: number;
  to: number;
  min: number;
  /** The length of the chart's candles in milliseconds; 0 when unknown. */
  tf: number;
  scope: 'all' | 'venue';
}

interface LiquidationValues {
  usd: number;
  price: number;
  side: string;
}

interface LiquidationBar extends LiquidationValues {
  t: number;
  n?: number;
}

interface Liquidation extends LiquidationValues {
  /** Later liquidations have higher ids. */
  id: number;
  at: number;
  ex: string;
  sym: string;
  pair?: string;
}

/**
 * Returns the side of the trade that closes a liquidated position: "sell" for a long position, "buy" for a short one,
 * and null for an unknown side.
 */
function getForcedTradeSide(side: string): string | null {
  return side === 'long' ? 'sell' : side === 'short' ? 'buy' : null;
}

type LiquidationPart = Pick<EventSeries, 'events' | 'from' | 'to' | 'archiveComplete' | 'since'> & { bars?: true };

/**
 * Requests liquidations summed over the length of a chart's candles, but at most over a day. Throws if the length of
 * the candles isn't known.
 */
async function fetchInBars(query: LiquidationQuery, coin: string, exchanges: string): Promise<LiquidationPart> {
  if (!(query.tf > 0)) throw new Error('no candle length');
  const bar = Math.min(DAY, Math.max(MINUTE, Math.floor(query.tf)));
  const to = Math.floor(query.to);
  const from = Math.max(Math.floor(query.from / bar) * bar, (Math.ceil(to / bar) - MOST_BARS) * bar);
  const answer = await requestServer(
    '/liq/bars',
    { sym: coin, ex: exchanges, from, to, min: query.min, tf: bar },
    BARS_TIMEOUT,
  );
  if (!Array.isArray(answer.bars)) throw new Error('Invalid liquidation bars');
  const found = (answer.bars as LiquidationBar[]).map(({ t, usd, price, side, n }): RawTradeOrLiquidation => ({
    id: `b${t}${side}`,
    t,
    usd,
    price,
    side: getForcedTradeSide(side),
    ...(n ? { n } : {}),
    ex: exchanges,
    sym: coin,
  }));
  return {
    events: normalizeTradesOrLiquidations(found, { from, to: query.to }),
    archiveComplete: true,
    from,
    to: Math.min(query.to, Date.now()),
    bars: true,
    ...('since' in answer && { since: numberOrNull(answer.since) }),
  };
}

/**
 * Requests the individual liquidations of a period from the server, page by page. Returns at most the newest thousand.
 */
async function fetchInPages(request: LiquidationQuery, coin: string, exchanges: string): Promise<LiquidationPart> {
  const { from, to, min } = request;
  const found: RawTradeOrLiquidation[] = [];
  let archiveComplete = false;
  let before: number | null = null;
  for (let page = 0; page < MAX_PAGES; page++) {
    try {
      const query = { sym: coin, ex: exchanges, from: Math.floor(from), to: Math.floor(to), min, limit: PAGE };
      const answer = await requestServer('/liq', before === null ? query : { ...query, before }, TRADES_TIMEOUT);
      if (!Array.isArray(answer.items)) throw new Error('Invalid liquidation response');
      const items = answer.items as Liquidation[];
      for (const { id, at, usd, price, side, ex, sym, pair } of items) {
        found.push({
          id: String(id),
          t: at,
          usd,
          price,
          side: getForcedTradeSide(side),
          ex,
          sym,
          ...(pair ? { pair } : {}),
        });
      }
      if (!answer.more || items.length === 0) {
        archiveComplete = answer.more === false;
        break;
      }
      const cursor = Number(items.at(-1)?.id);
      if (!(cursor > 0) || (before !== null && cursor >= before)) break;
      before = cursor;
    } catch (error) {
      if (found.length === 0) throw error;
      break;
    }
  }
  return {
    events: normalizeTradesOrLiquidations(found, { from, to }, min),
    archiveComplete,
    from,
    to: Math.min(to, Date.now()),
  };
}

export async function fetchLiquidations(query: LiquidationQuery): Promise<EventSeries> {
  const coin = query.ex === 'tv' ? null : getDollarPairCoin(query.sym);
  if (!coin) return createEmptyEventSeries('unsupported');
  const asked = LIQUIDATION_EXCHANGES.filter((id) => query.scope === 'all' || id === query.ex);
  const exchanges = asked.length > 0 ? asked : LIQUIDATION_EXCHANGES;
  const source = `${exchanges.map((id) => LIQUIDATION_EXCHANGE_NAMES[id]).join(' + ')} · futures`;
  if (!QZ.server?.enabled()) return createEmptyEventSeries('unavailable', source);
  const list = exchanges.join(',');
  try {
    const part = await fetchInBars(query, coin, list).catch(() => fetchInPages(query, coin, list));
    return { state: 'partial', source, market: 'futures', sym: coin, complete: false, recorded: true, ...part };
  } catch {
    return createEmptyEventSeries('unavailable', source);
  }
}
