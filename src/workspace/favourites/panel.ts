/**
 * The favourites panel. It doesn't depend on charts, prices or tabs, which are accessed only through
 * `FavouritesPanelHooks`.
 */
import { getQuoteName } from '../../app/quotes/quote-rows';
import { handleButtonClicks, requireElement, type ButtonHandlers } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { setInnerHtml } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { ColumnSet } from '../columns/column-set';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { DisposableStore } from '../kit/disposable-store';
import { add, collapse, remove } from './changes';
import { dragToReorder } from './drag';
import { FavouritePrices, type FavouritePrice } from './favourite-prices';
import { openGroupSheet } from './group-sheet';
import { openColourMarkMenu } from './mark-menu';
import { FAVOURITE_COLUMNS, frame, renderFavouriteGroups } from './markup';
import { find, fromSpec, findGroup, has, onChange, state } from './record';
import { toastNotAdded, saveAndToast } from './star';
import './favourites.css';
import { toast } from '../../foundation/ui/toasts';
import { haptic, $ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

export interface FavouritesPanelHooks {
  open?(q: QuoteItem, event: MouseEvent): void;
  /** Lets the user choose an instrument. */
  pick?(done: (request: { a?: string; q?: QuoteItem }) => void): void;
  price?(q: QuoteItem): FavouritePrice;
  /** Returns the key of the active chart's instrument. */
  active?(): string;
  /** Called after each change of the favourites, when the panel already shows it. */
  changed?(): void;
}

const itemAt = (element: Element): string => element.closest<HTMLElement>('[data-witem]')?.dataset['witem'] ?? '';
const groupAt = (element: Element): string => element.closest<HTMLElement>('[data-wgroup]')?.dataset['wgroup'] ?? '';

function removeAloud(id: string): void {
  const q = find(id)?.item.q;
  if (q && remove(id)) void saveAndToast(T('Убрано из избранного: {n}', { n: getQuoteName(q) }));
}

export class FavouritesPanel {
  private readonly life = new DisposableStore();
  private readonly columns = new ColumnSet('list', FAVOURITE_COLUMNS, { onChange: () => this.refresh() });
  private readonly figures: FavouritePrices;

  constructor(
    private readonly host: HTMLElement,
    private readonly hooks: FavouritesPanelHooks = {},
  ) {
    const { life: disposables } = this;
    host.classList.add('watchlist');
    setInnerHtml(host, frame());
    this.figures = new FavouritePrices(requireElement(host, '.wl-scroll'), (q) => hooks.price?.(q) ?? {}, disposables);
    disposables.add(() => host.classList.remove('watchlist'));
    disposables.add(this.columns.bind(host));
    disposables.add(onChange(() => this.changed()));
    handleButtonClicks(host, disposables.signal, this.presses());
    host.addEventListener('click', (event) => this.open(event), { signal: disposables.signal });
    dragToReorder(host, disposables.signal);
    this.refresh();
  }

  refresh(): void {
    if (this.life.ended) return;
    const { groups } = state();
    renew($('.kc-head', this.host), this.columns.head());
    renew($('.wl-groups', this.host), renderFavouriteGroups(groups, this.columns.shown()));
    this.figures.takeRows(groups);
    this.live();
  }

  /** Updates the prices, and highlights the row of the active chart. */
  live(): void {
    if (this.life.ended) return;
    this.figures.markActive(this.hooks.active?.() ?? '');
    this.figures.live();
  }

  destroy(): void {
    this.life.end();
  }

  private changed(): void {
    this.refresh();
    this.hooks.changed?.();
  }

  private presses(): ButtonHandlers {
    return {
      wlmark: (_, button) => {
        haptic();
        openColourMarkMenu(itemAt(button), button);
      },
      wlnew: () => openGroupSheet(this.life),
      wladd: (_, button) => this.addTo(groupAt(button)),
      wlfold: (_, button) => collapse(groupAt(button)),
      wledit: (_, button) => openGroupSheet(this.life, findGroup(groupAt(button))),
      wlremove: (_, button) => removeAloud(itemAt(button)),
    };
  }

  private open(event: MouseEvent): void {
    const button = closestTarget(event, '[data-wlopen]');
    const q = button && find(itemAt(button))?.item.q;
    if (q) this.hooks.open?.(q, event);
  }

  private addTo(group: string): void {
    this.hooks.pick?.((request) => {
      if (this.life.ended) return;
      const q = fromSpec(request);
      if (has(q)) toast(T('Инструмент уже в избранном'));
      else if (!add(group, q)) toastNotAdded();
    });
  }
}
