/**
 * Gets market data for the diary's calculations from the running app: the prices of bitcoin and USDC, the keys for
 * looking up other prices, and whether a data source is a crypto exchange.
 */
import { QZ } from '../../foundation/qz';

/**
 * The current market prices that the diary's calculations need. They are passed as an argument, so that the
 * calculations don't depend on the running app.
 */
export interface BitcoinAndUsdcPrices {
  /** Bitcoin's price in dollars. Null while it isn't known. */
  btc: number | null;
  /** The price of USDC in dollars. Null while it isn't known. */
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

/**
 * The key under which the price of a data source's trading pair is found. For a crypto exchange's pair against USDT,
 * this is the key of the average price of all exchanges. Null while the exchange module isn't loaded.
 */
export function createMarketKey(dataSource: string, symbol: string): string | null {
  return QZ.ex?.marketKey(dataSource, symbol) ?? null;
}

/** Whether a data source is an exchange on which coins can be held. The average of all exchanges isn't one. */
export function isCryptoExchange(dataSource: string): boolean {
  return dataSource !== 'aggregate' && Boolean(QZ.ex?.is(dataSource));
}
