/** The favourites panel. `FavouritesPanelHooks` connects it with prices, charts and tabs. */
import { getQuoteName } from '../../app/quotes/quote-rows';
import { bindButtonClicks, type ButtonHandlers } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { setInnerHtml } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { ListColumns } from '../columns/list-columns';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { DisposableStore } from '../kit/disposable-store';
import { addFavourite, toggleFavouriteGroup, removeFavourite } from './changes';
import { enableFavouriteDragging } from './favourite-dragging';
import { FavouriteRowUpdater, type FavouritePrice } from './favourite-price-updater';
import { openFavouriteGroupSheet } from './group-sheet';
import { openFavouriteColourMenu } from './mark-menu';
import { FAVOURITE_COLUMNS, renderFavouritesPanelFrame, renderFavouriteGroups } from './markup';
import {
  findFavouriteById,
  toFavouriteInstrument,
  findFavouriteGroup,
  isFavourite,
  onFavouritesChange,
  getFavourites,
} from './favourites-store';
import { showFavouriteNotAddedToast, saveDiaryAndShowToast } from './favourite-button';
import './favourites.css';
import { toast } from '../../foundation/ui/toasts';
import { vibrate, $, requireElement } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface FavouritesPanelHooks {
  open?(q: QuoteItem, event: MouseEvent): void;
  /**
   * Lets the user choose an instrument to add to the favourites, and passes it to `done`: either `a`, the id of an
   * asset, or `q`, a quoted instrument.
   */
  pick?(done: (request: { a?: string; q?: QuoteItem }) => void): void;
  price?(q: QuoteItem): FavouritePrice;
  /** Returns the key of the active chart's instrument, so that the panel can highlight the row of this instrument. */
  active?(): string;
  /** Called after each change of the favourites, when the panel already shows it. */
  changed?(): void;
}

const getFavouriteId = (element: Element): string =>
  element.closest<HTMLElement>('[data-witem]')?.dataset['witem'] ?? '';
const getGroupId = (element: Element): string => element.closest<HTMLElement>('[data-wgroup]')?.dataset['wgroup'] ?? '';

function removeWithMessage(id: string): void {
  const q = findFavouriteById(id)?.item.q;
  if (q && removeFavourite(id)) void saveDiaryAndShowToast(T('Убрано из избранного: {n}', { n: getQuoteName(q) }));
}

export class FavouritesPanel {
  private readonly disposables = new DisposableStore();
  private readonly columns = new ListColumns('list', FAVOURITE_COLUMNS, { onChange: () => this.refresh() });
  private readonly prices: FavouriteRowUpdater;

  constructor(
    private readonly host: HTMLElement,
    private readonly hooks: FavouritesPanelHooks = {},
  ) {
    const { disposables } = this;
    host.classList.add('watchlist');
    setInnerHtml(host, renderFavouritesPanelFrame());
    this.prices = new FavouriteRowUpdater(
      requireElement(host, '.wl-scroll'),
      (q) => hooks.price?.(q) ?? {},
      disposables,
    );
    disposables.add(() => host.classList.remove('watchlist'));
    disposables.add(this.columns.bind(host));
    disposables.add(onFavouritesChange(() => this.onFavouritesChange()));
    bindButtonClicks(host, disposables.signal, this.createClickHandlers());
    host.addEventListener('click', (event) => this.openInstrument(event), { signal: disposables.signal });
    enableFavouriteDragging(host, disposables.signal);
    this.refresh();
  }

  refresh(): void {
    if (this.disposables.isDisposed) return;
    const { groups } = getFavourites();
    reconcileHtml($('.kc-head', this.host), this.columns.head());
    reconcileHtml($('.wl-groups', this.host), renderFavouriteGroups(groups, this.columns.shown()));
    this.prices.setRows(groups);
    this.live();
  }

  /** Updates the prices of the visible rows, and highlights the row of the active chart's instrument. */
  live(): void {
    if (this.disposables.isDisposed) return;
    this.prices.markActive(this.hooks.active?.() ?? '');
    this.prices.updatePrices();
  }

  destroy(): void {
    this.disposables.dispose();
  }

  private onFavouritesChange(): void {
    this.refresh();
    this.hooks.changed?.();
  }

  private createClickHandlers(): ButtonHandlers {
    return {
      wlmark: (_, button) => {
        vibrate();
        openFavouriteColourMenu(getFavouriteId(button), button);
      },
      wlnew: () => openFavouriteGroupSheet(this.disposables),
      wladd: (_, button) => this.addToGroup(getGroupId(button)),
      wlfold: (_, button) => toggleFavouriteGroup(getGroupId(button)),
      wledit: (_, button) => openFavouriteGroupSheet(this.disposables, findFavouriteGroup(getGroupId(button))),
      wlremove: (_, button) => removeWithMessage(getFavouriteId(button)),
    };
  }

  private openInstrument(event: MouseEvent): void {
    const button = findClosestTarget(event, '[data-wlopen]');
    const q = button && findFavouriteById(getFavouriteId(button))?.item.q;
    if (q) this.hooks.open?.(q, event);
  }

  private addToGroup(group: string): void {
    this.hooks.pick?.((request) => {
      if (this.disposables.isDisposed) return;
      const q = toFavouriteInstrument(request);
      if (isFavourite(q)) toast(T('Инструмент уже в избранном'));
      else if (!addFavourite(group, q)) showFavouriteNotAddedToast();
    });
  }
}
