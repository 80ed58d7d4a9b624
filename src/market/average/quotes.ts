/** The price now of any market: an exchange's own, or the average from the server, else from the device. */
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import type { AverageQuote, PricedAverage } from './average';
import { fetchDeviceAverage } from './device-average';
import { aggregateSymbol, AVERAGE_EXCHANGE, key, parse } from '../exchanges/exchanges';
import { fetchExchangePrice, fetchExchangeTicker } from '../exchanges/one-exchange';
import { prefetch, isMissingOnServer, getServerAverage, srvOn } from './server-average';
import type { MarketKey } from '../types';
import { listings, type UnsupportedPair } from './average-pairs';

export interface Ticker24 {
  /** The key that was asked. */
  sym: string;
  p: number;
  open: number | null;
  /** A fraction. */
  ch24: number | null;
}

async function liveAverage(pair: string): Promise<PricedAverage> {
  if (srvOn() && !isMissingOnServer(pair)) {
    const quote = getServerAverage(pair) ?? (await prefetch([key(AVERAGE_EXCHANGE, pair)]), getServerAverage(pair));
    if (quote) return quote;
  }
  // The exchanges would be asked through the same server, eight questions in place of one.
  if (net.isCrowded() && QZ.server?.hasAvg()) throw new Error(T('Нет доступных сопоставимых котировок'));
  return fetchDeviceAverage(pair, Object.hasOwn(QZ.ex?.hot ?? {}, pair));
}

export async function price(marketKey: MarketKey): Promise<number> {
  const market = parse(marketKey);
  return market.ex === AVERAGE_EXCHANGE ? (await liveAverage(market.sym)).p : fetchExchangePrice(market);
}

/** Of the average, the whole average quote. */
export async function ticker24(marketKey: MarketKey): Promise<Ticker24 & Partial<AverageQuote>> {
  const market = parse(marketKey);
  if (market.ex === AVERAGE_EXCHANGE) return { ...(await liveAverage(market.sym)), sym: marketKey };
  const { p, open, ch24 } = await fetchExchangeTicker(market);
  return { sym: marketKey, p, open, ch24: ch24 ?? (open ? p / open - 1 : null) };
}

/** Where a pair trades now, with prices. */
export async function venues(pair: string): Promise<AverageQuote | UnsupportedPair> {
  try {
    return await liveAverage(pair);
  } catch {
    return listings(AVERAGE_EXCHANGE, pair);
  }
}

/** The same for an instrument of any exchange. */
export async function where(source: string, symbol: string): Promise<AverageQuote | UnsupportedPair> {
  const pair = aggregateSymbol(source, symbol);
  return pair ? venues(pair) : listings(source, symbol);
}
