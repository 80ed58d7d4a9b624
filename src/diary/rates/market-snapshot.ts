import { QZ } from '../../foundation/qz';

/** What the calculations ask of the market at this moment. All that the higher folders know comes in through this file. */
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

/** The key under which a pair of a source is quoted. */
export function marketKey(source: string, symbol: string): string | null {
  return QZ.ex?.marketKey(source, symbol) ?? null;
}

/** An exchange that coins can lie on; the average of all is none. */
export function isExchange(source: string): boolean {
  return source !== 'aggregate' && Boolean(QZ.ex?.is(source));
}
