/**
 * A market in this process, for a machine without a connection and for the tests. It answers the requests
 * that the outside services would get, in their own forms, so neither the page nor the rest of the server
 * can tell the difference.
 */
import { HOSTS } from '../../src/foundation/network/hosts';
import type { Source } from '../source';
import * as banks from './banks';
import { binance } from './binance';
import { bingx } from './bingx';
import { bitget } from './bitget';
import { bybit } from './bybit';
import { coinGecko, coinMarketCap, moodIndex } from './documents/coin-sites';
import { flowTable } from './documents/funds';
import { blockExplorer } from './documents/mining';
import { earn } from './earn';
import type { Service } from './form';
import { gate } from './gate';
import { htx } from './htx';
import { kucoin } from './kucoin';
import { mexc } from './mexc';
import { okx } from './okx';
import { pictures, screener, search } from './tradingview';
import { yahoo } from './yahoo';

const SERVICES: Readonly<Record<string, Service | undefined>> = {
  [HOSTS.mexc]: mexc,
  [HOSTS.binance]: binance,
  [HOSTS.bybit]: bybit,
  [HOSTS.bitget]: bitget,
  [HOSTS.okx]: okx,
  [HOSTS.bingx]: bingx,
  [HOSTS.kucoin]: kucoin,
  [HOSTS.gate]: gate,
  [HOSTS.htx]: htx,
  [HOSTS.mexcSite]: earn,
  [HOSTS.yahoo]: yahoo,
  [HOSTS.yahoo2]: yahoo,
  [HOSTS.tvSearch]: search,
  [HOSTS.tvScan]: screener,
  [HOSTS.tvLogo]: pictures,
  'api.coingecko.com': coinGecko,
  'api.coinmarketcap.com': coinMarketCap,
  'api.alternative.me': moodIndex,
  'farside.co.uk': flowTable,
  'mempool.space': blockExplorer,
  // Each bank's answers stand under the name of its host.
  ...Object.fromEntries(Object.entries(banks).map(([name, service]) => [HOSTS[name as keyof typeof banks], service])),
};

export function simulatedMarket(clock: () => number = Date.now): Source {
  return async ({ url, body }) => {
    const { hostname, pathname, searchParams } = new URL(url);
    const answer = SERVICES[hostname]?.({ path: pathname, query: searchParams, body: body ?? '', now: clock() });
    if (!answer) return { status: 404, type: 'text/plain', body: Buffer.from('Not found') };
    return { ...answer, body: Buffer.from(answer.body) };
  };
}
