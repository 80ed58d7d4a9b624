/** Finds out whether a post is about a coin. */
import type { FeedItem } from './records';

// Not translated: other names of coins, which users write in posts.
const COIN_NAMES: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    BTC: ['Bitcoin', 'биткоин', 'биткойн'],
    ETH: ['Ethereum', 'эфириум', 'эфир'],
    SOL: ['Solana', 'солана'],
    XRP: ['Ripple', 'рипл'],
    BNB: ['Binance Coin'],
    DOGE: ['Dogecoin', 'догикоин', 'доджкоин'],
    ADA: ['Cardano', 'кардано'],
    TON: ['Toncoin', 'тонкоин'],
    TRX: ['Tron', 'трон'],
    LTC: ['Litecoin', 'лайткоин'],
    LINK: ['Chainlink', 'чейнлинк'],
    AVAX: ['Avalanche'],
    DOT: ['Polkadot', 'полкадот'],
    SHIB: ['Shiba Inu'],
    XMR: ['Monero', 'монеро'],
    XLM: ['Stellar'],
    BCH: ['Bitcoin Cash'],
    USTC: ['TerraClassicUSD'],
    USDT: ['Tether', 'тезер'],
    USDC: ['USD Coin'],
    HYPE: ['Hyperliquid'],
    XAUT: ['Tether Gold', 'золото'],
    PAXG: ['PAX Gold', 'золото'],
    SPX: ['S&P 500'],
    NDX: ['Nasdaq'],
    DXY: ['индекс доллара', 'доллар'],
  }),
);

export const MAX_SEARCH_TERMS = 8;

export interface CoinSearchTerms {
  sym: string;
  /** The coin's ticker, followed by its names. */
  words: readonly string[];
}

const removeQuoteCurrency = (symbol: string): string => symbol.toUpperCase().replace(/[-_]?USDT?$/, '');

/**
 * Returns the ticker of the coin in a chart's symbol, for example "BTC" for "btcusdt" and "BTC-USD". The symbol "USDT"
 * is itself a ticker and stays as it is.
 */
function getTicker(symbol: string): string {
  return removeQuoteCurrency(symbol) || symbol.toUpperCase();
}

/** Returns the search terms for a chart's instrument, or null if the chart has no instrument. */
export function getCoinSearchTerms(coin: { sym: string; name?: string } | null | undefined): CoinSearchTerms | null {
  if (!coin?.sym) return null;
  const [sym, name] = [getTicker(coin.sym), coin.name ?? ''];
  const words = [sym, ...(COIN_NAMES.get(sym) ?? [])];
  if (/^[^,]{4,30}$/.test(name) && !words.includes(name)) words.push(name);
  return { sym, words: words.slice(0, MAX_SEARCH_TERMS) };
}

type SearchableItem = Pick<FeedItem, 'title' | 'text' | 'symbols'>;

const WORD_SEPARATOR = /[^A-Za-zА-Яа-яЁё0-9]/.source;
const WORD_SEPARATOR_PATTERN = new RegExp(WORD_SEPARATOR);
const TICKER_PATTERN = /^[A-Z0-9]{2,12}$/;

/**
 * Splits search terms into tickers, which must match a whole word, and names in lower case, which must match the
 * beginning of a word. Names of fewer than four letters are left out.
 */
export function splitIntoTickersAndNameStems({ words }: Pick<CoinSearchTerms, 'words'>): {
  tickers: string[];
  names: string[];
} {
  const tickers = words.filter((word) => TICKER_PATTERN.test(word));
  // A vowel or "й" at the end of a Russian name is removed, so that other grammatical cases of the name match, too.
  const names = words
    .filter((word) => word.length >= 4 && !tickers.includes(word))
    .map((word) => word.toLowerCase().replace(/[аеёиоуыэюяй]$/, ''));
  return { tickers, names };
}

/**
 * Returns the words in a post's title and text that have the form of a ticker, and the tickers in its `symbols`,
 * without duplicates. Only the form is checked, so other words in capitals and numbers are returned too.
 */
export function extractTickers({ title, text, symbols }: SearchableItem): string[] {
  const written = `${title ?? ''} ${text ?? ''}`
    .split(new RegExp(WORD_SEPARATOR))
    .filter((word) => TICKER_PATTERN.test(word));
  return [...new Set([...written, ...(symbols ?? []).map((symbol) => removeQuoteCurrency(String(symbol)))])];
}

/**
 * Returns a function that checks a post as `isAboutCoin` does. This is faster for many posts, because the search terms
 * are prepared only once.
 */
export function createCoinMatcher({ sym, words }: CoinSearchTerms): (item: SearchableItem) => boolean {
  const { tickers, names } = splitIntoTickersAndNameStems({ words });
  const ticker = tickers.length > 0 ? new RegExp(`${WORD_SEPARATOR}(?:${tickers.join('|')})${WORD_SEPARATOR}`) : null;
  return ({ title, text, symbols }) => {
    if (symbols?.some((symbol) => removeQuoteCurrency(String(symbol)) === sym)) return true;
    const whole = ` ${title ?? ''} ${text ?? ''} `;
    if (ticker?.test(whole)) return true;
    const lower = whole.toLowerCase();
    const startsWord = (name: string): boolean =>
      lower
        .split(name)
        .slice(0, -1)
        .some((before) => WORD_SEPARATOR_PATTERN.test(before.slice(-1)));
    return names.some(startsWord);
  };
}

export function isAboutCoin(item: SearchableItem, coin: CoinSearchTerms): boolean {
  return createCoinMatcher(coin)(item);
}
