/** The latest trades that the exchanges publish, joined into orders. */
import { HOSTS } from '../foundation/hosts';
import { T } from '../foundation/i18n';
import { net } from '../foundation/net';
import { missing, normalize, orders, coinOf, type EventMarket, type EventSeries, type FoundEvent } from './events';
import { ex } from './ex';
import { aggregateSymbol, AVERAGE, NAMES } from './exchanges';

const TIMEOUT = 12_000;

interface Trade {
  id: unknown;
  t: unknown;
  side: string | null;
  price: unknown;
  qty: unknown;
}

interface TradeList {
  url: (symbol: string) => string;
  read: (answer: unknown) => Trade[];
}

type Fields = Record<string, unknown>;

function listOf(value: unknown, failure: string): Fields[] {
  if (!Array.isArray(value)) throw new Error(failure);
  return value as Fields[];
}

/** The buyer who made the order book's price was hit by a seller. */
function takerSide(buyerMade: unknown): string | null {
  return buyerMade == null ? null : buyerMade ? 'sell' : 'buy';
}

/** Single trades come from a relay that knows no joined ones. */
function joinedTrades(host: string): TradeList {
  return {
    url: (symbol) => `https://${host}/api/v3/aggTrades?symbol=${encodeURIComponent(symbol)}&limit=1000`,
    read: (answer) =>
      listOf(answer, 'Invalid trade response').map((item) => ({
        id: item.a ?? item.f ?? item.id,
        t: item.T ?? item.time,
        side: takerSide(item.m ?? item.isBuyerMaker),
        price: item.p ?? item.price,
        qty: item.q ?? item.qty,
      })),
  };
}

/** An answer that carries its own code of success. */
function accepted(answer: unknown, code: string, success: unknown, failure: string): Fields {
  const body = (answer ?? {}) as Fields;
  if (body[code] !== success) throw new Error(failure);
  return body;
}

const LISTS: Readonly<Record<string, TradeList | undefined>> = {
  mexc: joinedTrades(HOSTS.mexc),
  binance: joinedTrades(HOSTS.binance),
  bybit: {
    url: (symbol) =>
      `https://${HOSTS.bybit}/v5/market/recent-trade?category=spot&symbol=${encodeURIComponent(symbol)}&limit=60`,
    read: (answer) => {
      const failure = 'Invalid Bybit trades';
      const result = accepted(answer, 'retCode', 0, failure).result as Fields | null;
      return listOf(result?.list, failure).map((item) => ({
        id: item.execId, t: item.time, side: String(item.side).toLowerCase(), price: item.price, qty: item.size,
      }));
    },
  },
  okx: {
    url: (symbol) => `https://${HOSTS.okx}/api/v5/market/trades?instId=${encodeURIComponent(symbol)}&limit=500`,
    read: (answer) => {
      const failure = 'Invalid OKX trades';
      return listOf(accepted(answer, 'code', '0', failure).data, failure).map((item) => ({
        id: item.tradeId, t: item.ts, side: String(item.side).toLowerCase(), price: item.px, qty: item.sz,
      }));
    },
  },
};

export function listsTrades(exchange: string): boolean {
  return Object.hasOwn(LISTS, exchange);
}

/** What is known of the newest trades: the oldest millisecond may be there only in part. */
function snapshot(source: string, sym: string, found: readonly FoundEvent[]): EventSeries {
  const events = normalize(found, { from: 0, to: Date.now() + 60_000 });
  return {
    state: 'partial',
    source,
    market: 'spot',
    sym,
    events,
    complete: events.length > 0,
    from: events[0] ? events[0].t + 1 : null,
    to: events.at(-1)?.t ?? null,
  };
}

/** The latest trades of one exchange. */
export async function trades(market: EventMarket): Promise<EventSeries> {
  const list = LISTS[market.ex];
  if (!list || !coinOf(market.sym)) return missing('unsupported');
  const source = `${NAMES[market.ex]} · spot`;
  try {
    const found = list.read(await net.json(list.url(market.sym), TIMEOUT)).map(({ id, t, side, price, qty }) => ({
      id: String(id), t: Number(t), side, price: Number(price), usd: Number(price) * Number(qty),
      ex: market.ex, sym: market.sym,
    }));
    return snapshot(source, market.sym, orders(found));
  } catch {
    return missing('unavailable', source);
  }
}

function named(exchanges: readonly string[], separator: string): string {
  return exchanges.map((id) => NAMES[id] ?? id).join(separator);
}

/** The trades behind an average: those of every exchange that makes it and publishes a list. */
export async function aggregateTrades(
  sym: string, ask: (market: EventMarket) => Promise<EventSeries>,
): Promise<EventSeries> {
  const pair = /^[A-Z0-9]+USDT$/i.test(sym) ? sym.toUpperCase() : null;
  if (!pair) return missing('unsupported');
  const quote = await ex.listings(AVERAGE, pair).catch(() => null);
  if (!quote) return missing('unavailable');

  const unlisted = quote.failures.filter(listsTrades);
  const asked = quote.listings.filter(
    (listing, index, all) =>
      listing.included &&
      listsTrades(listing.ex) &&
      all.findIndex((other) => other.ex === listing.ex) === index &&
      aggregateSymbol(listing.ex, listing.sym) === pair,
  );
  if (asked.length === 0) {
    return { ...missing(unlisted.length > 0 ? 'unavailable' : 'unsupported'), failedSources: unlisted };
  }
  const answers = await Promise.all(asked.map(async (listing) => ({ id: listing.ex, series: await ask(listing) })));
  const good = answers.filter(({ series }) => series.state === 'partial');
  const sources = good.map(({ id }) => id);
  const failedSources = [...unlisted, ...answers.filter((answer) => !good.includes(answer)).map(({ id }) => id)];
  return {
    ...snapshot(
      sources.length > 0 ? `${named(sources, ' + ')} · spot` : '',
      sym,
      good.flatMap(({ series }) => series.events),
    ),
    state: sources.length > 0 ? 'partial' : 'unavailable',
    complete: false,
    from: null,
    to: null,
    sources,
    failedSources,
    message: failedSources.length > 0 ? T('Недоступные источники: {sources}', { sources: named(failedSources, ', ') }) : '',
  };
}
