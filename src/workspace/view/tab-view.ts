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
  open(request: OpenRequest, how: OpenOptions): boolean;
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
      for (const shown of this.cells) desk.kept.put(shown);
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
    const { element, life } = this;
    element.addEventListener('click', (event) => handleButtonPress(this, event));
    element.addEventListener('pointerdown', (event) => this.pressed(event), true);
    life.add(QZ.on('alerts:changed', () => this.syncBar()));
    life.add(onStudiesRefresh(() => this.syncBar()));
    life.add(onChange(() => this.favouritesChanged()));
  }

  private part(selector: string): HTMLElement {
    return requireElement(this.element, selector);
  }

  private showCell(cell: ChartCell, put: (element: HTMLElement) => void): ChartCellView {
    const described = meta(cell);
    if (!described) throw new Error('a cell without a chart');
    const hooks = { ...this.demo.hooks, trade: () => workspace().trade && this.active().cell === cell };
    const place = { removable: this.tab.cells.length > 1, hooks };
    const kept = this.desk.kept.take(cell);
    if (kept?.meta.inst.key === described.inst.key) {
      kept.reattach(described, place, put);
      return kept;
    }
    kept?.destroy();
    return new ChartCellView(cell, described, place, put);
  }

  active(): ChartCellView {
    const shown = this.cells[this.activeAt];
    if (!shown) throw new Error('a tab without a chart');
    return shown;
  }

  open(request: OpenRequest, how: OpenOptions): boolean {
    return this.desk.open(request, how);
  }

  postPicture(): Promise<PostPicture> {
    return shotJpeg(this.active());
  }

  /** A click makes a chart active, unless it removes the chart. */
  private pressed(event: PointerEvent): void {
    const at = this.cells.findIndex(({ element }) => element === closestTarget(event, '.term-cell'));
    if (at < 0 || at === this.activeAt || closestTarget(event, '[data-wremove]')) return;
    this.activeAt = this.tab.act = at;
    saveWorkspace();
    this.followActive();
  }

  private showActive(): void {
    const active = this.active();
    const { kit } = active.widget;
    const tools = this.part('.term-tools');
    for (const shown of this.cells) shown.element.classList.toggle('active', shown === active && this.cells.length > 1);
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
    const fresh = this.cells.flatMap((shown, i) => {
      const described = shown.cell === cells[i] ? meta(shown.cell) : null;
      return described && described.inst.key === shown.meta.inst.key ? [{ shown, described }] : [];
    });
    if (fresh.length !== this.cells.length || fresh.length !== cells.length) return false;
    for (const { shown, described } of fresh) shown.take(described);
    this.setWatch();
    this.demo.apply();
    this.side.refresh();
    return true;
  }

  /** Only favourites from TradingView are added, because the price loop polls those of the exchanges anyway. */
  private setWatch(): void {
    const favourites = hasWatchlist() ? instruments().filter(({ src }) => src === 'tv') : [];
    this.watch.set([...this.cells.map((shown) => shown.meta.market), ...favourites]);
  }

  private favouritesChanged(): void {
    this.setWatch();
    for (const shown of this.cells) shown.drawHead();
  }

  onLogoFound(): void {
    for (const shown of this.cells) shown.drawHead();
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
    attemptAll('workspace', [...this.cells.map((shown) => () => shown.live()), this.demo.live, () => this.side.live()]);
  }
}
