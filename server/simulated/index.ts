/**
 * The simulated market, for tests and for work without an internet connection. It responds to the requests to outside
 * data sources in their own formats, so the app and the rest of the server work as with the real ones.
 */
import { DIRECT_HOSTS, DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import type { LiquidationFeeds } from '../liquidations/liquidation-recorder';
import { isKnownDataSourceUrl } from '../data-sources/index';
import type { DataSourceFetcher } from '../data-sources/source';
import * as banks from './banks';
import { binance } from './exchanges/binance';
import { bingx } from './exchanges/bingx';
import { bitget } from './exchanges/bitget';
import { bybit } from './exchanges/bybit';
import { coinGecko, coinMarketCap, fearAndGreedSite } from './documents/coin-sites';
import { etfFlowSite } from './documents/funds';
import { blockExplorer } from './documents/mining';
import { mexcEarnSite } from './exchanges/earn';
import { exchangerAggregator } from './exchangers';
import type { SimulatedService } from './service';
import { withFuturesContractList } from './futures/contracts';
import { generatePastLiquidationBatches } from './futures/liquidations';
import { connectSimulatedStream } from './futures/streams';
import { gate } from './exchanges/gate';
import { htx } from './exchanges/htx';
import { kucoin } from './exchanges/kucoin';
import { mexc } from './exchanges/mexc';
import { okx } from './exchanges/okx';
import { tradingViewLogos, tradingViewScreener, tradingViewSearch } from './tradingview';
import { yahoo } from './yahoo';

const SERVICES: Readonly<Record<string, SimulatedService | undefined>> = {
  [DATA_SOURCE_HOSTS.mexc]: mexc,
  [DATA_SOURCE_HOSTS.binance]: binance,
  [DATA_SOURCE_HOSTS.bybit]: withFuturesContractList(bybit),
  [DATA_SOURCE_HOSTS.bitget]: bitget,
  [DATA_SOURCE_HOSTS.okx]: withFuturesContractList(okx),
  [DATA_SOURCE_HOSTS.bingx]: bingx,
  [DATA_SOURCE_HOSTS.kucoin]: kucoin,
  [DATA_SOURCE_HOSTS.gate]: withFuturesContractList(gate),
  [DATA_SOURCE_HOSTS.htx]: htx,
  [DATA_SOURCE_HOSTS.mexcSite]: mexcEarnSite,
  [DATA_SOURCE_HOSTS.yahoo]: yahoo,
  [DATA_SOURCE_HOSTS.yahoo2]: yahoo,
  [DATA_SOURCE_HOSTS.tvSearch]: tradingViewSearch,
  [DATA_SOURCE_HOSTS.tvScan]: tradingViewScreener,
  [DATA_SOURCE_HOSTS.tvLogo]: tradingViewLogos,
  'api.coingecko.com': coinGecko,
  'api.coinmarketcap.com': coinMarketCap,
  'api.alternative.me': fearAndGreedSite,
  'farside.co.uk': etfFlowSite,
  'mempool.space': blockExplorer,
  'api.bestchange.ru': exchangerAggregator,
  // The services of the banks have the same names as their entries in `DATA_SOURCE_HOSTS`.
  ...Object.fromEntries(
    Object.entries(banks).map(([name, service]) => [DATA_SOURCE_HOSTS[name as keyof typeof banks], service]),
  ),
};

/**
 * The Central Bank of Azerbaijan. Requests to this host never get a response, which shows how the app handles timeouts.
 */
const UNRESPONSIVE_HOST: string = DATA_SOURCE_HOSTS.cbar;

/**
 * Whether the relay may send a request to this address while it uses the simulated market. Allowed are the addresses of
 * the known data sources, and those of CoinGecko, which the app otherwise contacts directly.
 */
export function isSimulatedUrl(address: string): boolean {
  return isKnownDataSourceUrl(address) || address.startsWith(`https://${DIRECT_HOSTS.gecko}/`);
}

export function createSimulatedMarket(clock: () => number = Date.now): DataSourceFetcher {
  return async ({ url, headers, body }) => {
    const { hostname, pathname, searchParams } = new URL(url);
    if (hostname === UNRESPONSIVE_HOST) return new Promise(() => {});
    const answer = SERVICES[hostname]?.({
      path: pathname,
      query: searchParams,
      body: body ?? '',
      headers,
      now: clock(),
    });
    if (!answer) return { status: 404, type: 'text/plain', body: Buffer.from('Not found') };
    return { ...answer, body: Buffer.from(answer.body) };
  };
}

export const simulatedLiquidationFeeds: LiquidationFeeds = {
  source: createSimulatedMarket(),
  connect: connectSimulatedStream,
  loadMissed: generatePastLiquidationBatches,
};
