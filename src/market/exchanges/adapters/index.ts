import { EXCHANGE_LIST, type ExchangeId } from '../exchanges';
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
import { supportRenamedCoins } from './support-renamed-coins';

const CREATE_ADAPTER: Readonly<Record<ExchangeId, (fetchJson: FetchJson) => ExchangeAdapter>> = {
  mexc: createMexcAdapter,
  binance: createBinanceAdapter,
  bybit: createBybitAdapter,
  bitget: createBitgetAdapter,
  okx: createOkxAdapter,
  bingx: createBingxAdapter,
  kucoin: createKucoinAdapter,
  gate: createGateAdapter,
  htx: createHtxAdapter,
};

/** Creates the adapters of all nine exchanges. The page and the server each pass their own function for requests. */
export function createExchangeAdapters(fetchJson: FetchJson): Readonly<Record<ExchangeId, ExchangeAdapter>> {
  return Object.fromEntries(
    EXCHANGE_LIST.map(([id]) => [id, supportRenamedCoins(id, CREATE_ADAPTER[id](fetchJson))]),
  ) as Record<ExchangeId, ExchangeAdapter>;
}
