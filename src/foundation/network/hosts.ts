/**
 * The host names of the data sources that can be reached through the app server's relay. The relay accepts no others.
 */
export const DATA_SOURCE_HOSTS = {
  mexc: 'api.mexc.com',
  binance: 'api.binance.com',
  bybit: 'api.bybit.com',
  bitget: 'api.bitget.com',
  okx: 'www.okx.com',
  bingx: 'open-api.bingx.com',
  kucoin: 'api.kucoin.com',
  gate: 'api.gateio.ws',
  htx: 'api.huobi.pro',
  mexcSite: 'www.mexc.com',
  yahoo: 'query1.finance.yahoo.com',
  yahoo2: 'query2.finance.yahoo.com',
  cbr: 'www.cbr.ru',
  cbrMirror: 'www.cbr-xml-daily.ru',
  nbrb: 'api.nbrb.by',
  nbk: 'nationalbank.kz',
  nbu: 'bank.gov.ua',
  cbu: 'cbu.uz',
  nbkr: 'www.nbkr.kg',
  nbt: 'www.nbt.tj',
  cba: 'api.cba.am',
  cbar: 'www.cbar.az',
  nbg: 'nbg.gov.ge',
  bnm: 'www.bnm.md',
  nbp: 'api.nbp.pl',
  cnb: 'www.cnb.cz',
  tcmb: 'www.tcmb.gov.tr',
  ecb: 'www.ecb.europa.eu',
  tvSearch: 'symbol-search.tradingview.com',
  tvScan: 'scanner.tradingview.com',
  tvLogo: 's3-symbol-logo.tradingview.com',
} as const;

/** The host names of data sources that are never requested through the app server's relay. */
export const DIRECT_HOSTS = {
  fearAndGreed: 'api.alternative.me',
  cmc: 'api.coinmarketcap.com',
  cmcCoins: 's2.coinmarketcap.com',
  cmcLines: 's3.coinmarketcap.com',
  gecko: 'api.coingecko.com',
} as const;

const RELAYABLE_HOSTS: ReadonlySet<string> = new Set(Object.values(DATA_SOURCE_HOSTS));

/** Whether the server simulates all data sources with made-up prices. Then no real source may be requested. */
export function isSimulatedMarket(): boolean {
  return (globalThis as { QZ_MADE_UP?: boolean }).QZ_MADE_UP === true;
}

/** Whether the app server's relay accepts this URL. */
export function canRequestThroughRelay(url: string): boolean {
  const host = /^https:\/\/([^/?#]+)\//.exec(url)?.[1];
  return host !== undefined && RELAYABLE_HOSTS.has(host);
}
