/** Finds coins by their ticker, by their name in any of the app's languages, or by a pair in any spelling. */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { listCoinNames, TICKERS_WITH_NAMES } from './coin-names';
import { isTokenizedShare } from './exchanges';

/**
 * Not translated: letters that Russian, Ukrainian and Belarusian write differently for the same sound, as in "Биткойн"
 * and "Біткоїн".
 */
const SIMILAR_LETTERS = new Map(Object.entries({ й: 'и', ы: 'и', э: 'е' }));

function normalizeLetters(text: string): string {
  const plain = normalizeForSearch(text).replace(/\s+/g, '');
  return plain.replace(/./g, (letter) => SIMILAR_LETTERS.get(letter) ?? letter);
}

const namesByTicker = new Map<string, readonly string[]>();

/**
 * Returns the ticker and the names of a coin. The result is cached, because thousands of coins are compared after each
 * typed character.
 */
function listSearchableNames(ticker: string): readonly string[] {
  const known = namesByTicker.get(ticker);
  if (known) return known;
  const made = [ticker, ...listCoinNames(ticker.toUpperCase())].map(normalizeLetters);
  namesByTicker.set(ticker, made);
  return made;
}

interface ListedCoin {
  base: string;
}

const getTypedCoin = (typed: string): string => typed.trim().split(/[/_-]/)[0] ?? '';

export class CoinSearchQuery {
  /** The typed text without "USDT" at its end, so that "btcusdt", "BTC/USDT" and "btc" find the same coin. */
  private readonly coinQuery: string;
  private readonly fullQuery: string;

  constructor(typed: string) {
    this.fullQuery = normalizeLetters(getTypedCoin(typed));
    this.coinQuery = this.fullQuery.replace(/usdt$/, '');
  }

  /** Whether nothing was typed, or only "USDT". */
  get isEmpty(): boolean {
    return this.coinQuery === '';
  }

  /** The ticker of the well-known coin whose whole ticker or name was typed; undefined if there is none. */
  get knownTicker(): string | undefined {
    return TICKERS_WITH_NAMES.find((ticker) => this.matchesExactly(ticker));
  }

  matchesTicker(ticker: string): boolean {
    return this.findMatchingName(ticker) !== undefined;
  }

  /** Whether the typed text is the coin's whole ticker or name. */
  matchesExactly(ticker: string): boolean {
    return listSearchableNames(ticker).includes(this.coinQuery);
  }

  /**
   * Compares two search results. Exact matches come first, including the tokenised share of a typed ticker, then
   * shorter tickers, then shorter names.
   */
  readonly compareByRelevance = (a: ListedCoin, b: ListedCoin): number =>
    this.rankExactMatch(a) - this.rankExactMatch(b) ||
    a.base.length - b.base.length ||
    this.getMatchLength(a) - this.getMatchLength(b);

  private rankExactMatch({ base }: ListedCoin): number {
    const isNamed = this.matchesExactly(base) || (isTokenizedShare(base) && this.matchesExactly(base.slice(0, -2)));
    return isNamed ? 0 : 1;
  }

  private getMatchLength({ base }: ListedCoin): number {
    return this.findMatchingName(base)?.length ?? 0;
  }

  private findMatchingName(ticker: string): string | undefined {
    if (this.isEmpty) return undefined;
    const own = listSearchableNames(ticker);
    return own.find((word) => word.startsWith(this.coinQuery)) ?? own.find((word) => `${word}usd` === this.fullQuery);
  }
}

/**
 * Returns the ticker of the coin that the user has typed. If the text isn't the name or ticker of a well-known coin,
 * its letters and digits are taken as the ticker. The result is empty if no coin was typed, or only "USDT".
 */
export function getTickerOfTypedCoin(typed: string): string {
  const plain = typed
    .toUpperCase()
    // This removes the second currency of a pair, which has three letters or more. Other separators are typing errors,
    // which the next line removes.
    .replace(/[/_-]\s*[A-Z]{3,}\s*$/, '')
    .replace(/[^A-Z0-9]/g, '');
  return new CoinSearchQuery(typed).knownTicker ?? plain.replace(/USDT$/, '');
}
