import { QZ } from '../../foundation/qz';

/**
 * The market prices that the calculations need at the moment. The calculations get them as an argument, so they don't
 * depend on the running app.
 */
export interface MarketSnapshot {
  /** Bitcoin's dollar price. */
  btc: number | null;
  /** The dollar price of USDC. */
  usdc: number | null;
}

export const EMPTY_MARKET_SNAPSHOT: MarketSnapshot = { btc: null, usdc: null };

export function getMarketSnapshot(): MarketSnapshot {
  const { app } = QZ;
  if (!app) return EMPTY_MARKET_SNAPSHOT;
  return {
    btc: app.live?.btcPx || null,
    usdc: app.quotes?.['USDCUSDT']?.p || app.prices?.['USDC']?.p || null,
  };
}

/** The key under which a trading pair of a data source is quoted. */
export function getMarketPriceKey(dataSource: string, symbol: string): string | null {
  return QZ.ex?.marketKey(dataSource, symbol) ?? null;
}

/** Whether a data source is an exchange on which coins can be held. The average of all exchanges isn't one. */
export function isExchange(dataSource: string): boolean {
  return dataSource !== 'aggregate' && Boolean(QZ.ex?.is(dataSource));
}
