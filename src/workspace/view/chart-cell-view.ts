/** One chart of a tab, under a head of its own. */
import { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartOptions } from '../../charts/widgets/asset/types';
import { venueMenu } from '../../charts/widgets/asset/venue-menu';
import { requireElement } from '../../charts/widgets/chart-controls';
import { tfLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { openItemMenu } from '../../foundation/ui/menus/menus';
import { TF_LIST } from '../../market/bars/timeframes';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { QuoteItem } from '../../market/types';
import { fromSpec } from '../favourites/record';
import { star } from '../favourites/star';
import { formatChange } from '../kit/change';
import { LiveText } from '../kit/live-text';
import { type InstrumentInfo, getRunningPrice } from '../tabs/instrument-info';
import { hasWatchlist, saveWorkspace } from '../tabs/state';
import type { ChartCell } from '../tabs/types';
import { $$, el } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

export interface ChartCellOptions {
  /** The tab has other charts too. */
  removable: boolean;
  /** What the chart tells its host of trading. */
  hooks: Partial<AssetChartOptions>;
}

const OFF_THE_PAGE: ChartCellOptions = { removable: false, hooks: {} };

export class ChartCellView {
  readonly element = el(
    html`<section class="term-cell"><div class="tc-head"></div><div class="tc-chart"></div></section>`,
  );
  readonly widget: AssetChart;
  private figures: LiveText[] = [];
  /** The source that the head names; another may have stood in for it since. */
  private source = '';
  private readonly unhear: () => void;
  /** As the cell asked for it last: a bot may have turned the chart to another. */
  private tf: string;

  /** `put` sets its element into the page, where the chart finds its size. */
  constructor(
    readonly cell: ChartCell,
    public meta: InstrumentInfo,
    private place: ChartCellOptions,
    put: (element: HTMLElement) => void,
  ) {
    put(this.element);
    this.tf = cell.tf;
    this.widget = new AssetChart(requireElement(this.element, '.tc-chart'), {
      onReplay: (widget) => {
        // A replay may have refused the timeframe that was chosen.
        if (cell.tf !== widget.state.tf) this.keepTimeframe();
        this.drawHead();
        this.place.hooks.onReplay?.(widget);
      },
      // A bot turns the chart to its own timeframe, too.
      onTf: () => this.drawHead(),
      // Each drawing of the tab gives the chart another place.
      trade: () => this.place.hooks.trade?.() ?? false,
      onTrade: (widget) => this.place.hooks.onTrade?.(widget),
      onTradeAccount: (widget) => this.place.hooks.onTradeAccount?.(widget),
      onTradeFund: (widget) => this.place.hooks.onTradeFund?.(widget),
      inst: meta.inst,
      assetId: meta.asset?.id,
      title: meta.title,
      // Asked anew each time: the chart outlives changes of the diary.
      fmt: (price, like) => this.meta.fmt(price, like),
      avg: () => this.meta.avg?.() ?? null,
      tf: cell.tf,
      type: cell.type,
      fullscreen: true,
      bare: true,
      noWidget: true,
    });
    this.drawHead();
    this.unhear = onRealTimePrice((key) => {
      if (key === this.meta.inst.key && this.element.isConnected && !document.hidden) this.writePrice();
    });
  }

  /** Off the page, with all that runs on the chart. */
  detach(): void {
    this.place = OFF_THE_PAGE;
    closePopoverAnchoredIn(this.element);
    this.element.remove();
  }

  /** Into another drawing of its tab. */
  reattach(meta: InstrumentInfo, place: ChartCellOptions, put: (element: HTMLElement) => void): void {
    const { widget, cell } = this;
    this.place = place;
    put(this.element);
    widget.wake();
    if (cell.tf !== this.tf) widget.setTf((this.tf = cell.tf));
    this.take(meta);
  }

  destroy(): void {
    closePopoverAnchoredIn(this.element);
    this.unhear();
    this.widget.destroy();
  }

  /** The same instrument, as a changed diary describes it. The chart keeps its candles and its view. */
  take(meta: InstrumentInfo): void {
    this.meta = meta;
    Object.assign(this.widget.opts, { title: meta.title, assetId: meta.asset?.id });
    this.widget.refreshNotes();
    this.drawHead();
  }

  live(): void {
    this.widget.live();
    if (this.widget.sourceLabel() === this.source) this.writePrice();
    else this.drawHead();
  }

  favourite(): QuoteItem | null {
    return hasWatchlist() ? fromSpec(this.cell) : null;
  }

  drawHead(): void {
    this.source = this.widget.sourceLabel();
    renew(this.element.firstElementChild, this.head());
    this.figures = $$('.tc-price > *', this.element).map((place) => new LiveText(place));
    this.writePrice();
  }

  private writePrice(): void {
    const [price, change] = this.figures;
    const { text, ch } = getRunningPrice(this.meta);
    price?.write(text, 'num');
    change?.write(...formatChange(ch));
  }

  chooseTimeframe(anchor: HTMLElement): void {
    openItemMenu(anchor, {
      cls: 'term-tfs',
      items: TF_LIST.map((tf) => [tf, tfLabel(tf)]),
      value: this.widget.state.tf,
      onPick: (tf) => {
        this.widget.setTf(tf);
        this.keepTimeframe();
      },
    });
  }

  private keepTimeframe(): void {
    this.cell.tf = this.tf = this.widget.state.tf;
    saveWorkspace();
  }

  chooseVenue(anchor: HTMLElement): void {
    venueMenu(this.widget, anchor, () => this.drawHead());
  }

  private head(): Markup {
    const { meta, widget } = this;
    // Over a replay, today's price would tell how it ends.
    const price = !widget.replay && html`<b></b><small></small>`;
    const favourite = this.favourite();
    const picks = widget.canPickVenue();
    const remove = html`<button type="button" class="tc-close" data-wremove aria-label="${T('Убрать график')}" title="${T('Убрать график')}">${icon('close')}</button>`;
    return html`<span class="tc-name">${meta.coin('xs')}<b class="ell">${meta.title}</b><small class="ell">${meta.name}</small></span>${favourite && star(favourite)}
      <button type="button" class="tc-pick" data-wtf title="${T('Таймфрейм')}" aria-haspopup="listbox" aria-expanded="false">${tfLabel(widget.state.tf)}${icon('chevD')}</button>
      <span class="tc-price">${price}</span>
      <button type="button" class="tc-pick tc-venue" data-wvenue title="${T('Биржа графика')}" ${picks ? html`aria-haspopup="listbox" aria-expanded="false"` : 'disabled'}>${icon('globe', 'tc-globe')}<span class="ell">${this.source}</span>${picks && icon('chevD')}</button>${this.place.removable && remove}`;
  }
}
