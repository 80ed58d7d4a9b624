/**
 * Handles touches: with one finger the user pans the chart, shows the crosshair, draws or taps; with two fingers the
 * user zooms or measures.
 */
import { vibrate } from '../../foundation/ui/elements';
import type { StudyAndDrawingHooks, Point } from '../model/types';
import { getBarIndexAt } from '../model/viewport';
import type { InteractiveChart } from './interactive-chart';
import { ChartDrag, isAxisZone, getPointerHooksUnlessPickingBar, getCanvasPoint, resetAxisScale } from './chart-zones';

interface TouchGesture {
  /** Returns whether the chart has used the movement, so that the page must not scroll. */
  move(fingers: readonly Point[], time: number): boolean;
  /**
   * Called when the gesture ends, because a finger was lifted, another finger has touched the chart (`replaced`) or the
   * system has ended the touch (`cancelled`).
   */
  end(reason: 'lifted' | 'replaced' | 'cancelled', event: TouchEvent): void;
  /** Called when the fingers have been on the chart for `holdMs` milliseconds. */
  hold?(): void;
  holdMs?: number;
}

const LONG_PRESS_MS = 300;
const TWO_FINGER_HOLD_MS = 280;
const AXIS_TAP_MS = 260;
const DOUBLE_TAP_MS = 320;
/** How far in pixels one finger can move and still count as not moving. */
const TAP_TOLERANCE = 7;
/** How far in pixels two fingers together can move horizontally before the movement counts as a pinch. */
const TWO_FINGER_TOLERANCE = 16;
const MIN_FINGER_DISTANCE = 20;
/**
 * How far in pixels a finger can move vertically during panning before the price scale moves, too. The distance is
 * longer for a chart in a page, because such a movement can also scroll the page.
 */
const VERTICAL_TOLERANCE = { fullscreen: 8, page: 24 };

function getDistance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

function getHorizontalDistance(a: Point, b: Point): number {
  return Math.max(MIN_FINGER_DISTANCE, Math.abs(a.x - b.x));
}

function createKitGesture(kit: StudyAndDrawingHooks, start: Point): TouchGesture {
  let last = start;
  return {
    move([finger = last]) {
      kit.onMove?.((last = finger));
      return true;
    },
    end(reason, event) {
      // This prevents a click that would hit a sheet opened by this tap.
      if (reason === 'lifted' && event.cancelable) event.preventDefault();
      if (reason === 'replaced' && kit.onPinch) kit.onPinch(last);
      else if (reason === 'cancelled' && kit.onCancel) kit.onCancel(last);
      else kit.onUp?.(last);
    },
  };
}

function createTwoFingerGesture(chart: InteractiveChart, a0: Point, b0: Point): TouchGesture {
  const bars = chart.vp?.bars ?? 0;
  if (chart.vp && chart.layout) chart.pinchedBarIndex = getBarIndexAt((a0.x + b0.x) / 2, chart.vp, chart.layout);
  let mode: 'still' | 'pinch' | 'measure' = 'still';
  return {
    holdMs: TWO_FINGER_HOLD_MS,
    hold() {
      if (mode !== 'still') return;
      mode = 'measure';
      chart.setMeasure(a0.x, b0.x);
      vibrate();
    },
    move([a, b]) {
      if (!a || !b) return false;
      if (mode === 'still' && Math.abs(a.x - a0.x) + Math.abs(b.x - b0.x) >= TWO_FINGER_TOLERANCE) mode = 'pinch';
      if (mode === 'measure') chart.setMeasure(a.x, b.x);
      if (mode === 'pinch')
        chart.showBarAt(
          chart.pinchedBarIndex,
          (a.x + b.x) / 2,
          (bars * getHorizontalDistance(a0, b0)) / getHorizontalDistance(a, b),
        );
      return true;
    },
    end: () => chart.checkOlder(),
  };
}

/** Creates the gesture of one finger. `isSecondTap` records a tap and returns whether it completes a double tap. */
function createOneFingerGesture(
  chart: InteractiveChart,
  start: Point,
  startedAt: number,
  isSecondTap: (time: number) => boolean,
): TouchGesture {
  const drag = new ChartDrag(
    chart,
    start,
    startedAt,
    chart.opts.fullscreen ? VERTICAL_TOLERANCE.fullscreen : VERTICAL_TOLERANCE.page,
  );
  const { zone } = drag;
  let mode: 'undecided' | 'drag' | 'cross' | 'scroll' = isAxisZone(zone) ? 'drag' : 'undecided';
  let last = start;

  function tap(event: TouchEvent): void {
    if (chart.kit?.onTap?.(start)) {
      // This prevents the click that follows, which would move the focus.
      if (event.cancelable) event.preventDefault();
      return;
    }
    if (!isSecondTap(event.timeStamp)) return chart.cross ? chart.clearCross() : chart.setCross(start.x, start.y);
    chart.clearCross();
    if (zone !== 'pane' || !chart.kit?.onDblStudy?.(start)) chart.reset();
    else if (event.cancelable) event.preventDefault();
  }

  return {
    holdMs: LONG_PRESS_MS,
    hold() {
      if (mode !== 'undecided') return;
      mode = 'cross';
      chart.setCross(start.x, start.y);
      vibrate();
    },
    move([finger, second], time) {
      if (!finger || second) return false;
      if (mode === 'undecided' && getDistance(finger, start) >= TAP_TOLERANCE) {
        const sideways = Math.abs(finger.x - start.x) > 0.9 * Math.abs(finger.y - start.y);
        mode = sideways || chart.opts.fullscreen || chart.yManual ? 'drag' : 'scroll';
      }
      if (mode === 'undecided' || mode === 'scroll') return false;
      last = finger;
      if (mode === 'drag') drag.moveTo(finger, time);
      else {
        chart.highlightBarToPick(finger.x);
        chart.setCross(finger.x, finger.y);
      }
      return true;
    },
    end(reason, event) {
      drag.end(event.timeStamp, reason === 'lifted' ? 0 : Infinity);
      if (reason !== 'lifted') return;
      if (isAxisZone(zone)) {
        const wasTap = event.timeStamp - startedAt < AXIS_TAP_MS && getDistance(last, start) < TAP_TOLERANCE - 1;
        if (wasTap && isSecondTap(event.timeStamp)) resetAxisScale(chart, zone, start.y);
      } else if (chart.picking && (mode === 'undecided' || mode === 'cross')) chart.pickBarAt(last.x);
      else if (mode === 'undecided') tap(event);
    },
  };
}

export function bindTouchInput(chart: InteractiveChart, signal: AbortSignal): void {
  const { canvas } = chart;
  let gesture: TouchGesture | null = null;
  let holdTimer: ReturnType<typeof setTimeout> | undefined;
  let tappedAt = -Infinity;
  const fingersOf = (event: TouchEvent): Point[] =>
    Array.from(event.targetTouches, (touch) => getCanvasPoint(chart, touch));

  function isSecondTap(time: number): boolean {
    const second = time - tappedAt < DOUBLE_TAP_MS;
    tappedAt = second ? -Infinity : time;
    return second;
  }

  function end(reason: Parameters<TouchGesture['end']>[0], event: TouchEvent): void {
    const ended = gesture;
    gesture = null;
    clearTimeout(holdTimer);
    ended?.end(reason, event);
  }

  function begin(event: TouchEvent, first: Point, second?: Point): TouchGesture {
    if (second) return createTwoFingerGesture(chart, first, second);
    chart.highlightBarToPick(first.x);
    const kit = getPointerHooksUnlessPickingBar(chart);
    if (kit?.onDown?.(first, { touch: true })) return createKitGesture(kit, first);
    return createOneFingerGesture(chart, first, event.timeStamp, isSecondTap);
  }

  function onStart(event: TouchEvent): void {
    const [first, second, third] = fingersOf(event);
    chart.stopAnimation();
    if (!second || third) chart.clearMeasure();
    if (!first || third) return;
    end('replaced', event);
    gesture = begin(event, first, second);
    if (gesture.hold) holdTimer = setTimeout(gesture.hold, gesture.holdMs);
  }

  function onMove(event: TouchEvent): void {
    if (gesture?.move(fingersOf(event), event.timeStamp) && event.cancelable) event.preventDefault();
  }

  canvas.addEventListener('touchstart', onStart, { signal, passive: true });
  canvas.addEventListener('touchmove', onMove, { signal, passive: false });
  canvas.addEventListener('touchend', (event) => end('lifted', event), { signal });
  canvas.addEventListener('touchcancel', (event) => end('cancelled', event), { signal });
  signal.addEventListener('abort', () => clearTimeout(holdTimer));
}
