/** The visible tab: its toolbar, drawing tools, charts, side panel and trading panel. */
import { runAllOrLogErrors } from '../../app/run-or-log-error';
import { updatePricesAndFigures } from '../../app/live/tick';
import { onStudiesRefresh } from '../../charts/indicators/refresh-studies';
import { setChartForKeyboardShortcuts } from '../../charts/kit/active-kit';
import { on } from '../../foundation/bus';
import { html } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { listFavouriteInstruments, onFavouritesChange } from '../favourites/favourites-store';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import type { DisposableStore } from '../kit/disposable-store';
import { SidePanel } from '../side/side-panel';
import type { SidePanelHost, PostPicture } from '../side/types';
import { fitChartsToTabLayout } from '../tabs/tab-layouts';
import { getInstrumentInfo } from '../tabs/instrument-info';
import { isDesktopApp, saveWorkspace, getWorkspaceState } from '../tabs/workspace-state';
import type { ChartCell, OpenInstrumentOptions, OpenInstrumentRequest, WorkspaceTab } from '../tabs/types';
import { MarketPollingSubscription } from '../tabs/market-polling-subscription';
import { drawWorkspaceToolbar } from './toolbar';
import { ChartCellView } from './chart-cell-view';
import { TabTradingPanel } from './tab-trading-panel';
import type { HiddenTabChartCache } from './hidden-tab-charts';
import { createPostPicture } from './chart-image';
import { handleTabButtonClick } from './button-actions';
import './tab.css';
import { createElementFromMarkup, requireElement } from '../../foundation/ui/elements';

/** The functions of the workspace that a tab uses. */
export interface TabHost {
  readonly hiddenTabCharts: HiddenTabChartCache;
  open(request: OpenInstrumentRequest, options: OpenInstrumentOptions): boolean;
  /**
   * Changes the cells or the layout of a tab. If this would stop a running bot or lose the trades of a replay, the user
   * is asked first. `change` is also tried on a copy of the tab, so it may change nothing but its argument.
   */
  changeTab(tab: WorkspaceTab, change: (tab: WorkspaceTab) => void): void;
  drawTabStrip(): void;
}

export class TabView implements SidePanelHost {
  readonly cellViews: ChartCellView[] = [];
  readonly sidePanel: SidePanel;
  readonly tradingPanel: TabTradingPanel;
  private readonly element: HTMLElement;
  private readonly polledMarkets = new MarketPollingSubscription();
  /**
   * The index of the active chart in this view. The index in the tab's stored state can differ for a moment, after a
   * chart was removed from the tab and before this view is updated.
   */
  private activeIndex: number;

  constructor(
    host: HTMLElement,
    readonly tab: WorkspaceTab,
    readonly tabHost: TabHost,
    readonly disposables: DisposableStore,
  ) {
    fitChartsToTabLayout(tab);
    this.activeIndex = tab.act;
    this.element =
      createElementFromMarkup(html`<div class="term-tab"><div class="term-bar"></div><div class="term-body"><div class="term-tools"></div>
      <div class="term-main"><div class="term-grid" data-lay="${tab.lay}"></div><div class="term-trade" hidden></div></div></div></div>`);
    host.append(this.element);
    disposables.add(() => setChartForKeyboardShortcuts(null));
    disposables.add(() => this.element.remove());
    disposables.add(() => closePopoverAnchoredIn(this.element));
    disposables.add(() => this.polledMarkets.set([]));
    disposables.add(() => {
      for (const cellView of this.cellViews) tabHost.hiddenTabCharts.add(cellView);
    });
    this.tradingPanel = new TabTradingPanel(this.findPart('.term-trade'), this);
    for (const cell of tab.cells)
      this.cellViews.push(this.createCellView(cell, (element) => this.findPart('.term-grid').append(element)));
    this.sidePanel = new SidePanel(this.findPart('.term-body'), this, disposables);
    this.updatePolledMarkets();
    this.updateActiveChart();
    this.listen();
  }

  private listen(): void {
    const { element, disposables } = this;
    element.addEventListener('click', (event) => handleTabButtonClick(this, event));
    element.addEventListener('pointerdown', (event) => this.onPointerDown(event), true);
    disposables.add(on('alerts:changed', () => this.drawToolbar()));
    disposables.add(onStudiesRefresh(() => this.drawToolbar()));
    disposables.add(onFavouritesChange(() => this.onFavouritesChange()));
  }

  private findPart(selector: string): HTMLElement {
    return requireElement(this.element, selector);
  }

  private createCellView(cell: ChartCell, insertElement: (element: HTMLElement) => void): ChartCellView {
    const instrument = getInstrumentInfo(cell);
    if (!instrument) throw new Error('a cell without a chart');
    const hooks = {
      ...this.tradingPanel.hooks,
      trade: () => getWorkspaceState().trade && this.getActiveCell().cell === cell,
    };
    const options = { removable: this.tab.cells.length > 1, hooks };
    const existingView = this.tabHost.hiddenTabCharts.take(cell);
    if (existingView?.meta.inst.key === instrument.inst.key) {
      existingView.reattach(instrument, options, insertElement);
      return existingView;
    }
    existingView?.destroy();
    return new ChartCellView(cell, instrument, options, insertElement);
  }

  getActiveCell(): ChartCellView {
    const cellView = this.cellViews[this.activeIndex];
    if (!cellView) throw new Error('a tab without a chart');
    return cellView;
  }

  open(request: OpenInstrumentRequest, options: OpenInstrumentOptions): boolean {
    return this.tabHost.open(request, options);
  }

  postPicture(): Promise<PostPicture> {
    return createPostPicture(this.getActiveCell());
  }

  /** Makes the clicked chart the active one, unless the click removes it. */
  private onPointerDown(event: PointerEvent): void {
    const index = this.cellViews.findIndex(({ element }) => element === findClosestTarget(event, '.term-cell'));
    if (index < 0 || index === this.activeIndex || findClosestTarget(event, '[data-wremove]')) return;
    this.activeIndex = this.tab.act = index;
    saveWorkspace();
    this.onActiveChartChange();
  }

  private updateActiveChart(): void {
    const active = this.getActiveCell();
    const { kit } = active.widget;
    const tools = this.findPart('.term-tools');
    for (const cellView of this.cellViews)
      cellView.element.classList.toggle('active', cellView === active && this.cellViews.length > 1);
    closePopoverAnchoredIn(tools);
    tools.replaceChildren(kit?.drawings.toolbar({ vertical: true, studies: false }) ?? '');
    setChartForKeyboardShortcuts(kit);
    this.tradingPanel.update();
  }

  private onActiveChartChange(): void {
    this.updateActiveChart();
    this.tabHost.drawTabStrip();
    this.sidePanel.onActiveChartChange();
  }

  /** Shows the new instrument of the active cell. The other charts stay as they are. */
  replaceActiveChart(): void {
    const old = this.getActiveCell();
    const cell = this.tab.cells[this.activeIndex];
    if (!cell) return;
    old.destroy();
    this.cellViews[this.activeIndex] = this.createCellView(cell, (element) => old.element.replaceWith(element));
    this.updatePolledMarkets();
    this.onActiveChartChange();
    void updatePricesAndFigures(true);
  }

  /**
   * Updates the instruments after the diary changed. Returns false if the tab's instruments are no longer those that
   * are shown, so that the tab has to be drawn again.
   */
  refreshInstruments(): boolean {
    const { cells } = this.tab;
    const updates = this.cellViews.flatMap((cellView, i) => {
      const instrument = cellView.cell === cells[i] ? getInstrumentInfo(cellView.cell) : null;
      return instrument && instrument.inst.key === cellView.meta.inst.key
        ? [{ shown: cellView, described: instrument }]
        : [];
    });
    if (updates.length !== this.cellViews.length || updates.length !== cells.length) return false;
    for (const { shown: cellView, described: instrument } of updates) cellView.setInstrument(instrument);
    this.updatePolledMarkets();
    this.tradingPanel.update();
    this.sidePanel.refresh();
    return true;
  }

  /**
   * Keeps the prices of the tab's charts up to date, and in the desktop app also those of the favourites from
   * TradingView. Favourites from exchanges needn't be added, because the price loop polls them anyway.
   */
  private updatePolledMarkets(): void {
    const favourites = isDesktopApp() ? listFavouriteInstruments().filter(({ src }) => src === 'tv') : [];
    this.polledMarkets.set([...this.cellViews.map((cellView) => cellView.meta.market), ...favourites]);
  }

  private onFavouritesChange(): void {
    this.updatePolledMarkets();
    for (const cellView of this.cellViews) cellView.drawHeader();
  }

  onLogoFound(): void {
    for (const cellView of this.cellViews) cellView.drawHeader();
    this.drawToolbar();
    if (isDesktopApp()) this.sidePanel.refresh();
  }

  drawToolbar(): void {
    if (!this.disposables.isDisposed) drawWorkspaceToolbar(this.findPart('.term-bar'), this.tab, this.getActiveCell());
  }

  refreshLines(): void {
    if (!this.disposables.isDisposed) for (const { widget } of this.cellViews) widget.refreshLines();
  }

  updatePrices(): void {
    runAllOrLogErrors('workspace', [
      ...this.cellViews.map((cellView) => () => cellView.updatePrices()),
      this.tradingPanel.updatePrices,
      () => this.sidePanel.updatePrices(),
    ]);
  }
}
