/** Finds coins by what people type: a ticker, a name in any of the app's languages, a pair however it is written. */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { listCoinNames, NAMED_COINS } from './coin-names';
import { isTokenizedShare } from './exchanges';

/** As written: letters that Russian, Ukrainian and Belarusian use for one sound, as in "Биткойн" and "Біткоїн". */
const ALIKE = new Map(Object.entries({ й: 'и', ы: 'и', э: 'е' }));

function lettersOf(text: string): string {
  const plain = normalizeForSearch(text).replace(/\s+/g, '');
  return plain.replace(/./g, (letter) => ALIKE.get(letter) ?? letter);
}

const words = new Map<string, readonly string[]>();

/** The ticker first. Thousands of coins are asked at every letter typed. */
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
  /** Without the dollar that a pair ends in: "btcusdt", "BTC/USDT" and "btc" ask for the same. */
  private readonly asked: string;
  private readonly whole: string;

  constructor(typed: string) {
    this.whole = lettersOf(coinOfPair(typed));
    this.asked = this.whole.replace(/usdt$/, '');
  }

  /** Nothing was typed, or only what every pair ends in. */
  get isEmpty(): boolean {
    return this.asked === '';
  }

  /** The well-known coin that was named. */
  get known(): string | undefined {
    return NAMED_COINS.find((ticker) => this.names(ticker));
  }

  matchesTicker(ticker: string): boolean {
    return this.wordOf(ticker) !== undefined;
  }

  /** Whether this is the coin's whole ticker or name. */
  names(ticker: string): boolean {
    return wordsFor(ticker).includes(this.asked);
  }

  /** What was named comes first, as a coin or as a share's token; then the shorter tickers, and of these the shorter names. */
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

/** The ticker of the coin that somebody types into a field, also by its name; empty for what can't be one. */
export function parseTickerInput(typed: string): string {
  const plain = typed
    .toUpperCase()
    // The money of a pair has three letters or more; other signs are slips.
    .replace(/[/_-]\s*[A-Z]{3,}\s*$/, '')
    .replace(/[^A-Z0-9]/g, '');
  return new CoinSearch(typed).known ?? plain.replace(/USDT$/, '');
}
