/** A chart in a tab of the workspace, with its own header. */
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartOptions } from '../../charts/widgets/asset/types';
import { openExchangeMenu } from '../../charts/widgets/asset/exchange-menu';
import { getChartTimeframeLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { openSelectMenu } from '../../foundation/ui/menus/menus';
import { CHART_TIMEFRAMES } from '../../market/bars/timeframes';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { QuoteItem } from '../../market/types';
import { toFavouriteInstrument } from '../favourites/favourites-store';
import { renderFavouriteButton } from '../favourites/favourite-button';
import { formatPercentChange } from '../kit/price-change';
import { ElementTextUpdater } from '../kit/text-updater';
import { type InstrumentInfo, getNewestPriceTextAndChange } from '../tabs/instrument-info';
import { isDesktopApp, saveWorkspace } from '../tabs/workspace-state';
import type { ChartCell } from '../tabs/types';
import { $$, createElementFromMarkup, requireElement } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface ChartCellOptions {
  /** Whether the tab has other charts, so that this one can be removed. */
  removable: boolean;
  /** The chart's callbacks for demo trading and replays. */
  hooks: Partial<AssetChartOptions>;
}

const DETACHED_OPTIONS: ChartCellOptions = { removable: false, hooks: {} };

export class ChartCellView {
  readonly element = createElementFromMarkup(
    html`<section class="term-cell"><div class="tc-head"></div><div class="tc-chart"></div></section>`,
  );
  readonly widget: AssetChart;
  private priceTexts: ElementTextUpdater[] = [];
  /** The data source that the header shows. The chart may have switched to another one since. */
  private shownSource = '';
  private readonly unsubscribePrices: () => void;
  /** The timeframe that the user chose. The chart can have another one while a bot uses it. */
  private requestedTimeframe: string;

  /**
   * `insertElement` must insert the given element into the page. The chart is created afterwards, because it measures
   * the element's size.
   */
  constructor(
    readonly cell: ChartCell,
    public meta: InstrumentInfo,
    private options: ChartCellOptions,
    insertElement: (element: HTMLElement) => void,
  ) {
    insertElement(this.element);
    this.requestedTimeframe = cell.tf;
    this.widget = new AssetChart(requireElement(this.element, '.tc-chart'), {
      onReplay: (widget) => {
        // The replay may have refused the timeframe that the user chose.
        if (cell.tf !== widget.state.tf) this.saveTimeframe();
        this.drawHeader();
        this.options.hooks.onReplay?.(widget);
      },
      // The header shows the timeframe, which a bot can change, too.
      onTf: () => this.drawHeader(),
      // `options` is read at each call, because it changes whenever the tab is drawn.
      trade: () => this.options.hooks.trade?.() ?? false,
      onTrade: (widget) => this.options.hooks.onTrade?.(widget),
      onTradeAccount: (widget) => this.options.hooks.onTradeAccount?.(widget),
      onTradeFund: (widget) => this.options.hooks.onTradeFund?.(widget),
      inst: meta.inst,
      assetId: meta.asset?.id,
      title: meta.title,
      // `meta` is read at each call, because it changes with the diary.
      fmt: (price, like) => this.meta.fmt(price, like),
      avg: () => this.meta.avg?.() ?? null,
      tf: cell.tf,
      type: cell.type,
      fullscreen: true,
      bare: true,
      noWidget: true,
    });
    this.drawHeader();
    this.unsubscribePrices = onRealTimePrice((key) => {
      if (key === this.meta.inst.key && this.element.isConnected && !document.hidden) this.writePrice();
    });
  }

  /** Removes the element from the page. The chart itself is kept, so that its replay or bot isn't lost. */
  detach(): void {
    this.options = DETACHED_OPTIONS;
    closePopoverAnchoredIn(this.element);
    this.element.remove();
  }

  /** Inserts the existing chart into its tab, which was drawn again or has become visible again. */
  reattach(meta: InstrumentInfo, options: ChartCellOptions, insertElement: (element: HTMLElement) => void): void {
    const { widget, cell } = this;
    this.options = options;
    insertElement(this.element);
    widget.wake();
    if (cell.tf !== this.requestedTimeframe) widget.setTf((this.requestedTimeframe = cell.tf));
    this.setInstrument(meta);
  }

  destroy(): void {
    closePopoverAnchoredIn(this.element);
    this.unsubscribePrices();
    this.widget.destroy();
  }

  /**
   * Updates the information about the instrument after the diary changed. The chart keeps its candles and its visible
   * range.
   */
  setInstrument(meta: InstrumentInfo): void {
    this.meta = meta;
    Object.assign(this.widget.opts, { title: meta.title, assetId: meta.asset?.id });
    this.widget.refreshNotes();
    this.drawHeader();
  }

  updatePrices(): void {
    this.widget.live();
    if (this.widget.sourceLabel() === this.shownSource) this.writePrice();
    else this.drawHeader();
  }

  getFavourite(): QuoteItem | null {
    return isDesktopApp() ? toFavouriteInstrument(this.cell) : null;
  }

  drawHeader(): void {
    this.shownSource = this.widget.sourceLabel();
    reconcileHtml(this.element.firstElementChild, this.renderHeader());
    this.priceTexts = $$('.tc-price > *', this.element).map((element) => new ElementTextUpdater(element));
    this.writePrice();
  }

  private writePrice(): void {
    const [price, change] = this.priceTexts;
    const { text, ch } = getNewestPriceTextAndChange(this.meta);
    price?.write(text, 'num');
    change?.write(...formatPercentChange(ch));
  }

  openTimeframeMenu(anchor: HTMLElement): void {
    openSelectMenu(anchor, {
      cls: 'term-tfs',
      items: CHART_TIMEFRAMES.map((tf) => [tf, getChartTimeframeLabel(tf)]),
      value: this.widget.state.tf,
      onPick: (tf) => {
        this.widget.setTf(tf);
        this.saveTimeframe();
      },
    });
  }

  private saveTimeframe(): void {
    this.cell.tf = this.requestedTimeframe = this.widget.state.tf;
    saveWorkspace();
  }

  openExchangeMenu(anchor: HTMLElement): void {
    openExchangeMenu(this.widget, anchor, () => this.drawHeader());
  }

  private renderHeader(): Markup {
    const { meta, widget } = this;
    // During a replay the current price is hidden, because it would reveal how the replay ends.
    const price = !widget.replay && html`<b></b><small></small>`;
    const favourite = this.getFavourite();
    const canPickExchange = widget.canPickVenue();
    const remove = html`<button type="button" class="tc-close" data-wremove aria-label="${T('Убрать график')}" title="${T('Убрать график')}">${icon('close')}</button>`;
    return html`<span class="tc-name">${meta.coin('xs')}<b class="ell">${meta.title}</b><small class="ell">${meta.name}</small></span>${favourite && renderFavouriteButton(favourite)}
      <button type="button" class="tc-pick" data-wtf title="${T('Таймфрейм')}" aria-haspopup="listbox" aria-expanded="false">${getChartTimeframeLabel(widget.state.tf)}${icon('chevD')}</button>
      <span class="tc-price">${price}</span>
      <button type="button" class="tc-pick tc-venue" data-wvenue title="${T('Биржа графика')}" ${canPickExchange ? html`aria-haspopup="listbox" aria-expanded="false"` : 'disabled'}>${icon('globe', 'tc-globe')}<span class="ell">${this.shownSource}</span>${canPickExchange && icon('chevD')}</button>${this.options.removable && remove}`;
  }
}
