/**
 * What posts speak of, so that a search about a coin reads hardly more than it finds. The index knows every three signs
 * that stand side by side in a post, and so leads to every post with a word, and to a few others.
 */
import { type CoinWords, soughtFor, tickersIn } from '../../../src/community/rules/about-coin';
import type { StoredRecord } from './records';

/** Tells a ticker from the same letters within a word, and lets one of two letters be found. */
const marked = (ticker: string): string => `|${ticker}|`;
const feedMark = (feed: string): string => `~${feed}~`;

/** The text that the index is made of. It would end at a zero sign. */
export function spokenIn({
  feed,
  title,
  text,
  symbols,
}: Pick<StoredRecord, 'feed' | 'title' | 'text' | 'symbols'>): string {
  const tickers = tickersIn({ title, text, symbols: JSON.parse(symbols) }).map(marked);
  return [feedMark(feed), ...tickers, title, text].join(' ').replaceAll('\0', ' ');
}

function threes(word: string): string {
  const signs = [...word.replaceAll('\0', ' ')];
  return signs
    .flatMap((_, at) =>
      signs[at + 2]
        ? [
            `"${signs
              .slice(at, at + 3)
              .join('')
              .replaceAll('"', '""')}"`,
          ]
        : [],
    )
    .join(' AND ');
}

/** In the index's own language; null for words of which it knows nothing. */
export function questionAbout(feed: string, { sym, words }: CoinWords): string | null {
  const { tickers, names } = soughtFor({ words });
  const any = [...new Set([sym, ...tickers])].map(marked).concat(names).map(threes).filter(Boolean);
  return any.length > 0 ? `${threes(feedMark(feed))} AND (${any.map((word) => `(${word})`).join(' OR ')})` : null;
}
