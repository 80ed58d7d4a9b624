/** Finds coins by their ticker, by their name in any of the app's languages, or by a pair in any spelling. */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { listCoinNames, NAMED_COINS } from './coin-names';
import { isTokenizedShare } from './exchanges';

/**
 * Letters that Russian, Ukrainian and Belarusian write differently for the same sound, as in "Биткойн" and "Біткоїн".
 */
const ALIKE = new Map(Object.entries({ й: 'и', ы: 'и', э: 'е' }));

function lettersOf(text: string): string {
  const plain = normalizeForSearch(text).replace(/\s+/g, '');
  return plain.replace(/./g, (letter) => ALIKE.get(letter) ?? letter);
}

const words = new Map<string, readonly string[]>();

/**
 * Returns the ticker and the names of a coin. The result is cached, because thousands of coins are compared after each
 * typed character.
 */
function wordsFor(ticker: string): readonly string[] {
  const known = words.get(ticker);
  if (known) return known;
  const made = [ticker, ...listCoinNames(ticker.toUpperCase())].map(lettersOf);
  words.set(ticker, made);
  return made;
}

interface Listed {
  base: string;
}

const coinOfPair = (typed: string): string => typed.trim().split(/[/_-]/)[0] ?? '';

export class CoinSearch {
  /** The typed text without "USDT" at its end, so that "btcusdt", "BTC/USDT" and "btc" find the same coin. */
  private readonly asked: string;
  private readonly whole: string;

  constructor(typed: string) {
    this.whole = lettersOf(coinOfPair(typed));
    this.asked = this.whole.replace(/usdt$/, '');
  }

  /** Whether nothing was typed, or only "USDT". */
  get isEmpty(): boolean {
    return this.asked === '';
  }

  /** The ticker of the well-known coin whose whole ticker or name was typed. */
  get known(): string | undefined {
    return NAMED_COINS.find((ticker) => this.names(ticker));
  }

  matchesTicker(ticker: string): boolean {
    return this.wordOf(ticker) !== undefined;
  }

  /** Whether the typed text is the coin's whole ticker or name. */
  names(ticker: string): boolean {
    return wordsFor(ticker).includes(this.asked);
  }

  /**
   * Compares two search results. Exact matches come first, including the tokenised share of a typed ticker, then
   * shorter tickers, then shorter names.
   */
  readonly order = (a: Listed, b: Listed): number =>
    this.place(a) - this.place(b) || a.base.length - b.base.length || this.rest(a) - this.rest(b);

  private place({ base }: Listed): number {
    const isNamed = this.names(base) || (isTokenizedShare(base) && this.names(base.slice(0, -2)));
    return isNamed ? 0 : 1;
  }

  private rest({ base }: Listed): number {
    return this.wordOf(base)?.length ?? 0;
  }

  private wordOf(ticker: string): string | undefined {
    if (this.isEmpty) return undefined;
    const own = wordsFor(ticker);
    return own.find((word) => word.startsWith(this.asked)) ?? own.find((word) => `${word}usd` === this.whole);
  }
}

/** Returns the ticker of a coin that was typed by ticker or name; an empty text when it can't be a ticker. */
export function parseTickerInput(typed: string): string {
  const plain = typed
    .toUpperCase()
    // Removes the second currency of a pair, which has three letters or more. Other separators are typing errors.
    .replace(/[/_-]\s*[A-Z]{3,}\s*$/, '')
    .replace(/[^A-Z0-9]/g, '');
  return new CoinSearch(typed).known ?? plain.replace(/USDT$/, '');
}
