/** The charts of tabs that aren't drawn: one on which a replay stands or a bot runs waits here until its tab shows again. */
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

  /** Lets go of those that nobody will miss. `next` is drawn now and takes all of its own. */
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
