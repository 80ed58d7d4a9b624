import type { ExchangeId } from '../exchanges';
import type { ExchangeAdapter, FetchJson } from './adapter';
import { createBinanceAdapter } from './binance';
import { createBingxAdapter } from './bingx';
import { createBitgetAdapter } from './bitget';
import { createBybitAdapter } from './bybit';
import { createGateAdapter } from './gate';
import { createHtxAdapter } from './htx';
import { createKucoinAdapter } from './kucoin';
import { createMexcAdapter } from './mexc';
import { createOkxAdapter } from './okx';

/** Creates the adapters of all nine exchanges. The page and the server each pass their own function for requests. */
export function createExchangeAdapters(fetchJson: FetchJson): Readonly<Record<ExchangeId, ExchangeAdapter>> {
  return {
    mexc: createMexcAdapter(fetchJson),
    binance: createBinanceAdapter(fetchJson),
    bybit: createBybitAdapter(fetchJson),
    bitget: createBitgetAdapter(fetchJson),
    okx: createOkxAdapter(fetchJson),
    bingx: createBingxAdapter(fetchJson),
    kucoin: createKucoinAdapter(fetchJson),
    gate: createGateAdapter(fetchJson),
    htx: createHtxAdapter(fetchJson),
  };
}
