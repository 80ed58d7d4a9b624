/** Requests the latest spot trades from the exchanges. Trades that fill the same order are combined into one. */
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import {
  createEmptyEventSeries,
  normalizeTradesOrLiquidations,
  combineFillsToOrders,
  getDollarPairCoin,
  type EventMarket,
  type EventSeries,
  type RawTradeOrLiquidation,
} from './events';
import { ex } from '../ex';
import { getCommonPairSymbol, AVERAGE_EXCHANGE, EXCHANGE_NAMES, isExchangeId } from '../exchanges/exchanges';
import { getPairSymbolAt } from '../exchanges/renamed-coins';
import { convertTradesToEvents, TRADE_LISTS } from './trade-lists';

const TIMEOUT = 12_000;

function publishesTrades(exchange: string): boolean {
  return Object.hasOwn(TRADE_LISTS, exchange);
}

/**
 * Creates a series from an exchange's latest trades. The period for which the series is complete begins after the
 * oldest trade's millisecond, because the exchange's list may lack other trades of that millisecond.
 */
function createTradeSeries(source: string, sym: string, found: readonly RawTradeOrLiquidation[]): EventSeries {
  const events = normalizeTradesOrLiquidations(found, { from: 0, to: Date.now() + 60_000 });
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

/**
 * Requests the latest trades of a pair from its exchange. Never fails: the `state` of the result is "partial" if the
 * exchange has responded, "unavailable" if the request failed, and "unsupported" if the app can't read the trades of
 * this exchange or pair.
 */
export async function fetchLatestTrades(market: EventMarket): Promise<EventSeries> {
  const list = TRADE_LISTS[market.ex];
  if (!list || !isExchangeId(market.ex) || !getDollarPairCoin(market.sym)) return createEmptyEventSeries('unsupported');
  const source = `${EXCHANGE_NAMES[market.ex]} · spot`;
  try {
    const url = list.url(getPairSymbolAt(market.ex, market.sym));
    const found = convertTradesToEvents(list.read(await net.json(url, TIMEOUT)), market);
    return createTradeSeries(source, market.sym, combineFillsToOrders(found));
  } catch {
    return createEmptyEventSeries('unavailable', source);
  }
}

function joinExchangeNames(exchanges: readonly string[], separator: string): string {
  return exchanges.map((id) => EXCHANGE_NAMES[id] ?? id).join(separator);
}

/**
 * Requests the latest trades for a chart that shows the average of the exchanges. They come from each exchange that is
 * part of the average and whose trades the app can read.
 */
export async function fetchLatestTradesForAverage(
  symbol: string,
  fetchTrades: (market: EventMarket) => Promise<EventSeries>,
): Promise<EventSeries> {
  const pair = /^[A-Z0-9]+USDT$/i.test(symbol) ? symbol.toUpperCase() : null;
  if (!pair) return createEmptyEventSeries('unsupported');
  const quote = await ex.listings(AVERAGE_EXCHANGE, pair).catch(() => null);
  if (!quote) return createEmptyEventSeries('unavailable');

  const unlisted = quote.failures.filter(publishesTrades);
  const asked = quote.listings.filter(
    (listing, index, all) =>
      listing.included &&
      publishesTrades(listing.ex) &&
      all.findIndex((other) => other.ex === listing.ex) === index &&
      getCommonPairSymbol(listing.ex, listing.sym) === pair,
  );
  if (asked.length === 0) {
    return { ...createEmptyEventSeries(unlisted.length > 0 ? 'unavailable' : 'unsupported'), failedSources: unlisted };
  }
  const answers = await Promise.all(
    asked.map(async (listing) => ({ id: listing.ex, series: await fetchTrades(listing) })),
  );
  const good = answers.filter(({ series }) => series.state === 'partial');
  const sources = good.map(({ id }) => id);
  const failedSources = [...unlisted, ...answers.filter((answer) => !good.includes(answer)).map(({ id }) => id)];
  return {
    ...createTradeSeries(
      sources.length > 0 ? `${joinExchangeNames(sources, ' + ')} · spot` : '',
      symbol,
      good.flatMap(({ series }) => series.events),
    ),
    state: sources.length > 0 ? 'partial' : 'unavailable',
    complete: false,
    from: null,
    to: null,
    sources,
    failedSources,
    message:
      failedSources.length > 0
        ? T('Недоступные источники: {sources}', { sources: joinExchangeNames(failedSources, ', ') })
        : '',
  };
}
