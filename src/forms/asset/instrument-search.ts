/**
 * The search for an asset's instrument among the pairs of crypto exchanges, TradingView's instruments and national
 * currencies.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { ex, type PairEntry } from '../../market/ex';
import { CoinSearch } from '../../market/exchanges/find-coins';
import { tv, type TvSearchResult } from '../../market/shares/tv';
import { type CurrencyMatch, searchCurrencies, findCurrenciesByName } from './currency-search';
import { errorMessage } from '../../foundation/helpers';

export type InstrumentMarket = 'crypto' | 'listed' | 'money';

export type InstrumentMatch =
  | { kind: 'builtin'; id: string }
  | { kind: 'pair'; pair: PairEntry }
  | { kind: 'listed'; found: TvSearchResult }
  | CurrencyMatch;

const MOST = 25;
const PAUSE_MS = 350;

export function searchPairs(pairs: readonly PairEntry[], query: string): PairEntry[] {
  const coinSearch = new CoinSearch(query);
  return pairs.filter(({ base }) => coinSearch.matchesTicker(base)).toSorted(coinSearch.order);
}

export class InstrumentSearch {
  query = '';
  /** The progress or the error of the search, as shown to the user. */
  statusMessage: { text: string; failed?: true } | null = null;
  private picked: string | null = null;
  private pairs: PairEntry[] | null = null;
  private listed: TvSearchResult[] | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * `includesBuiltins` tells whether the built-in stablecoins, which need no quote, and currencies are offered as well.
   */
  constructor(
    public market: InstrumentMarket,
    private readonly builtins: boolean,
    private readonly changed: () => void,
  ) {}

  choose(market: InstrumentMarket): void {
    this.market = market;
    this.query = '';
    this.picked = null;
    this.pairs = null;
    this.listed = null;
    this.statusMessage = null;
    clearTimeout(this.timer);
  }

  /** Shows the selected result in the search field. The list of results stays closed until the user types again. */
  pick(text: string): void {
    this.query = text;
    this.picked = text;
    this.statusMessage = null;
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

  results(): InstrumentMatch[] {
    if (!this.isOpen) return [];
    if (this.market === 'money') return searchCurrencies(this.query);
    const builtins = this.matchingBuiltins();
    if (this.market === 'listed') {
      const listed = (this.listed ?? []).slice(0, MOST).map((found) => ({ kind: 'listed' as const, found }));
      return [...builtins, ...this.withMoney(listed, ({ found }) => found.symbol)];
    }
    const pairs = searchPairs(this.pairs ?? [], this.query).filter(
      ({ base }) => builtins.length === 0 || !engine.BUILTIN.some(({ id }) => id === base),
    );
    const found = pairs.slice(0, MOST).map((pair) => ({ kind: 'pair' as const, pair }));
    return [...builtins, ...this.withMoney(found, ({ pair }) => pair.base)];
  }

  /**
   * Adds currencies to the results. Results whose ticker equals the query come first: AMD is a share and also the
   * currency of Armenia. If nothing else was found, currencies that match in part are added.
   */
  private withMoney<T extends InstrumentMatch>(found: readonly T[], tickerOf: (one: T) => string): InstrumentMatch[] {
    if (!this.builtins) return [...found];
    const searchedText = normalizeForSearch(this.query.trim());
    const hasSearchedTicker = (one: T): boolean => normalizeForSearch(tickerOf(one)) === searchedText;
    const currencies =
      this.isAnswered && found.length === 0 ? searchCurrencies(this.query) : findCurrenciesByName(this.query);
    return [...found.filter(hasSearchedTicker), ...currencies, ...found.filter((one) => !hasSearchedTicker(one))];
  }

  private get isAnswered(): boolean {
    if (this.market === 'money') return true;
    return this.query.trim() !== '' && (this.market === 'listed' ? this.listed : this.pairs) !== null;
  }

  /** Whether the search is finished and has found nothing. */
  get isEmpty(): boolean {
    return this.isOpen && this.isAnswered && !this.statusMessage && this.results().length === 0;
  }

  private matchingBuiltins(): InstrumentMatch[] {
    const searchedText = normalizeForSearch(this.query.trim());
    if (!searchedText || !this.builtins) return [];
    return engine.BUILTIN.filter(
      ({ ticker, name }) =>
        normalizeForSearch(ticker).startsWith(searchedText) || normalizeForSearch(name).startsWith(searchedText),
    ).map(({ id }) => ({ kind: 'builtin', id }));
  }

  private async askExchanges(): Promise<void> {
    if (this.statusMessage && !this.statusMessage.failed) return;
    this.say(T('Загрузка инструментов…'));
    const pairs = await ex.symbols('aggregate').catch(() => []);
    if (this.market !== 'crypto') return;
    // No exchange could be reached. The next typed character tries again.
    this.pairs = pairs.length > 0 ? pairs : null;
    this.say(this.pairs ? null : T('Не удалось загрузить инструменты. Символ можно ввести вручную.'), true);
  }

  /** Searches once the user has stopped typing for a moment. */
  private askTradingView(): void {
    clearTimeout(this.timer);
    this.statusMessage = null;
    const searchedText = this.query.trim();
    this.listed = searchedText ? this.listed : null;
    if (searchedText) this.timer = setTimeout(() => void this.searchFor(searchedText), PAUSE_MS);
  }

  private async searchFor(searchedText: string): Promise<void> {
    this.say(T('Поиск на TradingView…'));
    const isStillWanted = (): boolean => this.market === 'listed' && this.isOpen && this.query.trim() === searchedText;
    try {
      const found = await tv.search(searchedText);
      if (!isStillWanted()) return;
      this.listed = found.filter((one) => !tv.isCrypto(one));
      this.say(null);
    } catch (error) {
      if (!isStillWanted()) return;
      this.listed = null;
      const e = errorMessage(error);
      this.say(T('TradingView недоступен: {e}. Символ можно ввести вручную.', { e }), true);
    }
  }

  private say(text: string | null, failed?: true): void {
    this.statusMessage = text ? { text, failed } : null;
    this.changed();
  }
}
