import type { ExchangeId } from '../exchanges';
import type { ExchangeAdapter, FetchJson } from './adapter';
import { binance } from './binance';
import { bingx } from './bingx';
import { bitget } from './bitget';
import { bybit } from './bybit';
import { gate } from './gate';
import { htx } from './htx';
import { kucoin } from './kucoin';
import { mexc } from './mexc';
import { okx } from './okx';

/** Creates the adapters of all nine exchanges. The page and the server each pass their own function for requests. */
export function createExchangeAdapters(ask: FetchJson): Readonly<Record<ExchangeId, ExchangeAdapter>> {
  return {
    mexc: mexc(ask),
    binance: binance(ask),
    bybit: bybit(ask),
    bitget: bitget(ask),
    okx: okx(ask),
    bingx: bingx(ask),
    kucoin: kucoin(ask),
    gate: gate(ask),
    htx: htx(ask),
  };
}
