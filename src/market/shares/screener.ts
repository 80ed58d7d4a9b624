/**
 * The contents of the requests to TradingView's screener. The app's server uses this file too: it recognises these
 * requests and combines those of all clients.
 */
export const TRADINGVIEW_URL = 'https://www.tradingview.com';

/** The headers that TradingView's own site sends. */
export const TRADINGVIEW_HEADERS = { Origin: TRADINGVIEW_URL, Referer: `${TRADINGVIEW_URL}/` };
export const TRADINGVIEW_FORM_HEADERS = {
  ...TRADINGVIEW_HEADERS,
  'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8',
};

/** The screener of shares and funds from all countries. Other instruments are found in `SCREENER_MARKETS`. */
export const GLOBAL_SCREENER = 'global';
export const SCREENER_MARKETS = [
  'america',
  'cfd',
  'forex',
  'crypto',
  'russia',
  'futures',
  'bonds',
  'economics2',
] as const;

const COLUMNS = ['close', 'change', 'change_abs', 'description', 'currency', 'type', 'high', 'low', 'open'] as const;

export function createScreenerRequestBody(tickers: readonly string[]) {
  return { symbols: { tickers, query: { types: [] } }, columns: COLUMNS };
}
