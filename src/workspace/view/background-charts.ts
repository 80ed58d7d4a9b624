/**
 * Charts of tabs that aren't visible. A chart with a replay or a running bot is stored here until its tab is shown
 * again.
 */
import { attempt } from '../../app/attempt';
import type { ChartCell, WorkspaceTab } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';

export class BackgroundCharts {
  private readonly charts = new Map<ChartCell, ChartCellView>();

  put(shown: ChartCellView): void {
    shown.detach();
    this.charts.set(shown.cell, shown);
  }

  take(cell: ChartCell): ChartCellView | null {
    const shown = this.charts.get(cell) ?? null;
    this.charts.delete(cell);
    return shown;
  }

  of(cell: ChartCell): ChartCellView | undefined {
    return this.charts.get(cell);
  }

  /** Destroys charts without a replay or bot. Those of `nextTab` stay, because that tab is about to be shown. */
  destroyUnused(tabs: readonly WorkspaceTab[], next: WorkspaceTab | null): void {
    for (const [cell, shown] of this.charts) {
      if (next?.cells.includes(cell)) continue;
      if (shown.widget.busy() && tabs.some(({ cells }) => cells.includes(cell))) shown.widget.rest();
      else {
        this.charts.delete(cell);
        attempt('workspace', () => shown.destroy());
      }
    }
  }
}
