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
export function createExchangeAdapters(fetchJson: FetchJson): Readonly<Record<ExchangeId, ExchangeAdapter>> {
  return {
    mexc: mexc(fetchJson),
    binance: binance(fetchJson),
    bybit: bybit(fetchJson),
    bitget: bitget(fetchJson),
    okx: okx(fetchJson),
    bingx: bingx(fetchJson),
    kucoin: kucoin(fetchJson),
    gate: gate(fetchJson),
    htx: htx(fetchJson),
  };
}
