/** The zones of a chart (plot, panes and axes), and what dragging does in each, for mouse and touch alike. */
import type { StudyAndDrawingHooks, ChartLayout, Point } from '../model/types';
import type { InteractiveChart } from './interactive-chart';

export type ChartZone = 'plot' | 'pane' | 'yaxis' | 'paneaxis' | 'xaxis';

/**
 * After a drag, the chart glides on only if the pointer is released within this many milliseconds of its last movement.
 */
const MAX_PAUSE_BEFORE_GLIDE = 80;

export function getChartZoneAt(layout: ChartLayout | null, { x, y }: Point): ChartZone {
  if (!layout) return 'plot';
  if (y > layout.h - layout.padB) return 'xaxis';
  const inPane = layout.paneH > 0 && y >= layout.padT + layout.plotH;
  if (x > layout.padL + layout.plotW) return inPane ? 'paneaxis' : 'yaxis';
  return inPane ? 'pane' : 'plot';
}

export function isAxisZone(zone: ChartZone): boolean {
  return zone !== 'plot' && zone !== 'pane';
}

export function getCanvasPoint(
  { canvas }: InteractiveChart,
  { clientX, clientY }: { clientX: number; clientY: number },
): Point {
  const box = canvas.getBoundingClientRect();
  return { x: clientX - box.left, y: clientY - box.top };
}

/**
 * Returns the chart's `kit`, whose drawings and indicators handle pointer events before the chart does. Null if the
 * chart has none, and while the user is picking a bar.
 */
export function getPointerHooksUnlessPickingBar(chart: InteractiveChart): StudyAndDrawingHooks | null {
  return (!chart.picking && chart.kit) || null;
}

/** Resets the scale of an axis to automatic; for the time axis, resets the whole view. */
export function resetAxisScale(chart: InteractiveChart, zone: ChartZone, y: number): void {
  if (zone === 'yaxis') chart.autoScale();
  else if (zone === 'paneaxis') chart.kit?.resetPaneScale?.(y);
  else chart.reset();
}

export class ChartDrag {
  readonly zone: ChartZone;
  last: Point;
  /** The horizontal speed of the pointer's last movement, in pixels per millisecond. */
  private speed = 0;
  /** Whether the drag also moves the price scale. */
  private movesScale = false;

  /** `verticalTolerance` is how far in pixels the pointer can move vertically before the price scale moves with it. */
  constructor(
    private readonly chart: InteractiveChart,
    readonly start: Point,
    private movedAt: number,
    private readonly verticalTolerance: number,
  ) {
    this.zone = getChartZoneAt(chart.layout, start);
    this.last = start;
  }

  moveTo(point: Point, time: number): void {
    const { chart, zone, start } = this;
    const [dx, dy] = [point.x - this.last.x, point.y - this.last.y];
    if (zone === 'yaxis') chart.scaleY(dy);
    else if (zone === 'paneaxis') chart.kit?.scalePaneY?.(start.y, dy, false);
    else if (zone === 'xaxis')
      chart.zoomAt((chart.layout?.padL ?? 0) + (chart.layout?.plotW ?? 0), Math.exp(-dx * 0.01));
    else {
      chart.cross = null;
      chart.panBy(dx);
      if (zone === 'plot') this.panValueScale(point, dy);
      this.speed = dx / Math.max(1, time - this.movedAt);
    }
    this.last = point;
    this.movedAt = time;
  }

  /**
   * Moves the price scale with the pointer. If the scale's range is automatic, the scale moves only after the pointer
   * has moved vertically by more than the tolerance. It then catches up with the pointer in one step.
   */
  private panValueScale({ y }: Point, dy: number): void {
    const { chart, start, verticalTolerance, movesScale } = this;
    this.movesScale ||= chart.yManual !== null || Math.abs(y - start.y) > verticalTolerance;
    if (this.movesScale) chart.panY(movesScale ? dy : y - start.y);
  }

  /**
   * Ends the drag. The chart glides on if the pointer was faster than `minGlideSpeed` and didn't stop before its
   * release.
   */
  end(time: number, minGlideSpeed: number): void {
    if (this.zone === 'paneaxis') this.chart.kit?.savePaneLayout?.();
    if (Math.abs(this.speed) > minGlideSpeed && time - this.movedAt < MAX_PAUSE_BEFORE_GLIDE)
      this.chart.inertia(this.speed);
  }
}
