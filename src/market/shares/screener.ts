/** How the app asks TradingView's screener. The server knows the question when it sees it, and answers all pages' together. */
export const TRADINGVIEW_URL = 'https://www.tradingview.com';

/** As the site itself asks. */
export const TRADINGVIEW_HEADERS = { Origin: TRADINGVIEW_URL, Referer: `${TRADINGVIEW_URL}/` };
export const TRADINGVIEW_FORM_HEADERS = {
  ...TRADINGVIEW_HEADERS,
  'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8',
};

/** It knows shares and funds from everywhere; what else there is, one of the others does. */
export const GLOBAL_SCREENER = 'global';
export const MARKETS = ['america', 'cfd', 'forex', 'crypto', 'russia', 'futures', 'bonds', 'economics2'] as const;

const COLUMNS = ['close', 'change', 'change_abs', 'description', 'currency', 'type', 'high', 'low', 'open'] as const;

export function buildScreenerQuery(tickers: readonly string[]) {
  return { symbols: { tickers, query: { types: [] } }, columns: COLUMNS };
}
