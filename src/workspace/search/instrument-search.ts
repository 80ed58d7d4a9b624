/** The sheet in which the user searches for an instrument, to open it in a chart or to add it to the favourites. */
import { describeSearchError } from '../../app/quotes/instrument-results';
import { bindButtonClicks } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { SECOND } from '../../foundation/time/durations';
import { moveFocusByNavigationKey } from '../../foundation/ui/menus/menus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { tv } from '../../market/shares/tv';
import { toggleFavourite } from '../favourites/favourite-button';
import { DisposableStore } from '../kit/disposable-store';
import { listChartableAssetsAndQuotes, findAssetOrQuoteByCellKey } from '../tabs/assets-and-quotes';
import type { OpenInstrumentRequest } from '../tabs/types';
import { convertSearchResultToFavourite, renderSearchForm, renderSearchResults } from './markup';
import type { SearchResult } from './search-results';
import { loadExchangePairs } from './exchange-pairs';
import { shouldSearchTradingView, type SearchCategory, type SearchState, getSearchSections } from './search-sections';
import './search.css';
import { vibrate, $, $$, requireElement } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderChoiceChips } from '../../foundation/ui/choices';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const CATEGORY_RECORD = 'qz-pick-cat';
const TYPING_DELAY_MS = 350;
/**
 * When the lists of pairs are requested again if no exchange has responded, for example after the computer has slept.
 */
const PAIRS_RETRY_MS = 10 * SECOND;

const CATEGORY_CHOICES: readonly (readonly [id: SearchCategory, label: string])[] = [
  ['all', 'Все'],
  ['crypto', 'Криптовалюта'],
  ['stock', 'Токены акций'],
  ['index', 'Индексы'],
  ['commodity', 'Товары'],
  ['currency', 'Валюта'],
  ['futures', 'Фьючерсы'],
];

function parseCategory(id: unknown): SearchCategory {
  return CATEGORY_CHOICES.find(([known]) => known === id)?.[0] ?? 'all';
}

interface InstrumentSearchOptions {
  /** The text that is in the search field at first. */
  text?: string;
  /** Whether the user searches for a favourite to add. Only then does the search also find coins on TradingView. */
  favorites?: boolean;
}

class InstrumentSearchSheet {
  readonly sheet: Sheet;
  private readonly disposables = new DisposableStore();
  private readonly search: SearchState;
  private readonly field: HTMLInputElement;
  private readonly resultsElement: HTMLElement;
  private rows: SearchResult[] = [];
  /**
   * The current search on TradingView. It is cancelled when the text or the category changes, so that its outdated
   * results are ignored.
   */
  private tradingViewRequest: DisposableStore | null = null;

  constructor(
    private readonly onChosen: (request: OpenInstrumentRequest) => void,
    { text = '', favorites = false }: InstrumentSearchOptions,
  ) {
    const category = parseCategory(store.loadAux(CATEGORY_RECORD));
    this.search = { text, favorites, category, assetsAndQuotes: listChartableAssetsAndQuotes(), pairs: null, tv: [] };
    this.sheet = openSheet({
      title: T('Инструмент'),
      cls: 'pick-sheet',
      body: renderSearchForm(text),
      onClose: () => this.disposables.dispose(),
    });
    this.field = requireElement(this.sheet.body, 'input') as HTMLInputElement;
    this.resultsElement = requireElement(this.sheet.body, '.pick-found');
    this.listen();
    this.updateQuery();
    void this.loadPairs();
    // The field gets the focus immediately, because the user may have started typing while a chart had the focus.
    this.field.focus({ preventScroll: true });
    this.field.setSelectionRange(text.length, text.length);
  }

  private listen(): void {
    const { body } = this.sheet;
    this.field.addEventListener('input', () => this.updateQuery());
    body.addEventListener('keydown', (event) => {
      const inField = event.target === this.field;
      if (inField && event.key === 'Enter' && !event.isComposing) {
        // The focus returns to the button that opened the sheet. Without this, the Enter key would click that button.
        event.preventDefault();
        this.choose(this.rows[0]);
      } else if (event.key.startsWith('Arrow'))
        moveFocusByNavigationKey(event, [this.field, ...$$('[data-choose]', body)]);
    });
    bindButtonClicks(body, this.disposables.signal, {
      category: (id) => this.setCategory(parseCategory(id)),
      choose: (_, button) => this.choose(this.findResult(button)),
      wstar: (_, button) => this.toggleFavouriteResult(this.findResult(button)),
    });
  }

  private findResult(button: HTMLElement): SearchResult | undefined {
    return this.rows[Number(button.parentElement?.dataset['found'])];
  }

  private async loadPairs(): Promise<void> {
    this.search.pairs = await loadExchangePairs();
    if (this.disposables.isDisposed) return;
    this.draw();
    if (this.search.pairs.length === 0) this.disposables.setTimeout(PAIRS_RETRY_MS, () => void this.loadPairs());
  }

  private updateQuery(): void {
    const { search } = this;
    search.text = this.field.value;
    const query = shouldSearchTradingView(search.category) ? search.text.trim() : '';
    this.tradingViewRequest?.dispose();
    const request = (this.tradingViewRequest = this.disposables.createChild());
    search.tv = query ? 'busy' : [];
    if (query) request.setTimeout(TYPING_DELAY_MS, () => void this.searchTradingView(query, request));
    this.resultsElement.scrollTop = 0;
    this.draw();
  }

  private async searchTradingView(query: string, request: DisposableStore): Promise<void> {
    const results = await tv.search(query).catch((error: unknown) => ({ failure: describeSearchError('tv', error) }));
    if (request.isDisposed) return;
    this.search.tv = results;
    this.draw();
  }

  private setCategory(category: SearchCategory): void {
    vibrate();
    this.search.category = category;
    store.saveAux(CATEGORY_RECORD, category);
    this.updateQuery();
    this.field.focus();
  }

  private draw(): void {
    const sections = getSearchSections(this.search);
    const categories = CATEGORY_CHOICES.map(([id, label]) => [id, T(label)] as const);
    this.rows = sections.flatMap(({ rows }) => rows);
    reconcileHtml($('.pick-cats', this.sheet.body), renderChoiceChips(categories, this.search.category, 'category'));
    reconcileHtml(this.resultsElement, renderSearchResults(sections));
  }

  private toggleFavouriteResult(result: SearchResult | undefined): void {
    const favourite = result && convertSearchResultToFavourite(result);
    if (!favourite) return;
    vibrate();
    toggleFavourite(favourite);
    this.draw();
  }

  private choose(result: SearchResult | undefined): void {
    const request = result && ('q' in result ? { q: result.q } : findAssetOrQuoteByCellKey(result.key));
    if (!request) return;
    vibrate();
    this.sheet.close();
    this.onChosen(request);
  }
}

/** Opens the search. `onChosen` is called after the sheet has closed, and only if the user chose an instrument. */
export function openChartInstrumentSearch(
  onChosen: (request: OpenInstrumentRequest) => void,
  options: InstrumentSearchOptions = {},
): Sheet {
  return new InstrumentSearchSheet(onChosen, options).sheet;
}
