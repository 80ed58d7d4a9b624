import { QZ } from '../foundation/qz';

/** What the calculations ask of the market at this moment; all of it comes from the app shell. */
export interface MarketNow {
  /** Bitcoin's dollar price. */
  btc: number | null;
  /** The dollar price of USDC. */
  usdc: number | null;
}

export const NO_MARKET: MarketNow = { btc: null, usdc: null };

export function marketNow(): MarketNow {
  const { app } = QZ;
  if (!app) return NO_MARKET;
  return {
    btc: app.live?.btcPx || null,
    usdc: app.quotes?.['USDCUSDT']?.p || app.prices?.['USDC']?.p || null,
  };
}
