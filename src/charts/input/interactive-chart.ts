/** A chart that the user can pan, zoom and scale, with its crosshair, measurement and bar selection. */
import { clamp } from '../../foundation/helpers';
import { ChartState } from '../model/chart-state';
import type { ChartPoint, ValueRange } from '../model/types';
import { isFlatRange } from '../model/value-range';
import { getBarIndexAt, getRightEdgeForNewestBar, clampBarCount, getViewportWithBarAtX } from '../model/viewport';

/** The duration of the animated scroll to the newest data, in milliseconds. */
const SCROLL_MS = 280;
/** The lowest speed in pixels per millisecond with which a chart glides on after a drag. */
const MIN_GLIDE_SPEED = 0.05;
/** The factor by which the speed of a gliding chart changes in each millisecond. */
const FRICTION = 0.992;
/** The speed in pixels per millisecond at which a gliding chart stops. */
const GLIDE_STOP_SPEED = 0.02;
/** The widest range of values to which the user can zoom out. Larger numbers wouldn't fit on the scale. */
const MAX_VALUE_RANGE = 1e18;

export abstract class InteractiveChart<P extends ChartPoint = ChartPoint> extends ChartState<P> {
  /** The id of the next animation frame of a glide or scroll, needed to cancel the animation. */
  anim = 0;
  abstract readonly canvas: HTMLCanvasElement;

  abstract render(): void;
  /** Requests a frame in which only the crosshair, the measurement or the bar selection has changed. */
  abstract drawPointer(): void;

  indexAt(x: number): number {
    return this.layout && this.vp ? Math.round(getBarIndexAt(x, this.vp, this.layout)) : -1;
  }

  private getNearestBarIndex(x: number): number {
    return clamp(this.indexAt(x), 0, this.points().length - 1);
  }

  panBy(dx: number): void {
    if (!this.layout || !this.vp) return;
    this.vp.right -= (dx * this.vp.bars) / this.layout.plotW;
    this.draw();
    this.checkOlder();
  }

  /** Zooms so that `bars` bars are visible and the bar with the index `bar` is at the horizontal position `x`. */
  showBarAt(bar: number, x: number, bars: number): void {
    if (!this.layout || !this.vp) return;
    Object.assign(this.vp, getViewportWithBarAtX(bar, x, clampBarCount(bars, this.points().length), this.layout));
    this.draw();
  }

  zoomAt(x: number, factor: number): void {
    if (!this.layout || !this.vp) return;
    this.showBarAt(getBarIndexAt(x, this.vp, this.layout), x, this.vp.bars * factor);
    this.checkOlder();
  }

  panY(dy: number): void {
    if (!this.layout || dy === 0) return;
    const { lo, hi, plotH } = this.layout;
    const change = ((hi - lo) / plotH) * dy;
    this.setManualScale({ lo: lo + change, hi: hi + change });
  }

  scaleY(dy: number): void {
    if (!this.layout) return;
    const { lo, hi } = this.layout;
    const [middle, half] = [(lo + hi) / 2, ((hi - lo) / 2) * Math.exp(dy * 0.006)];
    this.setManualScale({ lo: middle - half, hi: middle + half });
  }

  /**
   * Sets the range of the price scale. The layout changes at once, because the next pointer event may come before the
   * next frame.
   */
  private setManualScale(range: ValueRange): void {
    if (!this.layout || isFlatRange(range) || range.hi - range.lo > MAX_VALUE_RANGE) return;
    this.yManual = range;
    Object.assign(this.layout, range);
    this.draw();
  }

  autoScale(): void {
    this.yManual = null;
    this.render();
  }

  setCross(x: number, y: number): void {
    if (!this.layout) return;
    this.cross = { i: this.getNearestBarIndex(x), y };
    this.drawPointer();
  }

  clearCross(): void {
    if (!this.cross) return;
    this.cross = null;
    this.drawPointer();
  }

  setMeasure(x1: number, x2: number): void {
    if (!this.layout) return;
    this.measure = { i1: this.getNearestBarIndex(x1), i2: this.getNearestBarIndex(x2) };
    this.cross = null;
    this.drawPointer();
  }

  clearMeasure(): void {
    if (!this.measure) return;
    this.measure = null;
    this.drawPointer();
  }

  /** Sets the CSS cursor; without a name, the chart's default one. */
  setCursor(name?: string | null): void {
    this.canvas.style.cursor = name ?? (this.picking ? 'pointer' : 'crosshair');
  }

  pickBar(cb: (index: number) => void): void {
    this.picking = { cb, i: null };
    this.setCursor();
    this.drawPointer();
  }

  /** Highlights the bar that a click at this position would pick. */
  highlightBarToPick(x: number): void {
    if (!this.picking) return;
    this.picking.i = this.indexAt(x);
    this.drawPointer();
  }

  cancelPick(): void {
    if (!this.picking) return;
    this.picking = null;
    this.setCursor();
    this.drawPointer();
  }

  pickBarAt(x: number): void {
    const { picking } = this;
    if (!picking || this.points().length === 0) return;
    this.cross = null;
    this.cancelPick();
    picking.cb(this.getNearestBarIndex(x));
  }

  stopAnimation(): void {
    cancelAnimationFrame(this.anim);
  }

  /** Calls `step` in every animation frame with the time since the start, until it returns false. */
  private animate(step: (elapsed: number) => boolean): void {
    this.stopAnimation();
    const start = performance.now();
    const frame = (now: number): void => {
      if (!step(Math.max(0, now - start))) return;
      this.anim = requestAnimationFrame(frame);
    };
    frame(start);
  }

  /** Lets the chart glide on after a drag. The speed is in pixels per millisecond. */
  inertia(speed: number): void {
    if (Math.abs(speed) < MIN_GLIDE_SPEED) return;
    let before = 0;
    this.animate((elapsed) => {
      const currentSpeed = speed * FRICTION ** elapsed;
      this.panBy(currentSpeed * (elapsed - before));
      this.render();
      before = elapsed;
      return Math.abs(currentSpeed) >= GLIDE_STOP_SPEED;
    });
  }

  scrollToEnd(animate = false): void {
    const end = (): number => getRightEdgeForNewestBar(this.points().length);
    const distance = end() - (this.vp?.right ?? 0);
    this.animate((elapsed) => {
      const remaining = animate ? Math.max(0, 1 - elapsed / SCROLL_MS) : 0;
      if (this.vp) this.vp.right = end() - distance * remaining ** 3;
      this.render();
      return remaining > 0;
    });
  }
}
