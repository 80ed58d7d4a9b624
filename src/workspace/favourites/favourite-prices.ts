/** Updates the prices in the rows of the favourites. There can be 500 rows, so only visible ones are updated. */
import type { QuoteItem } from '../../market/types';
import { getFigureClass, isFiniteValue, getChangeClass } from '../kit/change';
import { LiveText } from '../kit/live-text';
import { PriceFlashes } from '../kit/price-flashes';
import type { DisposableStore } from '../kit/disposable-store';
import { type FavouriteGroup, key } from './model';
import { $$ } from '../../foundation/ui/elements';
import { compact } from '../../foundation/text/money';
import { num, pct, priceDec } from '../../foundation/text/numbers';

export interface FavouritePrice {
  text?: string;
  /** The change since the last close as a fraction. */
  ch?: number | null;
  p?: number | null;
}

interface Row {
  element: HTMLElement;
  q: QuoteItem;
  cells: { column: string; figure: LiveText }[];
}

/** Larger prices, for example the value of a whole market, are shortened because the columns are narrow. */
const BILLION = 1e9;

/** Formats a price change with as many decimals as the price has. */
function changeText(change: number, price: number): string {
  if (price < BILLION) return num(change, priceDec(price), { sign: true });
  return `${change > 0 ? '+' : ''}${compact(change)}`;
}

/** Returns the texts of the price columns by column id. */
export function formatPriceColumns({ text, ch, p }: FavouritePrice): Record<string, string> {
  const hasChange = isFiniteValue(ch) && isFiniteValue(p) && ch > -1;
  return {
    price: isFiniteValue(p) && p >= BILLION ? compact(p) : text || '—',
    chg: pct(ch),
    abs: hasChange ? changeText(p - p / (1 + ch), p) : '—',
  };
}

function cellsOf(row: HTMLElement): Row['cells'] {
  return $$('[data-figure]', row).map((cell) => ({ column: cell.dataset['figure'] ?? '', figure: new LiveText(cell) }));
}

export class FavouritePrices {
  private rows = new Map<Element, Row>();
  private byKey = new Map<string, Row>();
  private readonly inSight = new Set<Row>();
  private readonly flashes: PriceFlashes;
  private readonly sight: IntersectionObserver;
  private active: HTMLElement | undefined;

  constructor(
    private readonly scroller: HTMLElement,
    private readonly priceOf: (q: QuoteItem) => FavouritePrice,
    disposables: DisposableStore,
  ) {
    this.flashes = new PriceFlashes(disposables);
    this.sight = new IntersectionObserver((entries) => entries.forEach((entry) => this.sighted(entry)), {
      root: scroller,
      rootMargin: '44px',
    });
    disposables.add(() => this.sight.disconnect());
  }

  /** Takes over the rows after the list was drawn. */
  takeRows(groups: readonly FavouriteGroup[]): void {
    const quotes = new Map(groups.flatMap(({ items }) => items.map(({ id, q }) => [id, q])));
    const rows = $$('[data-witem]', this.scroller).flatMap((element): Row[] => {
      const q = quotes.get(element.dataset['witem'] ?? '');
      return q ? [{ element, q, cells: cellsOf(element) }] : [];
    });
    this.rows = new Map(rows.map((row) => [row.element, row]));
    this.byKey = new Map(rows.map((row) => [key(row.q), row]));
    this.markActive('');
    this.flashes.forget();
    this.sight.disconnect();
    this.inSight.clear();
    for (const row of rows) {
      this.write(row);
      this.sight.observe(row.element);
    }
  }

  live(): void {
    for (const row of this.inSight) this.write(row);
  }

  markActive(activeKey: string): void {
    const newActiveRow = this.byKey.get(activeKey)?.element;
    if (newActiveRow === this.active) return;
    this.active?.classList.remove('on');
    this.active?.querySelector('[data-wlopen]')?.removeAttribute('aria-current');
    newActiveRow?.classList.add('on');
    newActiveRow?.querySelector('[data-wlopen]')?.setAttribute('aria-current', 'true');
    this.active = newActiveRow;
  }

  private sighted({ target, isIntersecting }: IntersectionObserverEntry): void {
    const row = this.rows.get(target);
    if (!row) return;
    if (!isIntersecting) return void this.inSight.delete(row);
    this.inSight.add(row);
    this.flashes.forget(row.element);
    this.write(row);
  }

  private write({ element, q, cells }: Row): void {
    const price = this.priceOf(q);
    const figures = formatPriceColumns(price);
    const changeClass = isFiniteValue(price.ch) ? getChangeClass(figures['chg'] ?? '') : '';
    for (const { column, figure } of cells) {
      const text = figures[column] ?? '';
      figure.write(text, getFigureClass(text, column === 'price' ? '' : changeClass));
    }
    this.flashes.flashOnChange(element, price.p);
  }
}
