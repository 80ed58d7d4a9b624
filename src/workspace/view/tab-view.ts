/** The visible tab: its toolbar, drawing tools, charts, side panel and trading panel. */
import { attemptAll } from '../../app/attempt';
import { tick } from '../../app/live/tick';
import { onStudiesRefresh } from '../../charts/indicators/refresh';
import { setActive } from '../../charts/kit/active-kit';
import { requireElement } from '../../charts/widgets/chart-controls';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { instruments, onChange } from '../favourites/record';
import { closestTarget } from '../../foundation/ui/click-delegation';
import type { DisposableStore } from '../kit/disposable-store';
import { SidePanel } from '../side/panel';
import type { SidePanelHost, PostPicture } from '../side/types';
import { fitCellsToLayout } from '../tabs/layouts';
import { meta } from '../tabs/instrument-info';
import { hasWatchlist, saveWorkspace, workspace } from '../tabs/state';
import type { ChartCell, OpenOptions, OpenRequest, WorkspaceTab } from '../tabs/types';
import { PolledMarkets } from '../tabs/polled-markets';
import { drawToolbar } from './toolbar';
import { ChartCellView } from './chart-cell-view';
import { DemoPanel } from './demo-panel';
import type { BackgroundCharts } from './background-charts';
import { shotJpeg } from './screenshot';
import { handleButtonPress } from './button-actions';
import './tab.css';
import { el } from '../../foundation/ui/elements';

/** The functions of the workspace that a tab uses. */
export interface TabHost {
  readonly kept: BackgroundCharts;
  open(request: OpenRequest, options: OpenOptions): boolean;
  /** Changes the cells of a tab. Charts that stay aren't created again. */
  changeTab(tab: WorkspaceTab, change: (tab: WorkspaceTab) => void): void;
  drawStrip(): void;
}

export class TabView implements SidePanelHost {
  readonly cells: ChartCellView[] = [];
  readonly side: SidePanel;
  readonly demo: DemoPanel;
  private readonly element: HTMLElement;
  private readonly watch = new PolledMarkets();
  /**
   * The index of the active chart. It is separate from the tab's stored state, which may have lost cells before this
   * view is updated.
   */
  private activeAt: number;

  constructor(
    host: HTMLElement,
    readonly tab: WorkspaceTab,
    readonly desk: TabHost,
    readonly life: DisposableStore,
  ) {
    fitCellsToLayout(tab);
    this.activeAt = tab.act;
    this.element =
      el(html`<div class="term-tab"><div class="term-bar"></div><div class="term-body"><div class="term-tools"></div>
      <div class="term-main"><div class="term-grid" data-lay="${tab.lay}"></div><div class="term-trade" hidden></div></div></div></div>`);
    host.append(this.element);
    life.add(() => setActive(null));
    life.add(() => this.element.remove());
    life.add(() => closePopoverAnchoredIn(this.element));
    life.add(() => this.watch.set([]));
    life.add(() => {
      for (const cellView of this.cells) desk.kept.put(cellView);
    });
    this.demo = new DemoPanel(this.part('.term-trade'), this);
    for (const cell of tab.cells)
      this.cells.push(this.showCell(cell, (element) => this.part('.term-grid').append(element)));
    this.side = new SidePanel(this.part('.term-body'), this, life);
    this.setWatch();
    this.showActive();
    this.listen();
  }

  private listen(): void {
    const { element, life: disposables } = this;
    element.addEventListener('click', (event) => handleButtonPress(this, event));
    element.addEventListener('pointerdown', (event) => this.pressed(event), true);
    disposables.add(QZ.on('alerts:changed', () => this.syncBar()));
    disposables.add(onStudiesRefresh(() => this.syncBar()));
    disposables.add(onChange(() => this.favouritesChanged()));
  }

  private part(selector: string): HTMLElement {
    return requireElement(this.element, selector);
  }

  private showCell(cell: ChartCell, insertElement: (element: HTMLElement) => void): ChartCellView {
    const instrument = meta(cell);
    if (!instrument) throw new Error('a cell without a chart');
    const hooks = { ...this.demo.hooks, trade: () => workspace().trade && this.active().cell === cell };
    const options = { removable: this.tab.cells.length > 1, hooks };
    const existingView = this.desk.kept.take(cell);
    if (existingView?.meta.inst.key === instrument.inst.key) {
      existingView.reattach(instrument, options, insertElement);
      return existingView;
    }
    existingView?.destroy();
    return new ChartCellView(cell, instrument, options, insertElement);
  }

  active(): ChartCellView {
    const cellView = this.cells[this.activeAt];
    if (!cellView) throw new Error('a tab without a chart');
    return cellView;
  }

  open(request: OpenRequest, options: OpenOptions): boolean {
    return this.desk.open(request, options);
  }

  postPicture(): Promise<PostPicture> {
    return shotJpeg(this.active());
  }

  /** A click makes a chart active, unless it removes the chart. */
  private pressed(event: PointerEvent): void {
    const index = this.cells.findIndex(({ element }) => element === closestTarget(event, '.term-cell'));
    if (index < 0 || index === this.activeAt || closestTarget(event, '[data-wremove]')) return;
    this.activeAt = this.tab.act = index;
    saveWorkspace();
    this.followActive();
  }

  private showActive(): void {
    const active = this.active();
    const { kit } = active.widget;
    const tools = this.part('.term-tools');
    for (const cellView of this.cells)
      cellView.element.classList.toggle('active', cellView === active && this.cells.length > 1);
    closePopoverAnchoredIn(tools);
    tools.replaceChildren(kit?.drawings.toolbar({ vertical: true, studies: false }) ?? '');
    setActive(kit);
    this.demo.apply();
  }

  private followActive(): void {
    this.showActive();
    this.desk.drawStrip();
    this.side.follow();
  }

  /** Shows the new instrument of the active cell. The other charts stay as they are. */
  replaceActiveChart(): void {
    const old = this.active();
    const cell = this.tab.cells[this.activeAt];
    if (!cell) return;
    old.destroy();
    this.cells[this.activeAt] = this.showCell(cell, (element) => old.element.replaceWith(element));
    this.setWatch();
    this.followActive();
    void tick(true);
  }

  /**
   * Updates the instruments after the diary changed. Returns false if the tab's instruments are no longer those that
   * are shown, so that the tab has to be drawn again.
   */
  refreshInstruments(): boolean {
    const { cells } = this.tab;
    const updates = this.cells.flatMap((cellView, i) => {
      const instrument = cellView.cell === cells[i] ? meta(cellView.cell) : null;
      return instrument && instrument.inst.key === cellView.meta.inst.key
        ? [{ shown: cellView, described: instrument }]
        : [];
    });
    if (updates.length !== this.cells.length || updates.length !== cells.length) return false;
    for (const { shown: cellView, described: instrument } of updates) cellView.take(instrument);
    this.setWatch();
    this.demo.apply();
    this.side.refresh();
    return true;
  }

  /** Only favourites from TradingView are added, because the price loop polls those of the exchanges anyway. */
  private setWatch(): void {
    const favourites = hasWatchlist() ? instruments().filter(({ src }) => src === 'tv') : [];
    this.watch.set([...this.cells.map((cellView) => cellView.meta.market), ...favourites]);
  }

  private favouritesChanged(): void {
    this.setWatch();
    for (const cellView of this.cells) cellView.drawHead();
  }

  onLogoFound(): void {
    for (const cellView of this.cells) cellView.drawHead();
    this.syncBar();
    if (hasWatchlist()) this.side.refresh();
  }

  syncBar(): void {
    if (!this.life.ended) drawToolbar(this.part('.term-bar'), this.tab, this.active());
  }

  refreshLines(): void {
    if (!this.life.ended) for (const { widget } of this.cells) widget.refreshLines();
  }

  live(): void {
    attemptAll('workspace', [
      ...this.cells.map((cellView) => () => cellView.live()),
      this.demo.live,
      () => this.side.live(),
    ]);
  }
}
