/**
 * The search index for posts about a coin. It contains every sequence of three characters (trigram) of a post, so it
 * finds all posts with a word, and a few others.
 */
import {
  type CoinSearchTerms,
  splitIntoTickersAndNameStems,
  extractTickers,
} from '../../../src/community/rules/coin-search-terms';

/**
 * Marks a ticker, so that it can be told from the same letters within a word, and so that tickers of two letters can be
 * found.
 */
const markTicker = (ticker: string): string => `|${ticker}|`;
const markFeed = (feed: string): string => `~${feed}~`;

/**
 * Returns the text of a post that goes into the search index. `symbols` has the post's tickers as a JSON array. Null
 * characters are replaced, because they would end the text.
 */
export function buildSearchIndexText({
  feed,
  title,
  text,
  symbols,
}: Record<'feed' | 'title' | 'text' | 'symbols', string>): string {
  const tickers = extractTickers({ title, text, symbols: JSON.parse(symbols) }).map(markTicker);
  return [markFeed(feed), ...tickers, title, text].join(' ').replaceAll('\0', ' ');
}

/**
 * The maximum number of trigrams for all searched words together; further ones are left out. Each trigram makes the
 * search slower, because the index reads all posts that contain it.
 */
const MAX_TRIGRAMS = 60;

/**
 * Returns a search expression with the trigrams of a word. The expression is empty if the word has fewer than three
 * characters.
 */
function buildTrigramQuery(word: string, maxCount: number): string {
  const characters = [...word.replaceAll('\0', ' ')];
  const found = characters.slice(2).map((last, index) => `${characters[index]}${characters[index + 1]}${last}`);
  return [...new Set(found)]
    .slice(0, maxCount)
    .map((trigram) => `"${trigram.replaceAll('"', '""')}"`)
    .join(' AND ');
}

/** Returns a query in the syntax of SQLite's full-text search; null if the terms are too short for it. */
export function buildCoinSearchQuery(feed: string, { sym, words }: CoinSearchTerms): string | null {
  const { tickers, names } = splitIntoTickersAndNameStems({ words });
  const searchedWords = [...new Set([sym, ...tickers])].map(markTicker).concat(names);
  const wordQueries = searchedWords
    .map((word) => buildTrigramQuery(word, MAX_TRIGRAMS / searchedWords.length))
    .filter(Boolean);
  return wordQueries.length > 0
    ? `${buildTrigramQuery(markFeed(feed), MAX_TRIGRAMS)} AND (${wordQueries.map((word) => `(${word})`).join(' OR ')})`
    : null;
}
