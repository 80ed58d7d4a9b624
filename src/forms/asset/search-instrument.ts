/** Finds the instrument of an asset: a pair of the exchanges, anything that TradingView knows, a country's money. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { forSearch } from '../../foundation/text/letter-case';
import { ex, type PairEntry } from '../../market/ex';
import { CoinSearch } from '../../market/exchanges/find-coins';
import { tv, type TvFound } from '../../market/shares/tv';
import { type FoundMoney, matchingMoney, namedMoney } from './search-money';
import { errorMessage } from '../../foundation/helpers';

export type Market = 'crypto' | 'listed' | 'money';

export type Found =
  | { kind: 'builtin'; id: string }
  | { kind: 'pair'; pair: PairEntry }
  | { kind: 'listed'; found: TvFound }
  | FoundMoney;

const MOST = 25;
const PAUSE_MS = 350;

export function matchingPairs(pairs: readonly PairEntry[], query: string): PairEntry[] {
  const coins = new CoinSearch(query);
  return pairs.filter(({ base }) => coins.finds(base)).toSorted(coins.order);
}

export class InstrumentSearch {
  query = '';
  /** What the search is doing, or why it has nothing. */
  said: { text: string; failed?: true } | null = null;
  private picked: string | null = null;
  private pairs: PairEntry[] | null = null;
  private listed: TvFound[] | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** `builtins`: the stablecoins that need no quote are offered too. */
  constructor(
    public market: Market,
    private readonly builtins: boolean,
    private readonly changed: () => void,
  ) {}

  choose(market: Market): void {
    this.market = market;
    this.query = '';
    this.picked = null;
    this.pairs = null;
    this.listed = null;
    this.said = null;
    clearTimeout(this.timer);
  }

  /** The field shows what was picked, and the list stays closed until somebody types again. */
  pick(text: string): void {
    this.query = text;
    this.picked = text;
    this.said = null;
    clearTimeout(this.timer);
  }

  type(query: string): void {
    this.query = query;
    this.picked = null;
    if (this.market === 'listed') this.askTradingView();
    else if (this.market === 'crypto' && !new CoinSearch(query).isEmpty && !this.pairs) void this.askExchanges();
  }

  get isOpen(): boolean {
    return this.query !== this.picked;
  }

  results(): Found[] {
    if (!this.isOpen) return [];
    if (this.market === 'money') return matchingMoney(this.query);
    const builtins = this.matchingBuiltins();
    if (this.market === 'listed') {
      const listed = (this.listed ?? []).slice(0, MOST).map((found) => ({ kind: 'listed' as const, found }));
      return [...builtins, ...this.withMoney(listed, ({ found }) => found.symbol)];
    }
    const pairs = matchingPairs(this.pairs ?? [], this.query).filter(
      ({ base }) => builtins.length === 0 || !engine.BUILTIN.some(({ id }) => id === base),
    );
    const found = pairs.slice(0, MOST).map((pair) => ({ kind: 'pair' as const, pair }));
    return [...builtins, ...this.withMoney(found, ({ pair }) => pair.base)];
  }

  /** What bears just this ticker stays first: AMD is a share, and the money of Armenia. Where nothing else fits, any money may. */
  private withMoney<T extends Found>(found: readonly T[], tickerOf: (one: T) => string): Found[] {
    if (!this.builtins) return [...found];
    const wanted = forSearch(this.query.trim());
    const isNamed = (one: T): boolean => forSearch(tickerOf(one)) === wanted;
    const money = this.isAnswered && found.length === 0 ? matchingMoney(this.query) : namedMoney(this.query);
    return [...found.filter(isNamed), ...money, ...found.filter((one) => !isNamed(one))];
  }

  private get isAnswered(): boolean {
    if (this.market === 'money') return true;
    return this.query.trim() !== '' && (this.market === 'listed' ? this.listed : this.pairs) !== null;
  }

  /** Everything that was asked has answered, and nothing fits. */
  get isEmpty(): boolean {
    return this.isOpen && this.isAnswered && !this.said && this.results().length === 0;
  }

  private matchingBuiltins(): Found[] {
    const wanted = forSearch(this.query.trim());
    if (!wanted || !this.builtins) return [];
    return engine.BUILTIN.filter(
      ({ ticker, name }) => forSearch(ticker).startsWith(wanted) || forSearch(name).startsWith(wanted),
    ).map(({ id }) => ({ kind: 'builtin', id }));
  }

  private async askExchanges(): Promise<void> {
    if (this.said && !this.said.failed) return;
    this.say(T('Загрузка инструментов…'));
    const pairs = await ex.symbols('aggregate').catch(() => []);
    if (this.market !== 'crypto') return;
    // No exchange answered: the next letter asks again.
    this.pairs = pairs.length > 0 ? pairs : null;
    this.say(this.pairs ? null : T('Не удалось загрузить инструменты. Символ можно ввести вручную.'), true);
  }

  /** Once for a pause in the typing. */
  private askTradingView(): void {
    clearTimeout(this.timer);
    this.said = null;
    const words = this.query.trim();
    this.listed = words ? this.listed : null;
    if (words) this.timer = setTimeout(() => void this.searchFor(words), PAUSE_MS);
  }

  private async searchFor(words: string): Promise<void> {
    this.say(T('Поиск на TradingView…'));
    const isAsked = (): boolean => this.market === 'listed' && this.isOpen && this.query.trim() === words;
    try {
      const found = await tv.search(words);
      if (!isAsked()) return;
      this.listed = found.filter((one) => !tv.isCrypto(one));
      this.say(null);
    } catch (error) {
      if (!isAsked()) return;
      this.listed = null;
      const e = errorMessage(error);
      this.say(T('TradingView недоступен: {e}. Символ можно ввести вручную.', { e }), true);
    }
  }

  private say(text: string | null, failed?: true): void {
    this.said = text ? { text, failed } : null;
    this.changed();
  }
}
