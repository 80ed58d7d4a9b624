/**
 * What posts speak of, so that a search about a coin reads hardly more than it finds. The index knows every three signs
 * that stand side by side in a post, and so leads to every post with a word, and to a few others.
 */
import { type CoinSearchTerms, splitSearchTerms, extractTickers } from '../../../src/community/rules/about-coin';
import type { FeedRecord } from './feed-record-store';

/** Tells a ticker from the same letters within a word, and lets one of two letters be found. */
const marked = (ticker: string): string => `|${ticker}|`;
const feedMark = (feed: string): string => `~${feed}~`;

/** The text that the index is made of. It would end at a zero sign. */
export function buildSearchText({
  feed,
  title,
  text,
  symbols,
}: Pick<FeedRecord, 'feed' | 'title' | 'text' | 'symbols'>): string {
  const tickers = extractTickers({ title, text, symbols: JSON.parse(symbols) }).map(marked);
  return [feedMark(feed), ...tickers, title, text].join(' ').replaceAll('\0', ' ');
}

/** Of all words of a question together. For each the index looks at every post that has it. */
const MOST_THREES = 60;

/** Those of the word that lead to it, at most so many. */
function threes(word: string, most: number): string {
  const signs = [...word.replaceAll('\0', ' ')];
  const found = signs.slice(2).map((last, at) => `${signs[at]}${signs[at + 1]}${last}`);
  return [...new Set(found)]
    .slice(0, most)
    .map((three) => `"${three.replaceAll('"', '""')}"`)
    .join(' AND ');
}

/** In the index's own language; null for words of which it knows nothing. */
export function buildCoinSearchQuery(feed: string, { sym, words }: CoinSearchTerms): string | null {
  const { tickers, names } = splitSearchTerms({ words });
  const sought = [...new Set([sym, ...tickers])].map(marked).concat(names);
  const any = sought.map((word) => threes(word, MOST_THREES / sought.length)).filter(Boolean);
  return any.length > 0
    ? `${threes(feedMark(feed), MOST_THREES)} AND (${any.map((word) => `(${word})`).join(' OR ')})`
    : null;
}
