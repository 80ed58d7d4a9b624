/** The workspace in the shell: its row of tabs, the tab that is on screen, and what keeps both current. */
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

/** What a tab is drawn with once and for all. While it stays, the charts outlive a new drawing of the shell. */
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
  /** An element that leaves the page forgets how far it was scrolled. */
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
    // On the window: every other handler has had the key before.
    addEventListener('keydown', (event) => this.onKey(event));
    const remember = ({ target }: Event): void => {
      if (target instanceof Element) this.scrolled.set(target, [target.scrollLeft, target.scrollTop]);
    };
    this.element.addEventListener('scroll', remember, { capture: true, passive: true });
  }

  /** Into the main column of a shell that was just drawn. */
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
      const place = this.scrolled.get(part);
      if (place) part.scrollTo(...place);
    }
  }

  /** Something may run on a chart that the change would close: then the person is asked first. */
  private alter<T>(change: (row: TabRow) => T, then: (changed: T) => void): void {
    const going = findRemovedCells(workspace(), change);
    const charts = going.flatMap((cell) => this.chartOf(cell)?.widget ?? []);
    confirmAndCloseCharts(charts, () => {
      // The row may have changed since the question.
      if (findRemovedCells(workspace(), change).every((cell) => going.includes(cell))) then(change(workspace()));
    });
  }

  private chartOf(cell: ChartCell): ChartCellView | undefined {
    return this.view?.cells.find((shown) => shown.cell === cell) ?? this.kept.of(cell);
  }

  open(request: OpenRequest, how: OpenOptions = {}): boolean {
    let opened = true;
    const change = (row: TabRow): ReturnType<typeof openInTabs> => openInTabs(row, request, how, instKey);
    this.alter(change, (changed) => {
      if (changed === 'cell' && this.view) {
        saveWorkspace();
        this.view.replaceActiveChart();
      } else if (changed) this.tabChanged();
      opened = changed !== null;
    });
    return opened;
  }

  /** Null, or an id that no tab has, is the diary. */
  activate(id: string | null): void {
    workspace().cur = workspace().tabs.find((tab) => tab.id === id)?.id ?? null;
    this.draw();
  }

  close(id: string): void {
    this.alter(
      (row) => closeTab(row, id),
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

  private mark(on: boolean): void {
    const app = $('#app');
    const was = app?.classList.contains('term-on');
    app?.classList.toggle('term-enabled', enabled());
    for (const holder of [app, this.element.parentElement]) holder?.classList.toggle('term-on', on);
    if (on !== was) QZ.emit('term:shown', on);
  }

  /** The tab that is on screen already stays as it is. */
  private show(): void {
    const tab = enabled() ? getCurrentTab(workspace()) : null;
    this.mark(tab !== null);
    const stays = tab !== null && tab === this.view?.tab;
    if (!stays) this.takeDown();
    this.kept.destroyUnused(workspace().tabs, tab);
    if (stays) return;
    if (!tab) return this.showDiary();
    const life = (this.life = new DisposableStore());
    this.drawn = drawnWith();
    try {
      this.view = new TabView(this.element, tab, this, life);
      this.scrollBack();
    } catch (error) {
      console.error('workspace', error);
      this.activate(null);
    }
  }

  /** The page under a tab got no ticks. */
  private showDiary(): void {
    const { viewStale, live, view } = state;
    if (!viewStale || !live || view === null) return;
    state.viewStale = false;
    attempt('update', () => views[view]?.update(live));
  }

  /** A chart with something to lose outlives its asset, which another portfolio may not have: it shows the same quote. */
  private keepRunning(): void {
    for (const cell of workspace().tabs.flatMap(({ cells }) => cells)) {
      const shown = instKey(cell) === null ? this.chartOf(cell) : undefined;
      if (!shown?.widget.losses().length) continue;
      delete cell.a;
      cell.q = { ...shown.meta.market, name: shown.meta.title };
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
    // A field that the browser fills in by itself sends this event without a key.
    if (!event.key || !enabled() || sheetOpen() || QZ.lock?.isLocked()) return;
    const overChart = this.view !== null && !closestTarget(event, FIELD) && !isPopoverOpen() && !state.overlay;
    const meaning = getKeyAction(event, { hasTabs: workspace().tabs.length > 0, overChart });
    if (!meaning) return;
    event.preventDefault();
    if (meaning === 'search') pick((request) => this.open(request, { here: true }), { text: event.key });
    else if (meaning === 'close') this.close(workspace().cur ?? '');
    else this.activate(getNeighbourTab(workspace(), meaning === 'next' ? 1 : -1));
  }
}
