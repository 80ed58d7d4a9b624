/**
 * Updates the prices in the rows of the favourites. There can be 500 rows, so a change of prices updates only visible
 * ones.
 */
import type { QuoteItem } from '../../market/types';
import { getNumberCellCssClass, getChangeCssClass } from '../kit/price-change';
import { ElementTextUpdater } from '../kit/text-updater';
import { PriceChangeHighlighter } from '../kit/price-flashes';
import type { DisposableStore } from '../kit/disposable-store';
import { type FavouriteGroup, getFavouriteKey } from './favourites-model';
import { $$ } from '../../foundation/ui/elements';
import { formatCompactAmount } from '../../foundation/text/money';
import { formatNumber, formatPercent, getPriceDecimals } from '../../foundation/text/numbers';
import { isFiniteNumber } from '../../foundation/type-guards';

export interface FavouritePrice {
  text?: string;
  /** Today's change of the price as a fraction. */
  ch?: number | null;
  p?: number | null;
}

interface FavouriteRow {
  element: HTMLElement;
  q: QuoteItem;
  cells: { column: string; figure: ElementTextUpdater }[];
}

/**
 * Prices from this amount on, for example the value of the whole crypto market, are shortened, because the columns are
 * narrow.
 */
const MIN_COMPACT_PRICE = 1e9;

/**
 * Formats a price change with as many decimals as the price has in `priceText`, because an exchange rate has more than
 * a share. A price of a billion or more is abbreviated in the list, so its change is abbreviated too.
 */
function formatPriceChange(change: number, price: number, priceText = ''): string {
  const decimals = /[.,](\d+)\D*$/.exec(priceText)?.[1]?.length ?? getPriceDecimals(price);
  if (price < MIN_COMPACT_PRICE) return formatNumber(change, decimals, { sign: true });
  return `${change > 0 ? '+' : ''}${formatCompactAmount(change)}`;
}

/** Returns the texts of the price columns by column id. */
export function formatFavouritePriceColumns({ text, ch, p }: FavouritePrice): Record<string, string> {
  const hasChange = isFiniteNumber(ch) && isFiniteNumber(p) && ch > -1;
  return {
    price: isFiniteNumber(p) && p >= MIN_COMPACT_PRICE ? formatCompactAmount(p) : text || '—',
    chg: formatPercent(ch),
    abs: hasChange ? formatPriceChange(p - p / (1 + ch), p, text) : '—',
  };
}

function findPriceCells(row: HTMLElement): FavouriteRow['cells'] {
  return $$('[data-figure]', row).map((cell) => ({
    column: cell.dataset['figure'] ?? '',
    figure: new ElementTextUpdater(cell),
  }));
}

export class FavouriteRowUpdater {
  private rows = new Map<Element, FavouriteRow>();
  private rowsByInstrument = new Map<string, FavouriteRow>();
  private readonly visibleRows = new Set<FavouriteRow>();
  private readonly flashes: PriceChangeHighlighter;
  private readonly visibilityObserver: IntersectionObserver;
  private activeRow: HTMLElement | undefined;

  constructor(
    private readonly scroller: HTMLElement,
    private readonly getPrice: (q: QuoteItem) => FavouritePrice,
    disposables: DisposableStore,
  ) {
    this.flashes = new PriceChangeHighlighter(disposables);
    this.visibilityObserver = new IntersectionObserver(
      (entries) => entries.forEach((entry) => this.onVisibilityChange(entry)),
      {
        root: scroller,
        rootMargin: '44px',
      },
    );
    disposables.add(() => this.visibilityObserver.disconnect());
  }

  /** Finds the rows on the page again and shows their prices. Must be called each time after the list was drawn. */
  setRows(groups: readonly FavouriteGroup[]): void {
    const quotes = new Map(groups.flatMap(({ items }) => items.map(({ id, q }) => [id, q])));
    const rows = $$('[data-witem]', this.scroller).flatMap((element): FavouriteRow[] => {
      const q = quotes.get(element.dataset['witem'] ?? '');
      return q ? [{ element, q, cells: findPriceCells(element) }] : [];
    });
    this.rows = new Map(rows.map((row) => [row.element, row]));
    this.rowsByInstrument = new Map(rows.map((row) => [getFavouriteKey(row.q), row]));
    this.markActive('');
    this.flashes.forgetPrices();
    this.visibilityObserver.disconnect();
    this.visibleRows.clear();
    for (const row of rows) {
      this.updateRow(row);
      this.visibilityObserver.observe(row.element);
    }
  }

  updatePrices(): void {
    for (const row of this.visibleRows) this.updateRow(row);
  }

  markActive(activeKey: string): void {
    const newActiveRow = this.rowsByInstrument.get(activeKey)?.element;
    if (newActiveRow === this.activeRow) return;
    this.activeRow?.classList.remove('on');
    this.activeRow?.querySelector('[data-wlopen]')?.removeAttribute('aria-current');
    newActiveRow?.classList.add('on');
    newActiveRow?.querySelector('[data-wlopen]')?.setAttribute('aria-current', 'true');
    this.activeRow = newActiveRow;
  }

  private onVisibilityChange({ target, isIntersecting }: IntersectionObserverEntry): void {
    const row = this.rows.get(target);
    if (!row) return;
    if (!isIntersecting) return void this.visibleRows.delete(row);
    this.visibleRows.add(row);
    this.flashes.forgetPrices(row.element);
    this.updateRow(row);
  }

  private updateRow({ element, q, cells }: FavouriteRow): void {
    const price = this.getPrice(q);
    const figures = formatFavouritePriceColumns(price);
    const changeClass = isFiniteNumber(price.ch) ? getChangeCssClass(figures['chg'] ?? '') : '';
    for (const { column, figure } of cells) {
      const text = figures[column] ?? '';
      figure.write(text, getNumberCellCssClass(text, column === 'price' ? '' : changeClass));
    }
    this.flashes.flashOnChange(element, price.p);
  }
}
