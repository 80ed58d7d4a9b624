/** Shows the row of tabs and the current tab, and updates them when data or prices change. */
import { attempt } from '../../app/attempt';
import { state } from '../../app/state';
import { views } from '../../app/views';
import { confirmAndCloseCharts } from '../../charts/widgets/asset/confirm-close';
import { i18n } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { isPopoverOpen } from '../../foundation/ui/menus/popover';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { DisposableStore } from '../kit/disposable-store';
import { pick } from '../search/sheet';
import { hasFeed } from '../side/guest-panels';
import { instKey } from '../tabs/instrument-info';
import { closeTab, getCurrentTab, findRemovedCells, getNeighbourTab, openInTabs, prune } from '../tabs/rules';
import { enabled, saveWorkspace, workspace } from '../tabs/state';
import type { ChartCell, OpenOptions, OpenRequest, WorkspaceTab, TabRow } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';
import { BackgroundCharts } from './background-charts';
import { getKeyAction } from './keys';
import { TabStrip } from './tab-strip';
import { type TabHost, TabView } from './tab-view';
import { sheetOpen } from '../../foundation/ui/sheets/stack';
import { $, $$, el } from '../../foundation/ui/elements';

const FIELD = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/**
 * Returns a key of what a tab can't update after it was drawn. If the key changes, the tab is created again; otherwise
 * its charts stay when the app's shell is drawn again.
 */
function drawnWith(): string {
  return [i18n.wording, hasFeed()].join();
}

export class WorkspaceScreen implements TabHost {
  view: TabView | null = null;
  readonly kept = new BackgroundCharts();
  private readonly element = el(html`<div class="term no-swipe" id="term"></div>`);
  private readonly strip = new TabStrip({
    activate: (id) => this.activate(id),
    close: (id) => this.close(id),
    add: () => pick((request) => this.open(request, { newTab: true })),
  });
  private life: DisposableStore | null = null;
  private drawn = '';
  /** Scroll positions, which an element loses when it is removed from the page. */
  private readonly scrolled = new WeakMap<Element, [left: number, top: number]>();

  constructor() {
    for (const tick of ['live', 'quotes'] as const) QZ.on(tick, () => this.live());
    QZ.on('data:changed', () => this.dataChanged());
    QZ.on('cond', () => this.view?.demo.apply());
    QZ.on('tz', () => this.redraw());
    QZ.on('logos:quotes', () => {
      this.drawStrip();
      this.view?.onLogoFound();
    });
    addEventListener('resize', () => {
      this.show();
      this.strip.bringIntoView();
    });
    // The listener is on the window, so that all other handlers receive the key first.
    addEventListener('keydown', (event) => this.onKey(event));
    const storeScrollPosition = ({ target }: Event): void => {
      if (target instanceof Element) this.scrolled.set(target, [target.scrollLeft, target.scrollTop]);
    };
    this.element.addEventListener('scroll', storeScrollPosition, { capture: true, passive: true });
  }

  /** Inserts the workspace into the main column after the app's shell was drawn. */
  mount(main: HTMLElement): void {
    main.prepend(this.strip.element);
    main.append(this.element);
    if (this.drawn !== drawnWith()) {
      this.takeDown();
      this.kept.destroyUnused(workspace().tabs, null);
    }
    this.mark(this.view !== null);
    this.scrollBack();
    this.dataChanged();
  }

  private scrollBack(): void {
    for (const part of $$('*', this.element)) {
      const position = this.scrolled.get(part);
      if (position) part.scrollTo(...position);
    }
  }

  /** Changes the tabs. If a replay or a running bot would be lost, the user is asked first. */
  private alter<T>(change: (tabRow: TabRow) => T, onChanged: (changed: T) => void): void {
    const removedCells = findRemovedCells(workspace(), change);
    const charts = removedCells.flatMap((cell) => this.chartOf(cell)?.widget ?? []);
    confirmAndCloseCharts(charts, () => {
      // The tabs may have changed while the question was open.
      if (findRemovedCells(workspace(), change).every((cell) => removedCells.includes(cell)))
        onChanged(change(workspace()));
    });
  }

  private chartOf(cell: ChartCell): ChartCellView | undefined {
    return this.view?.cells.find((cellView) => cellView.cell === cell) ?? this.kept.of(cell);
  }

  open(request: OpenRequest, options: OpenOptions = {}): boolean {
    let opened = true;
    const change = (tabRow: TabRow): ReturnType<typeof openInTabs> => openInTabs(tabRow, request, options, instKey);
    this.alter(change, (changed) => {
      if (changed === 'cell' && this.view) {
        saveWorkspace();
        this.view.replaceActiveChart();
      } else if (changed) this.tabChanged();
      opened = changed !== null;
    });
    return opened;
  }

  /** Shows a tab. `null` or an unknown id shows the diary. */
  activate(id: string | null): void {
    workspace().cur = workspace().tabs.find((tab) => tab.id === id)?.id ?? null;
    this.draw();
  }

  close(id: string): void {
    this.alter(
      (tabRow) => closeTab(tabRow, id),
      (closed) => {
        if (!closed) return;
        saveWorkspace();
        this.draw();
      },
    );
  }

  changeTab({ id }: WorkspaceTab, change: (tab: WorkspaceTab) => void): void {
    this.alter(
      ({ tabs }) => tabs.filter((tab) => tab.id === id).forEach(change),
      () => this.tabChanged(),
    );
  }

  private tabChanged(): void {
    saveWorkspace();
    this.takeDown();
    this.draw();
  }

  drawStrip(): void {
    this.strip.draw();
  }

  redraw(): void {
    for (const { widget } of this.view?.cells ?? []) widget.redraw();
  }

  private draw(): void {
    this.show();
    this.drawStrip();
  }

  private takeDown(): void {
    this.view = null;
    this.life?.end();
  }

  private mark(isTabVisible: boolean): void {
    const app = $('#app');
    const wasVisible = app?.classList.contains('term-on');
    app?.classList.toggle('term-enabled', enabled());
    for (const holder of [app, this.element.parentElement]) holder?.classList.toggle('term-on', isTabVisible);
    if (isTabVisible !== wasVisible) QZ.emit('term:shown', isTabVisible);
  }

  /** Shows the current tab. If it is already visible, nothing is drawn again. */
  private show(): void {
    const tab = enabled() ? getCurrentTab(workspace()) : null;
    this.mark(tab !== null);
    const isUnchanged = tab !== null && tab === this.view?.tab;
    if (!isUnchanged) this.takeDown();
    this.kept.destroyUnused(workspace().tabs, tab);
    if (isUnchanged) return;
    if (!tab) return this.showDiary();
    const disposables = (this.life = new DisposableStore());
    this.drawn = drawnWith();
    try {
      this.view = new TabView(this.element, tab, this, disposables);
      this.scrollBack();
    } catch (error) {
      console.error('workspace', error);
      this.activate(null);
    }
  }

  /** Updates the diary's page, which isn't updated while a tab covers it. */
  private showDiary(): void {
    const { viewStale, live, view } = state;
    if (!viewStale || !live || view === null) return;
    state.viewStale = false;
    attempt('update', () => views[view]?.update(live));
  }

  /**
   * If a chart with a replay or bot shows an asset that no longer exists, for example after a change of the portfolio,
   * the chart continues with a quote of the same market.
   */
  private keepRunning(): void {
    for (const cell of workspace().tabs.flatMap(({ cells }) => cells)) {
      const cellView = instKey(cell) === null ? this.chartOf(cell) : undefined;
      if (!cellView?.widget.losses().length) continue;
      delete cell.a;
      cell.q = { ...cellView.meta.market, name: cellView.meta.title };
    }
  }

  private dataChanged(): void {
    this.keepRunning();
    if (prune(workspace(), instKey)) saveWorkspace();
    if (this.view?.tab !== getCurrentTab(workspace()) || !this.view?.refreshInstruments()) this.takeDown();
    this.draw();
  }

  private live(): void {
    this.strip.live();
    this.view?.live();
  }

  private onKey(event: KeyboardEvent): void {
    // When a browser fills in a field automatically, this event has no key.
    if (!event.key || !enabled() || sheetOpen() || QZ.lock?.isLocked()) return;
    const overChart = this.view !== null && !closestTarget(event, FIELD) && !isPopoverOpen() && !state.overlay;
    const action = getKeyAction(event, { hasTabs: workspace().tabs.length > 0, overChart });
    if (!action) return;
    event.preventDefault();
    if (action === 'search') pick((request) => this.open(request, { here: true }), { text: event.key });
    else if (action === 'close') this.close(workspace().cur ?? '');
    else this.activate(getNeighbourTab(workspace(), action === 'next' ? 1 : -1));
  }
}
