/** TradingView's logo ids of companies whose shares are also traded as tokens, by ticker. */
const COMPANY_LOGO_IDS = new Map(
  Object.entries({
    HOOD: 'robinhood',
    PLTR: 'palantir',
    AVGO: 'broadcom',
    ORCL: 'oracle',
    CRM: 'salesforce',
    ADBE: 'adobe',
    UBER: 'uber',
    SHOP: 'shopify',
    PYPL: 'paypal',
    JPM: 'jpmorgan-chase',
    V: 'visa',
    MA: 'mastercard',
    WMT: 'walmart',
    KO: 'coca-cola',
    PEP: 'pepsico',
    MCD: 'mcdonalds',
    DIS: 'walt-disney',
    NKE: 'nike',
    BABA: 'alibaba',
    TSM: 'taiwan-semiconductor',
    ASML: 'asml',
    ARM: 'arm',
    MU: 'micron-technology',
    QCOM: 'qualcomm',
    IBM: 'international-bus-mach',
    GME: 'gamestop',
    RBLX: 'roblox',
    SOFI: 'sofi',
    MARA: 'marathon-digital',
    RIOT: 'riot-blockchain',
    LLY: 'eli-lilly',
    UNH: 'unitedhealth',
    XOM: 'exxon',
    CVX: 'chevron',
    BA: 'boeing',
    COIN: 'coinbase',
    MSTR: 'microstrategy',
    NVDA: 'nvidia',
    TSLA: 'tesla',
    AAPL: 'apple',
    MSFT: 'microsoft',
    AMZN: 'amazon',
    GOOGL: 'alphabet',
    GOOG: 'alphabet',
    META: 'meta-platforms',
    NFLX: 'netflix',
    AMD: 'advanced-micro-devices',
    INTC: 'intel',
  }),
);

export function getCompanyLogoId(stockTicker: string): string | undefined {
  return COMPANY_LOGO_IDS.get(stockTicker);
}

/** Whether a ticker is a tokenized share in the exchanges' notation, such as "NVDAon". */
export function isStockToken(ticker: string | null | undefined): boolean {
  return /^[A-Z]{1,6}on$/.test(ticker ?? '');
}

/**
 * The ticker of the company behind a tokenized share: "NVDAon", "XNVDA" and "NVDAX" all give "NVDA". Null if the
 * company isn't in `COMPANY_LOGO_IDS`.
 */
export function getStockOfToken(token: string | null | undefined): string | null {
  const name = (token ?? '').toUpperCase();
  const candidates = [
    name.length > 3 ? /^(.+)ON$/.exec(name)?.[1] : undefined,
    /^X([A-Z]{1,5})$/.exec(name)?.[1],
    /^([A-Z]{1,5})X$/.exec(name)?.[1],
  ];
  return candidates.find((ticker) => ticker !== undefined && COMPANY_LOGO_IDS.has(ticker)) ?? null;
}

/**
 * The ticker of the company behind a tokenized share; null for any other ticker. Unlike `getStockOfToken`, this
 * function also accepts "ABCon" for companies that aren't in `COMPANY_LOGO_IDS`.
 */
export function getUnderlyingStockTicker(ticker: string | null | undefined): string | null {
  return ticker && isStockToken(ticker) ? ticker.slice(0, -2) : getStockOfToken(ticker);
}
