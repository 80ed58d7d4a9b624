/** Input by mouse, pen, wheel and touchpad. */
import type { Point } from '../model/types';
import type { InteractiveChart } from './interactive-chart';
import {
  ChartDrag,
  isAxisZone,
  getPointerHooksUnlessPickingBar,
  getCanvasPoint,
  resetAxisScale,
  type ChartZone,
  getChartZoneAt,
} from './chart-zones';

/** The handlers of a drag with a mouse or pen: `move` is called for each movement, and `end` when the drag ends. */
interface MouseDrag {
  move(point: Point, event: PointerEvent): void;
  /**
   * Also called when the pointer is cancelled or leaves the canvas during the drag, so an
   * implementation that needs a real release has to check the event's type.
   */
  end?(point: Point, event: PointerEvent): void;
}

const AXIS_CURSORS: Partial<Record<ChartZone, string>> = {
  yaxis: 'ns-resize',
  paneaxis: 'ns-resize',
  xaxis: 'ew-resize',
};
const VERTICAL_TOLERANCE = 8;
/**
 * Higher than the limit of 0.05 in `inertia`, so this value decides whether a mouse drag glides:
 * 12 pixels in the last 16 ms give 0.75 and a glide, 1 pixel gives 0.0625 and none.
 */
const MIN_GLIDE_SPEED = 0.1;
/** The size in pixels of the units in which a wheel reports its movement: pixels, lines or pages. */
const WHEEL_UNITS = [1, 33, 400];

/**
 * Chooses what the press does, in order of priority: the drawings may claim it, Shift starts a
 * measurement, and anything else pans or scales through `ChartDrag`. Only this last case removes
 * an existing measurement.
 */
function startDrag(chart: InteractiveChart, start: Point, down: PointerEvent): MouseDrag {
  const zone = getChartZoneAt(chart.layout, start);
  const kit = getPointerHooksUnlessPickingBar(chart);
  if (zone === 'plot' && kit?.onDown?.(start))
    return { move: (point) => kit.onMove?.(point), end: (point) => kit.onUp?.(point) };
  chart.setCursor(AXIS_CURSORS[zone] ?? 'grabbing');
  if (zone === 'plot' && down.shiftKey) {
    chart.setMeasure(start.x, start.x);
    return { move: ({ x }) => chart.setMeasure(start.x, x) };
  }
  chart.clearMeasure();
  const drag = new ChartDrag(chart, start, down.timeStamp, VERTICAL_TOLERANCE);
  return {
    move: (point, { timeStamp }) => drag.moveTo(point, timeStamp),
    // No speed exceeds `Infinity`, so a cancelled drag never glides. `drag.end` must run even
    // then, because it saves the pane layout after a drag on a pane's axis.
    end: (_, { type, timeStamp }) => drag.end(timeStamp, type === 'pointerup' ? MIN_GLIDE_SPEED : Infinity),
  };
}

function handleHover(chart: InteractiveChart, point: Point): void {
  const zone = getChartZoneAt(chart.layout, point);
  // Panes have no entry in `AXIS_CURSORS`, and `onHover` may return nothing; `setCursor` then
  // falls back to the chart's default cursor.
  chart.setCursor(zone === 'plot' ? getPointerHooksUnlessPickingBar(chart)?.onHover?.(point) : AXIS_CURSORS[zone]);
  if (isAxisZone(zone)) return;
  chart.highlightBarToPick(point.x);
  chart.setCross(point.x, point.y);
}

function handleWheel(chart: InteractiveChart, event: WheelEvent): void {
  event.preventDefault();
  const point = getCanvasPoint(chart, event);
  // For example, 3 lines become 99 pixels, and `zoomAt` then gets exp(99 * 0.0016), about 1.17,
  // which shows about 17% more bars.
  const unit = WHEEL_UNITS[event.deltaMode] ?? 1;
  const [dx, dy] = [event.deltaX * unit, event.deltaY * unit];
  if (getChartZoneAt(chart.layout, point) === 'paneaxis') return chart.kit?.scalePaneY?.(point.y, dy * 0.3, true);
  // Browsers report a pinch on a touchpad as a wheel event with Ctrl.
  if (!event.ctrlKey && Math.abs(dx) > Math.abs(dy)) chart.panBy(-dx);
  else chart.zoomAt(point.x, Math.exp(dy * (event.ctrlKey ? 0.01 : 0.0016)));
  // The crosshair stores a bar index, and after panning or zooming another bar may be under the
  // resting pointer.
  if (chart.cross) handleHover(chart, point);
}

function handleDoubleClick(chart: InteractiveChart, point: Point): void {
  const zone = getChartZoneAt(chart.layout, point);
  const kit = getPointerHooksUnlessPickingBar(chart);
  if (zone === 'yaxis' || zone === 'paneaxis') return resetAxisScale(chart, zone, point.y);
  if (zone === 'pane' && kit?.onDblStudy?.(point)) return;
  // While a tool or a draft is active, a double click belongs to the drawing and must not reset
  // the view.
  if (!(kit?.tool || kit?.draft || kit?.onDbl?.(point))) chart.reset();
}

export function bindMouseInput(chart: InteractiveChart, signal: AbortSignal): void {
  const { canvas } = chart;
  let activeDrag: { pointer: number; press: MouseDrag } | null = null;
  // Whether the latest pointer event came from a finger. It is set even for events that are then
  // ignored, because the listeners for double clicks and context menus depend on it.
  let isTouch = false;

  function onPointer(
    type: `pointer${'down' | 'move' | 'up' | 'cancel' | 'leave'}`,
    handler: (point: Point, event: PointerEvent) => void,
  ): void {
    const listener = (event: PointerEvent): void => {
      isTouch = event.pointerType === 'touch';
      if (!isTouch && (!activeDrag || activeDrag.pointer === event.pointerId))
        handler(getCanvasPoint(chart, event), event);
    };
    canvas.addEventListener(type, listener, { signal });
  }

  function release(point: Point, event: PointerEvent): void {
    const press = activeDrag?.press;
    // Cleared before `end` runs, so that a `pointerleave` after the release can't end the same
    // drag twice.
    activeDrag = null;
    press?.end?.(point, event);
    chart.setCursor();
  }

  onPointer('pointerdown', (point, event) => {
    if (event.button !== 0 || activeDrag) return;
    // A running glide or scroll would otherwise keep moving the chart against the drag.
    chart.stopAnimation();
    // Axes can still be dragged while the user is picking a bar.
    if (chart.picking && !isAxisZone(getChartZoneAt(chart.layout, point))) return chart.pickBarAt(point.x);
    activeDrag = { pointer: event.pointerId, press: startDrag(chart, point, event) };
    try {
      canvas.setPointerCapture(event.pointerId);
    } catch {
      // Without pointer capture the drag ends at the canvas's edge.
    }
  });
  onPointer('pointermove', (point, event) =>
    activeDrag ? activeDrag.press.move(point, event) : handleHover(chart, point),
  );
  onPointer('pointerup', release);
  onPointer('pointercancel', release);
  onPointer('pointerleave', (point, event) => {
    if (activeDrag) release(point, event);
    chart.kit?.onHover?.(null);
    chart.clearCross();
  });
  // `passive: false` is required, since `handleWheel` calls `preventDefault` to keep the page from
  // scrolling or zooming.
  canvas.addEventListener('wheel', (event) => handleWheel(chart, event), { signal, passive: false });
  // Touch gestures are handled elsewhere: browsers also send a double click after two taps and open a context menu on a
  // long press.
  canvas.addEventListener('dblclick', (event) => isTouch || handleDoubleClick(chart, getCanvasPoint(chart, event)), {
    signal,
  });
  canvas.addEventListener(
    'contextmenu',
    (event) => {
      const point = getCanvasPoint(chart, event);
      // The drawings are asked first, and `onMenu` only if they decline. If neither handles the
      // click, the browser's own menu opens.
      if (isTouch || getPointerHooksUnlessPickingBar(chart)?.onContext?.(point) || chart.opts.onMenu?.(point, event))
        event.preventDefault();
    },
    { signal },
  );
}
