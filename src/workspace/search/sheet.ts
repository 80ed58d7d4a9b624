/** The sheet in which the user searches for an instrument to open in a chart. */
import { describeSearchError } from '../../app/quotes/instrument-results';
import { handleButtonClicks, requireElement } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { walk } from '../../foundation/ui/menus/menus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { tv } from '../../market/shares/tv';
import { toggleFavourite } from '../favourites/star';
import { DisposableStore } from '../kit/disposable-store';
import { getOwnInstruments, findOpenRequest } from '../tabs/own-instruments';
import type { OpenRequest } from '../tabs/types';
import { getFavouriteQuote, frame, results } from './markup';
import type { SearchResult } from './results';
import { loadExchangePairs } from './pairs';
import { shouldSearchTradingView, type SearchCategory, type SearchState, getSearchSections } from './sections';
import './search.css';
import { haptic, $, $$ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { chips } from '../../foundation/ui/choices';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const LAST_CATEGORY = 'qz-pick-cat';
const TYPING_MS = 350;

const CATS: readonly (readonly [id: SearchCategory, label: string])[] = [
  ['all', 'Все'],
  ['crypto', 'Криптовалюта'],
  ['stock', 'Токены акций'],
  ['index', 'Индексы'],
  ['commodity', 'Товары'],
  ['currency', 'Валюта'],
  ['futures', 'Фьючерсы'],
];

function categoryOf(id: unknown): SearchCategory {
  return CATS.find(([known]) => known === id)?.[0] ?? 'all';
}

interface PickOptions {
  /** The text that is in the search field at first. */
  text?: string;
  /** Whether the sheet is opened to add a favourite. */
  favorites?: boolean;
}

class Picker {
  readonly sheet: Sheet;
  private readonly life = new DisposableStore();
  private readonly search: SearchState;
  private readonly field: HTMLInputElement;
  private readonly place: HTMLElement;
  private rows: SearchResult[] = [];
  /** Disposed when the query changes, so that results of an older request are ignored. */
  private question: DisposableStore | null = null;

  constructor(
    private readonly done: (request: OpenRequest) => void,
    { text = '', favorites = false }: PickOptions,
  ) {
    const category = categoryOf(store.loadAux(LAST_CATEGORY));
    this.search = { text, favorites, category, own: getOwnInstruments(), pairs: null, tv: [] };
    this.sheet = openSheet({
      title: T('Инструмент'),
      cls: 'pick-sheet',
      body: frame(text),
      onClose: () => this.life.end(),
    });
    this.field = requireElement(this.sheet.body, 'input') as HTMLInputElement;
    this.place = requireElement(this.sheet.body, '.pick-found');
    this.listen();
    this.ask();
    void this.loadPairs();
    // The field gets the focus immediately, because the user may have started typing while a chart had the focus.
    this.field.focus({ preventScroll: true });
    this.field.setSelectionRange(text.length, text.length);
  }

  private listen(): void {
    const { body } = this.sheet;
    this.field.addEventListener('input', () => this.ask());
    body.addEventListener('keydown', (event) => {
      const inField = event.target === this.field;
      if (inField && event.key === 'Enter' && !event.isComposing) {
        // The focus returns to the button that opened the sheet. Without this, the Enter key would click that button.
        event.preventDefault();
        this.choose(this.rows[0]);
      } else if (event.key.startsWith('Arrow')) walk(event, [this.field, ...$$('[data-choose]', body)]);
    });
    handleButtonClicks(body, this.life.signal, {
      category: (id) => this.turnTo(categoryOf(id)),
      choose: (_, button) => this.choose(this.foundAt(button)),
      wstar: (_, button) => this.star(this.foundAt(button)),
    });
  }

  private foundAt(button: HTMLElement): SearchResult | undefined {
    return this.rows[Number(button.parentElement?.dataset['found'])];
  }

  private async loadPairs(): Promise<void> {
    this.search.pairs = await loadExchangePairs();
    if (!this.life.ended) this.draw();
  }

  private ask(): void {
    const { search } = this;
    search.text = this.field.value;
    const query = shouldSearchTradingView(search.category) ? search.text.trim() : '';
    this.question?.end();
    const request = (this.question = this.life.child());
    search.tv = query ? 'busy' : [];
    if (query) request.after(TYPING_MS, () => void this.askTradingView(query, request));
    this.place.scrollTop = 0;
    this.draw();
  }

  private async askTradingView(query: string, request: DisposableStore): Promise<void> {
    const results = await tv.search(query).catch((error: unknown) => ({ failure: describeSearchError('tv', error) }));
    if (request.ended) return;
    this.search.tv = results;
    this.draw();
  }

  private turnTo(category: SearchCategory): void {
    haptic();
    this.search.category = category;
    store.saveAux(LAST_CATEGORY, category);
    this.ask();
    this.field.focus();
  }

  private draw(): void {
    const sections = getSearchSections(this.search);
    const categories = CATS.map(([id, label]) => [id, T(label)] as const);
    this.rows = sections.flatMap(({ rows }) => rows);
    renew($('.pick-cats', this.sheet.body), chips(categories, this.search.category, 'category'));
    renew(this.place, results(sections));
  }

  private star(result: SearchResult | undefined): void {
    const favourite = result && getFavouriteQuote(result);
    if (!favourite) return;
    haptic();
    toggleFavourite(favourite);
    this.draw();
  }

  private choose(result: SearchResult | undefined): void {
    const request = result && ('q' in result ? { q: result.q } : findOpenRequest(result.key));
    if (!request) return;
    haptic();
    this.sheet.close();
    this.done(request);
  }
}

/** Opens the search. `onChosen` is called after the sheet has closed, and only if the user chose an instrument. */
export function pick(onChosen: (request: OpenRequest) => void, options: PickOptions = {}): Sheet {
  return new Picker(onChosen, options).sheet;
}
