/** The charts of tabs that aren't drawn: one on which a replay stands or a bot runs waits here until its tab shows again. */
import { attempt } from '../../app/attempt';
import type { Cell, Tab } from '../tabs/types';
import type { ShownCell } from './cell';

export class KeptCharts {
  private readonly charts = new Map<Cell, ShownCell>();

  put(shown: ShownCell): void {
    shown.leave();
    this.charts.set(shown.cell, shown);
  }

  take(cell: Cell): ShownCell | null {
    const shown = this.charts.get(cell) ?? null;
    this.charts.delete(cell);
    return shown;
  }

  of(cell: Cell): ShownCell | undefined {
    return this.charts.get(cell);
  }

  /** Lets go of those that nobody will miss. `next` is drawn now and takes all of its own. */
  sift(tabs: readonly Tab[], next: Tab | null): void {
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
