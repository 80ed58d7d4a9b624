/** Shows the row of tabs and the current tab, and updates them when data or prices change. */
import { lock } from '../../account/lock';
import { runOrLogError } from '../../app/run-or-log-error';
import { state } from '../../app/state';
import { views } from '../../app/views';
import { confirmAndCloseCharts } from '../../charts/widgets/asset/confirm-close';
import { i18n } from '../../foundation/i18n';
import { emit, on } from '../../foundation/bus';
import { html } from '../../foundation/text/markup';
import { isPopoverOpen } from '../../foundation/ui/menus/popover';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { DisposableStore } from '../kit/disposable-store';
import { openChartInstrumentSearch } from '../search/instrument-search';
import { isCommunityFeedAvailable } from '../side/favourites-and-feed';
import { getChartInstrumentKey } from '../tabs/instrument-info';
import {
  closeTab,
  getCurrentTab,
  listChartsRemovedByChange,
  getNeighbourTabIdOrDiary,
  openInstrumentInTabs,
  removeUnavailableChartsAndDuplicateTabs,
} from '../tabs/tab-rules';
import { isWorkspaceEnabled, saveWorkspace, getWorkspaceState } from '../tabs/workspace-state';
import type { ChartCell, OpenInstrumentOptions, OpenInstrumentRequest, WorkspaceTab, TabRow } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';
import { HiddenTabChartCache } from './hidden-tab-charts';
import { getKeyboardShortcutAction } from './workspace-keys';
import { TabStrip } from './tab-strip';
import { type TabHost, TabView } from './tab-view';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
import { $, $$, createElementFromMarkup } from '../../foundation/ui/elements';

const EDITABLE_SELECTOR = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/**
 * Returns a text that changes with the app's language and translations, and when the community becomes available or
 * unavailable. An open tab can't adapt to these changes, so it has to be created again.
 */
function getDrawingKey(): string {
  return [i18n.wording, isCommunityFeedAvailable()].join();
}

export class WorkspaceScreen implements TabHost {
  tabView: TabView | null = null;
  readonly hiddenTabCharts = new HiddenTabChartCache();
  private readonly element = createElementFromMarkup(html`<div class="term no-swipe" id="term"></div>`);
  private readonly tabStrip = new TabStrip({
    activate: (id) => this.activate(id),
    close: (id) => this.close(id),
    add: () => openChartInstrumentSearch((request) => this.open(request, { newTab: true })),
  });
  private tabDisposables: DisposableStore | null = null;
  private drawingKey = '';
  /** Scroll positions, which an element loses when it is removed from the page. */
  private readonly scrollPositions = new WeakMap<Element, [left: number, top: number]>();

  constructor() {
    for (const tick of ['live', 'quotes'] as const) on(tick, () => this.updatePrices());
    on('data:changed', () => this.onDataChange());
    on('cond', () => this.tabView?.tradingPanel.update());
    on('tz', () => this.redraw());
    on('logos:quotes', () => {
      this.drawTabStrip();
      this.tabView?.onLogoFound();
    });
    addEventListener('resize', () => {
      this.showCurrentTab();
      this.tabStrip.scrollToActiveTab();
    });
    // The listener is on the window, so that all other handlers receive the key first.
    addEventListener('keydown', (event) => this.onKey(event));
    const storeScrollPosition = ({ target }: Event): void => {
      if (target instanceof Element) this.scrollPositions.set(target, [target.scrollLeft, target.scrollTop]);
    };
    this.element.addEventListener('scroll', storeScrollPosition, { capture: true, passive: true });
  }

  /** Inserts the workspace into the main column after the app's shell was drawn. */
  mount(main: HTMLElement): void {
    main.prepend(this.tabStrip.element);
    main.append(this.element);
    if (this.drawingKey !== getDrawingKey()) {
      this.removeTabView();
      this.hiddenTabCharts.destroyUnused(getWorkspaceState().tabs, null);
    }
    this.updateShellClasses(this.tabView !== null);
    this.restoreScrollPositions();
    this.onDataChange();
  }

  private restoreScrollPositions(): void {
    for (const part of $$('*', this.element)) {
      const position = this.scrollPositions.get(part);
      if (position) part.scrollTo(...position);
    }
  }

  /** Changes the tabs. If this would stop a running bot or lose the trades of a replay, the user is asked first. */
  private changeTabsIfConfirmed<T>(change: (tabRow: TabRow) => T, onChanged: (changed: T) => void): void {
    const removedCells = listChartsRemovedByChange(getWorkspaceState(), change);
    const charts = removedCells.flatMap((cell) => this.findCellView(cell)?.widget ?? []);
    confirmAndCloseCharts(charts, () => {
      // The tabs may have changed while the question was open.
      if (listChartsRemovedByChange(getWorkspaceState(), change).every((cell) => removedCells.includes(cell)))
        onChanged(change(getWorkspaceState()));
    });
  }

  private findCellView(cell: ChartCell): ChartCellView | undefined {
    return this.tabView?.cellViews.find((cellView) => cellView.cell === cell) ?? this.hiddenTabCharts.get(cell);
  }

  open(request: OpenInstrumentRequest, options: OpenInstrumentOptions = {}): boolean {
    let opened = true;
    const change = (tabRow: TabRow): ReturnType<typeof openInstrumentInTabs> =>
      openInstrumentInTabs(tabRow, request, options, getChartInstrumentKey);
    this.changeTabsIfConfirmed(change, (changed) => {
      if (changed === 'cell' && this.tabView) {
        saveWorkspace();
        this.tabView.replaceActiveChart();
      } else if (changed) this.saveAndRedrawTab();
      opened = changed !== null;
    });
    return opened;
  }

  /** Shows a tab. `null` or an unknown id shows the diary. */
  activate(id: string | null): void {
    getWorkspaceState().cur = getWorkspaceState().tabs.find((tab) => tab.id === id)?.id ?? null;
    this.draw();
  }

  close(id: string): void {
    this.changeTabsIfConfirmed(
      (tabRow) => closeTab(tabRow, id),
      (closed) => {
        if (!closed) return;
        saveWorkspace();
        this.draw();
      },
    );
  }

  changeTab({ id }: WorkspaceTab, change: (tab: WorkspaceTab) => void): void {
    this.changeTabsIfConfirmed(
      ({ tabs }) => tabs.filter((tab) => tab.id === id).forEach(change),
      () => this.saveAndRedrawTab(),
    );
  }

  private saveAndRedrawTab(): void {
    saveWorkspace();
    this.removeTabView();
    this.draw();
  }

  drawTabStrip(): void {
    this.tabStrip.draw();
  }

  redraw(): void {
    for (const { widget } of this.tabView?.cellViews ?? []) widget.redraw();
  }

  private draw(): void {
    this.showCurrentTab();
    this.drawTabStrip();
  }

  private removeTabView(): void {
    this.tabView = null;
    this.tabDisposables?.dispose();
  }

  private updateShellClasses(isTabVisible: boolean): void {
    const app = $('#app');
    const wasVisible = app?.classList.contains('term-on');
    app?.classList.toggle('term-enabled', isWorkspaceEnabled());
    for (const holder of [app, this.element.parentElement]) holder?.classList.toggle('term-on', isTabVisible);
    if (isTabVisible !== wasVisible) emit('term:shown', isTabVisible);
  }

  /** Shows the current tab, or the diary if no tab is current. If the tab is already visible, it isn't drawn again. */
  private showCurrentTab(): void {
    const tab = isWorkspaceEnabled() ? getCurrentTab(getWorkspaceState()) : null;
    this.updateShellClasses(tab !== null);
    const isUnchanged = tab !== null && tab === this.tabView?.tab;
    if (!isUnchanged) this.removeTabView();
    this.hiddenTabCharts.destroyUnused(getWorkspaceState().tabs, tab);
    if (isUnchanged) return;
    if (!tab) return this.updateDiaryPage();
    const disposables = (this.tabDisposables = new DisposableStore());
    this.drawingKey = getDrawingKey();
    try {
      this.tabView = new TabView(this.element, tab, this, disposables);
      this.restoreScrollPositions();
    } catch (error) {
      console.error('workspace', error);
      this.activate(null);
    }
  }

  /** Updates the diary's page, which isn't updated while a tab covers it. */
  private updateDiaryPage(): void {
    const { viewStale, live, view } = state;
    if (!viewStale || !live || view === null) return;
    state.viewStale = false;
    runOrLogError('update', () => views[view]?.update(live));
  }

  /**
   * Keeps a chart with a running bot or with trades of a replay open when its asset no longer exists, for example
   * because another portfolio was opened. The chart continues with the same market but without the asset.
   */
  private replaceMissingAssets(): void {
    for (const cell of getWorkspaceState().tabs.flatMap(({ cells }) => cells)) {
      const cellView = getChartInstrumentKey(cell) === null ? this.findCellView(cell) : undefined;
      if (!cellView?.widget.losses().length) continue;
      delete cell.a;
      cell.q = { ...cellView.meta.market, name: cellView.meta.title };
    }
  }

  private onDataChange(): void {
    this.replaceMissingAssets();
    if (removeUnavailableChartsAndDuplicateTabs(getWorkspaceState(), getChartInstrumentKey)) saveWorkspace();
    if (this.tabView?.tab !== getCurrentTab(getWorkspaceState()) || !this.tabView?.refreshInstruments())
      this.removeTabView();
    this.draw();
  }

  private updatePrices(): void {
    this.tabStrip.updatePrices();
    this.tabView?.updatePrices();
  }

  private onKey(event: KeyboardEvent): void {
    // When a browser fills in a field automatically, this event has no key.
    if (!event.key || !isWorkspaceEnabled() || isSheetOpen() || lock.isLocked()) return;
    const overChart =
      this.tabView !== null && !findClosestTarget(event, EDITABLE_SELECTOR) && !isPopoverOpen() && !state.overlay;
    const action = getKeyboardShortcutAction(event, { hasTabs: getWorkspaceState().tabs.length > 0, overChart });
    if (!action) return;
    event.preventDefault();
    if (action === 'search')
      openChartInstrumentSearch((request) => this.open(request, { here: true }), { text: event.key });
    else if (action === 'close') this.close(getWorkspaceState().cur ?? '');
    else this.activate(getNeighbourTabIdOrDiary(getWorkspaceState(), action === 'next' ? 1 : -1));
  }
}
