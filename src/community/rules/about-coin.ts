/** Whether a record speaks of a coin. */
import type { FeedItem } from './records';

// As written: what a text may call a coin, besides its ticker.
const NAMES: ReadonlyMap<string, readonly string[]> = new Map(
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
  /** The symbol first. */
  words: readonly string[];
}

const withoutDollar = (symbol: string): string => symbol.toUpperCase().replace(/[-_]?USDT?$/, '');

/** "BTC" of "btcusdt" and of "BTC-USD"; "USDT" stays itself. */
function coinSymbol(symbol: string): string {
  return withoutDollar(symbol) || symbol.toUpperCase();
}

/** The words for the coin of a chart; null without one. */
export function getCoinSearchTerms(coin: { sym: string; name?: string } | null | undefined): CoinSearchTerms | null {
  if (!coin?.sym) return null;
  const [sym, name] = [coinSymbol(coin.sym), coin.name ?? ''];
  const words = [sym, ...(NAMES.get(sym) ?? [])];
  if (/^[^,]{4,30}$/.test(name) && !words.includes(name)) words.push(name);
  return { sym, words: words.slice(0, MAX_SEARCH_TERMS) };
}

type Spoken = Pick<FeedItem, 'title' | 'text' | 'symbols'>;

const APART = /[^A-Za-zА-Яа-яЁё0-9]/.source;
const TICKER = /^[A-Z0-9]{2,12}$/;

/** What is looked for: tickers, which stand as words of their own, and the small letters of names. */
export function splitSearchTerms({ words }: Pick<CoinSearchTerms, 'words'>): { tickers: string[]; names: string[] } {
  const tickers = words.filter((word) => TICKER.test(word));
  // A Russian word loses its last vowel, so that it is found in every case.
  const names = words
    .filter((word) => word.length >= 4 && !tickers.includes(word))
    .map((word) => word.toLowerCase().replace(/[аеёиоуыэюяй]$/, ''));
  return { tickers, names };
}

/** Every ticker by which a record can be found. */
export function extractTickers({ title, text, symbols }: Spoken): string[] {
  const written = `${title ?? ''} ${text ?? ''}`.split(new RegExp(APART)).filter((word) => TICKER.test(word));
  return [...new Set([...written, ...(symbols ?? []).map((symbol) => withoutDollar(String(symbol)))])];
}

/** `aboutCoin` for many records: the words are read once. */
export function createCoinMatcher({ sym, words }: CoinSearchTerms): (item: Spoken) => boolean {
  const { tickers, names } = splitSearchTerms({ words });
  const ticker = tickers.length > 0 ? new RegExp(`${APART}(?:${tickers.join('|')})${APART}`) : null;
  return ({ title, text, symbols }) => {
    if (symbols?.some((symbol) => withoutDollar(String(symbol)) === sym)) return true;
    const whole = ` ${title ?? ''} ${text ?? ''} `;
    if (ticker?.test(whole)) return true;
    const lower = whole.toLowerCase();
    return names.some((name) => lower.includes(name));
  };
}

export function aboutCoin(item: Spoken, coin: CoinSearchTerms): boolean {
  return createCoinMatcher(coin)(item);
}
