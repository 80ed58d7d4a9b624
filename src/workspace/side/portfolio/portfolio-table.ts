/** The open portfolio's assets in the side panel, grouped and sorted as the user chose. */
import { isSoldOut } from '../../../app/kit/assets/format-asset';
import { getAssetRowsIncludingSoldToday } from '../../../app/kit/assets/sort';
import { getAssetRowKey } from '../../../app/kit/assets/table';
import { areCategoriesEnabled } from '../../../app/pages/tabs';
import { state } from '../../../app/state';
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import { engine } from '../../../diary/engine';
import { type AssetRow, divideAssetRowsByCategory } from '../../../diary/figures/asset-rows';
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { ListColumns, type SortOrder } from '../../columns/list-columns';
import { throttleUpdates } from '../../kit/events';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';
import { PriceChangeHighlighter } from '../../kit/price-flashes';
import { KeyedListRenderer } from '../../kit/keyed-list-renderer';
import type { DisposableStore } from '../../kit/disposable-store';
import { saveWorkspace, getWorkspaceState } from '../../tabs/workspace-state';
import { PORTFOLIO_GROUPINGS, PORTFOLIO_SORTINGS, type WorkspaceState } from '../../tabs/types';
import { renderNoInstrumentsNote, openInstrumentOnRowClick } from '../instrument-list';
import type { SidePanelHost, SidePanelContent, CreateSidePanelContent } from '../types';
import { groupAssetRows } from './asset-groups';
import {
  renderAssetRow,
  renderAssetGroupHead,
  getPortfolioColumns,
  renderPortfolioControls,
  renderPortfolioSummary,
} from './markup';
import './portfolio.css';
import { openDropdownMenu } from '../../../foundation/ui/menus/menus';
import { vibrate, requireElement } from '../../../foundation/ui/elements';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';

const listGroupings = () => PORTFOLIO_GROUPINGS.filter(([id]) => id !== 'cat' || areCategoriesEnabled());
const getGrouping = (): string => listGroupings().find(([id]) => id === getWorkspaceState().portGroup)?.[0] ?? 'none';
const getSortOrder = (): SortOrder => ({
  key: getWorkspaceState().portSort ?? 'value',
  dir: getWorkspaceState().portDir ?? 'desc',
});
const getRowKey = (row: AssetRow): string => `row:${getAssetRowKey(row)}`;

function renderFootnote(): Markup {
  const text = T(
    'Нажатие меняет график. Ctrl + нажатие — в новой вкладке. Ширина столбцов — за край заголовка, состав — ⋮ или правая кнопка.',
  );
  return html`<p class="term-note">${text}</p>`;
}

class PortfolioTable implements SidePanelContent {
  readonly updatePrices: () => void;
  private readonly rows: KeyedListRenderer;
  private readonly flashes: PriceChangeHighlighter;
  private activeColumns: { list: string; set: ListColumns; life: DisposableStore } | null = null;

  constructor(
    private readonly host: HTMLElement,
    private readonly charts: SidePanelHost,
    private readonly disposables: DisposableStore,
  ) {
    setInnerHtml(
      host,
      html`<div class="tp-sum"></div><div class="tp-controls"></div>
        <div class="kc-list"><div class="kc-head"></div><div class="tp-rows"></div></div><div class="tp-foot"></div>`,
    );
    this.rows = new KeyedListRenderer(requireElement(host, '.tp-rows'));
    this.flashes = new PriceChangeHighlighter(disposables);
    // The rows aren't sorted again while the mouse button is pressed. Otherwise the click could open another
    // instrument.
    this.updatePrices = throttleUpdates(disposables, () => {
      if (!host.querySelector('.ui-pick.open, .kc-row:active')) this.onActiveChartChange();
    });
    openInstrumentOnRowClick(host, charts);
    bindButtonClicks(host, disposables.signal, {
      uipick: (name, button) => this.openMenu(name, button),
      tpdir: () => this.toggleSort(getSortOrder().key),
    });
    host.addEventListener('click', (event) => {
      const key = findClosestTarget(event, '[data-kcsort]')?.dataset['kcsort'];
      if (key && !findClosestTarget(event, '[data-kcr]')) this.toggleSort(key);
    });
    this.onActiveChartChange();
  }

  onActiveChartChange(): void {
    const findPart = (name: string): HTMLElement => requireElement(this.host, name);
    const all = state.live ? getAssetRowsIncludingSoldToday(state.live) : [];
    const { key, dir } = getSortOrder();
    // An asset that was sold today counts for the day's change, but it has no open gain, so the grouping by gain leaves
    // it out.
    const listedRows = getGrouping() === 'gain' ? all.filter((row) => !isSoldOut(row)) : all;
    const rows = getGrouping() === 'cat' ? divideAssetRowsByCategory(listedRows, engine.allocNow()) : listedRows;
    const columns = this.columns();
    reconcileHtml(findPart('.tp-sum'), renderPortfolioSummary(all));
    reconcileHtml(findPart('.tp-controls'), renderPortfolioControls(getGrouping(), getSortOrder()));
    reconcileHtml(findPart('.kc-head'), listedRows.length > 0 ? columns.head(getSortOrder()) : html``);
    reconcileHtml(findPart('.tp-foot'), listedRows.length > 0 ? renderFootnote() : renderNoInstrumentsNote());
    this.drawRows(engine.sortRows(rows, key, dir), columns);
  }

  private drawRows(sorted: readonly AssetRow[], columns: ListColumns): void {
    const shown = columns.shown();
    const groupedBy = getGrouping();
    const active = this.charts.getActiveCell().meta.key;
    const createRow = (row: AssetRow) =>
      [getRowKey(row), renderAssetRow(row, shown, groupedBy === 'gain', active)] as const;
    const hasNoDayChange = groupedBy === 'day' && sorted.every(({ dayAbs }) => dayAbs === null);
    this.rows.draw(
      groupedBy === 'none' || hasNoDayChange
        ? sorted.map(createRow)
        : groupAssetRows(sorted, groupedBy).flatMap((group) => [
            [`bucket:${group.name}`, renderAssetGroupHead(group)] as const,
            ...group.rows.map(createRow),
          ]),
    );
    for (const row of sorted) {
      const element = this.rows.get(getRowKey(row));
      if (element && !isSoldOut(row)) this.flashes.flashOnChange(element, row.p);
    }
  }

  /** Returns the columns of the table. The user chooses them separately for the table that is grouped by gain. */
  private columns(): ListColumns {
    const gain = getGrouping() === 'gain';
    const list = gain ? 'portGain' : 'port';
    if (this.activeColumns?.list !== list) {
      this.activeColumns?.life.dispose();
      const set = new ListColumns(list, getPortfolioColumns(gain), { onChange: () => this.onActiveChartChange() });
      this.activeColumns = { list, set, life: this.disposables.createChild() };
      this.activeColumns.life.add(set.bind(this.host));
    }
    return this.activeColumns.set;
  }

  private changeSettings(settings: Partial<WorkspaceState>): void {
    saveWorkspace(settings);
    this.onActiveChartChange();
  }

  private sortBy(portSort: string, ascending = portSort === 'name'): void {
    this.changeSettings({ portSort, portDir: ascending ? 'asc' : undefined });
  }

  /** Sorts by a column. If the table is already sorted by it, the direction is reversed. */
  private toggleSort(key: string): void {
    vibrate();
    this.sortBy(key, key === getSortOrder().key ? getSortOrder().dir !== 'asc' : undefined);
  }

  private openMenu(name: string, button: HTMLElement): void {
    vibrate();
    if (name === 'tpgroup')
      openDropdownMenu(button, listGroupings(), getGrouping(), (portGroup) => this.changeSettings({ portGroup }));
    else openDropdownMenu(button, PORTFOLIO_SORTINGS, getSortOrder().key, (key) => this.sortBy(key));
  }
}

export const createPortfolioPanel: CreateSidePanelContent = (host, charts, disposables) =>
  new PortfolioTable(host, charts, disposables);
