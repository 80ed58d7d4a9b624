import { QZ } from '../../foundation/qz';

/**
 * The current market prices that the diary's calculations need. They are passed as an argument, so that the
 * calculations don't depend on the running app.
 */
export interface BitcoinAndUsdcPrices {
  /** Bitcoin's dollar price. */
  btc: number | null;
  /** The dollar price of USDC. */
  usdc: number | null;
}

export const NO_BITCOIN_AND_USDC_PRICES: BitcoinAndUsdcPrices = { btc: null, usdc: null };

export function getBitcoinAndUsdcPrices(): BitcoinAndUsdcPrices {
  const { app } = QZ;
  if (!app) return NO_BITCOIN_AND_USDC_PRICES;
  return {
    btc: app.live?.btcPx || null,
    usdc: app.quotes?.['USDCUSDT']?.p || app.prices?.['USDC']?.p || null,
  };
}

/** The key under which a trading pair of a data source is quoted. Null while the exchange module isn't loaded. */
export function createMarketKey(dataSource: string, symbol: string): string | null {
  return QZ.ex?.marketKey(dataSource, symbol) ?? null;
}

/** Whether a data source is an exchange on which coins can be held. The average of all exchanges isn't one. */
export function isCryptoExchange(dataSource: string): boolean {
  return dataSource !== 'aggregate' && Boolean(QZ.ex?.is(dataSource));
}
