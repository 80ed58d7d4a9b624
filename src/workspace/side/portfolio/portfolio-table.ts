/** The open portfolio's assets in the side panel, grouped and sorted as the user chose. */
import { isSoldOut } from '../../../app/kit/assets/format-asset';
import { getAssetRowsWithSold } from '../../../app/kit/assets/sort';
import { state } from '../../../app/state';
import { handleButtonClicks, requireElement } from '../../../charts/widgets/chart-controls';
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { ColumnSet, type SortOrder } from '../../columns/column-set';
import { throttleTicks } from '../../kit/events';
import { closestTarget } from '../../../foundation/ui/click-delegation';
import { PriceFlashes } from '../../kit/price-flashes';
import { KeyedRows } from '../../kit/keyed-rows';
import type { DisposableStore } from '../../kit/disposable-store';
import { saveWorkspace, workspace } from '../../tabs/state';
import { PORT_GROUPS, PORT_SORTS, type WorkspaceState } from '../../tabs/types';
import { renderNoCharts, openRowsOnClick } from '../instrument-list';
import type { SidePanelHost, SidePanelContent, CreateSidePanelContent } from '../types';
import { groupAssetRows } from './asset-groups';
import { renderAssetRow, renderAssetGroupHead, getPortfolioColumns, renderPortfolioControls, summary } from './markup';
import './portfolio.css';
import { menu } from '../../../foundation/ui/menus/menus';
import { haptic } from '../../../foundation/ui/elements';
import { renew } from '../../../foundation/ui/reconcile-html';

const grouping = (): string => workspace().portGroup ?? 'none';
const order = (): SortOrder => ({ key: workspace().portSort ?? 'value', dir: workspace().portDir ?? 'desc' });
const rowKey = ({ id }: AssetRow): string => `row:${id}`;

function footnote(): Markup {
  const text = T(
    'Нажатие меняет график. Ctrl + нажатие — в новой вкладке. Ширина столбцов — за край заголовка, состав — ⋮ или правая кнопка.',
  );
  return html`<p class="term-note">${text}</p>`;
}

class PortfolioTable implements SidePanelContent {
  readonly live: () => void;
  private readonly rows: KeyedRows;
  private readonly flashes: PriceFlashes;
  private bound: { list: string; set: ColumnSet; life: DisposableStore } | null = null;

  constructor(
    private readonly host: HTMLElement,
    private readonly charts: SidePanelHost,
    private readonly life: DisposableStore,
  ) {
    setInnerHtml(
      host,
      html`<div class="tp-sum"></div><div class="tp-controls"></div>
        <div class="kc-list"><div class="kc-head"></div><div class="tp-rows"></div></div><div class="tp-foot"></div>`,
    );
    this.rows = new KeyedRows(requireElement(host, '.tp-rows'));
    this.flashes = new PriceFlashes(life);
    // The rows aren't sorted again while the mouse button is pressed. Otherwise the click could open another
    // instrument.
    this.live = throttleTicks(life, () => {
      if (!host.querySelector('.ui-pick.open, .kc-row:active')) this.follow();
    });
    openRowsOnClick(host, charts);
    handleButtonClicks(host, life.signal, {
      uipick: (name, button) => this.openMenu(name, button),
      tpdir: () => this.sortByHead(order().key),
    });
    host.addEventListener('click', (event) => {
      const key = closestTarget(event, '[data-kcsort]')?.dataset['kcsort'];
      if (key && !closestTarget(event, '[data-kcr]')) this.sortByHead(key);
    });
    this.follow();
  }

  follow(): void {
    const findPart = (name: string): HTMLElement => requireElement(this.host, name);
    const all = state.live ? getAssetRowsWithSold(state.live) : [];
    const { key, dir } = order();
    // A sold asset counts for the day's change, but it has no open gain.
    const listedRows = grouping() === 'gain' ? all.filter((row) => !isSoldOut(row)) : all;
    const columns = this.columns();
    renew(findPart('.tp-sum'), summary(all));
    renew(findPart('.tp-controls'), renderPortfolioControls(grouping(), order()));
    renew(findPart('.kc-head'), listedRows.length > 0 ? columns.head(order()) : html``);
    renew(findPart('.tp-foot'), listedRows.length > 0 ? footnote() : renderNoCharts());
    this.drawRows(engine.sortRows(listedRows, key, dir), columns);
  }

  private drawRows(sorted: readonly AssetRow[], columns: ColumnSet): void {
    const shown = columns.shown();
    const groupedBy = grouping();
    const active = this.charts.active().meta.key;
    const createRow = (row: AssetRow) =>
      [rowKey(row), renderAssetRow(row, shown, groupedBy === 'gain', active)] as const;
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
      const element = this.rows.get(rowKey(row));
      if (element && !isSoldOut(row)) this.flashes.flashOnChange(element, row.p);
    }
  }

  /** The user chooses the columns separately for the table that is grouped by gain. */
  private columns(): ColumnSet {
    const gain = grouping() === 'gain';
    const list = gain ? 'portGain' : 'port';
    if (this.bound?.list !== list) {
      this.bound?.life.end();
      const set = new ColumnSet(list, getPortfolioColumns(gain), { onChange: () => this.follow() });
      this.bound = { list, set, life: this.life.child() };
      this.bound.life.add(set.bind(this.host));
    }
    return this.bound.set;
  }

  private change(settings: Partial<WorkspaceState>): void {
    saveWorkspace(settings);
    this.follow();
  }

  private sortBy(portSort: string, ascending = portSort === 'name'): void {
    this.change({ portSort, portDir: ascending ? 'asc' : undefined });
  }

  /** Sorts by a column. If the table is already sorted by it, the direction is reversed. */
  private sortByHead(key: string): void {
    haptic();
    this.sortBy(key, key === order().key ? order().dir !== 'asc' : undefined);
  }

  private openMenu(name: string, button: HTMLElement): void {
    haptic();
    if (name === 'tpgroup') menu(button, PORT_GROUPS, grouping(), (portGroup) => this.change({ portGroup }));
    else menu(button, PORT_SORTS, order().key, (key) => this.sortBy(key));
  }
}

export const createPortfolioPanel: CreateSidePanelContent = (host, charts, disposables) =>
  new PortfolioTable(host, charts, disposables);
