/** Stores the charts of tabs that aren't visible, so that their replays and bots aren't lost. */
import { runOrLogError } from '../../app/run-or-log-error';
import type { ChartCell, WorkspaceTab } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';

export class HiddenTabChartCache {
  private readonly charts = new Map<ChartCell, ChartCellView>();

  add(cellView: ChartCellView): void {
    cellView.detach();
    this.charts.set(cellView.cell, cellView);
  }

  take(cell: ChartCell): ChartCellView | null {
    const cellView = this.charts.get(cell) ?? null;
    this.charts.delete(cell);
    return cellView;
  }

  get(cell: ChartCell): ChartCellView | undefined {
    return this.charts.get(cell);
  }

  /**
   * Destroys the charts that have neither a replay nor a bot's panel, and those that are no longer in any tab. The
   * charts of `nextTab` stay, because that tab is about to be shown.
   */
  destroyUnused(tabs: readonly WorkspaceTab[], nextTab: WorkspaceTab | null): void {
    for (const [cell, cellView] of this.charts) {
      if (nextTab?.cells.includes(cell)) continue;
      if (cellView.widget.busy() && tabs.some(({ cells }) => cells.includes(cell))) cellView.widget.rest();
      else {
        this.charts.delete(cell);
        runOrLogError('workspace', () => cellView.destroy());
      }
    }
  }
}
