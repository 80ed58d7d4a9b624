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

/** All nine exchanges over one transport: the page's router or the server's own client. */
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
