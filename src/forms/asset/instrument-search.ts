/**
 * The search for an asset's instrument among the pairs of crypto exchanges, TradingView's instruments and national
 * currencies.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { retryAfterReconnect } from '../../foundation/network/retry-after-reconnect';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { ex, type MarketPair } from '../../market/ex';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';
import { tv, type TradingViewSearchResult } from '../../market/shares/tv';
import { type CurrencyMatch, searchCurrencies, findCurrenciesByExactWord } from './currency-search';
import { getErrorMessage } from '../../foundation/helpers';

export type InstrumentMarket = 'crypto' | 'listed' | 'money';

export type InstrumentMatch =
  | { kind: 'builtin'; id: string }
  | { kind: 'pair'; pair: MarketPair }
  | { kind: 'listed'; found: TradingViewSearchResult }
  | CurrencyMatch;

const MAX_RESULTS = 25;
const TYPING_DELAY_MS = 350;

export function searchPairs(pairs: readonly MarketPair[], query: string): MarketPair[] {
  const coinSearch = new CoinSearchQuery(query);
  return pairs.filter(({ base }) => coinSearch.matchesTicker(base)).toSorted(coinSearch.compareByRelevance);
}

export class InstrumentSearch {
  query = '';
  /** The progress or the error of the search, as shown to the user. */
  statusMessage: { text: string; failed?: true } | null = null;
  private pickedText: string | null = null;
  private pairs: MarketPair[] | null = null;
  private listedInstruments: TradingViewSearchResult[] | null = null;
  private typingTimer: ReturnType<typeof setTimeout> | undefined;

  /**
   * If `includesBuiltins` is true, a search for coins or shares also finds built-in stablecoins and national
   * currencies.
   */
  constructor(
    public market: InstrumentMarket,
    private readonly includesBuiltins: boolean,
    private readonly onChange: () => void,
  ) {}

  setMarket(market: InstrumentMarket): void {
    this.market = market;
    this.query = '';
    this.pickedText = null;
    this.pairs = null;
    this.listedInstruments = null;
    this.statusMessage = null;
    clearTimeout(this.typingTimer);
  }

  /** Shows the selected result in the search field. The list of results stays closed until the user types again. */
  setPickedText(text: string): void {
    this.query = text;
    this.pickedText = text;
    this.statusMessage = null;
    clearTimeout(this.typingTimer);
  }

  setQuery(query: string): void {
    this.query = query;
    this.pickedText = null;
    if (this.market === 'listed') this.scheduleTradingViewSearch();
    else if (this.market === 'crypto' && !new CoinSearchQuery(query).isEmpty && !this.pairs) void this.loadPairs();
  }

  get isOpen(): boolean {
    return this.query !== this.pickedText;
  }

  getResults(): InstrumentMatch[] {
    if (!this.isOpen) return [];
    if (this.market === 'money') return searchCurrencies(this.query);
    const builtins = this.findMatchingBuiltins();
    if (this.market === 'listed') {
      const listed = (this.listedInstruments ?? [])
        .slice(0, MAX_RESULTS)
        .map((found) => ({ kind: 'listed' as const, found }));
      return [...builtins, ...this.addCurrencies(listed, ({ found }) => found.symbol)];
    }
    const pairs = searchPairs(this.pairs ?? [], this.query).filter(
      ({ base }) => builtins.length === 0 || !engine.BUILTIN.some(({ id }) => id === base),
    );
    const found = pairs.slice(0, MAX_RESULTS).map((pair) => ({ kind: 'pair' as const, pair }));
    return [...builtins, ...this.addCurrencies(found, ({ pair }) => pair.base)];
  }

  /**
   * Adds currencies to the results. The order is: results whose ticker equals the query, currencies, other results. For
   * "AMD" the share therefore comes before the Armenian currency. Currencies that match only in part are added if
   * nothing else was found.
   */
  private addCurrencies<T extends InstrumentMatch>(
    found: readonly T[],
    tickerOf: (one: T) => string,
  ): InstrumentMatch[] {
    if (!this.includesBuiltins) return [...found];
    const searchedText = normalizeForSearch(this.query.trim());
    const hasSearchedTicker = (one: T): boolean => normalizeForSearch(tickerOf(one)) === searchedText;
    const currencies =
      this.hasSearched && found.length === 0 ? searchCurrencies(this.query) : findCurrenciesByExactWord(this.query);
    return [...found.filter(hasSearchedTicker), ...currencies, ...found.filter((one) => !hasSearchedTicker(one))];
  }

  private get hasSearched(): boolean {
    if (this.market === 'money') return true;
    return this.query.trim() !== '' && (this.market === 'listed' ? this.listedInstruments : this.pairs) !== null;
  }

  /** Whether the search is finished and has found nothing. */
  get isEmpty(): boolean {
    return this.isOpen && this.hasSearched && !this.statusMessage && this.getResults().length === 0;
  }

  private findMatchingBuiltins(): InstrumentMatch[] {
    const searchedText = normalizeForSearch(this.query.trim());
    if (!searchedText || !this.includesBuiltins) return [];
    return engine.BUILTIN.filter(
      ({ ticker, name }) =>
        normalizeForSearch(ticker).startsWith(searchedText) || normalizeForSearch(name).startsWith(searchedText),
    ).map(({ id }) => ({ kind: 'builtin', id }));
  }

  private async loadPairs(): Promise<void> {
    if (this.statusMessage && !this.statusMessage.failed) return;
    this.setStatus(T('Загрузка инструментов…'));
    const pairs = await ex.symbols('aggregate').catch(() => []);
    if (this.market !== 'crypto') return;
    // No exchange could be reached. The next typed character tries again.
    this.pairs = pairs.length > 0 ? pairs : null;
    this.setStatus(this.pairs ? null : T('Не удалось загрузить инструменты. Символ можно ввести вручную.'), true);
  }

  /** Searches once the user has stopped typing for a moment. */
  private scheduleTradingViewSearch(): void {
    clearTimeout(this.typingTimer);
    this.statusMessage = null;
    const searchedText = this.query.trim();
    this.listedInstruments = searchedText ? this.listedInstruments : null;
    if (searchedText) this.typingTimer = setTimeout(() => void this.searchTradingView(searchedText), TYPING_DELAY_MS);
  }

  private async searchTradingView(searchedText: string): Promise<void> {
    this.setStatus(T('Поиск на TradingView…'));
    const isStillWanted = (): boolean => this.market === 'listed' && this.isOpen && this.query.trim() === searchedText;
    try {
      const found = await tv.search(searchedText);
      if (!isStillWanted()) return;
      this.listedInstruments = found.filter((one) => !tv.isCrypto(one));
      this.setStatus(null);
    } catch (error) {
      if (!isStillWanted()) return;
      this.listedInstruments = null;
      const e = getErrorMessage(error);
      this.setStatus(T('TradingView недоступен: {e}. Символ можно ввести вручную.', { e }), true);
    }
  }

  private setStatus(text: string | null, failed?: true): void {
    const message = text ? { text, failed } : null;
    this.statusMessage = message;
    if (message?.failed)
      retryAfterReconnect(
        () => this.statusMessage === message,
        () => this.setQuery(this.query),
      );
    this.onChange();
  }
}
