/** Runs one painter from its theme's activation to the deactivation, with its layers, loops and timers. */
import { state } from '../../app/state';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { getAllowedFrameRate, recordFrameCost, isWindowHidden } from '../../foundation/ui/motion/frames';
import { browserClock } from './clock';
import { createAnimationLoop, type AnimationLoop, type Motion } from './animation-loop';
import { setRootMarks } from './root-marks';
import type { FrameBudget, Painter, Stage } from './painter';
import { createSurface, placeLayer, type Surface } from './surfaces';

const LOOK_AGAIN_MS = 1000;

/**
 * Whether animation is off, and the splash screen's element while it is shown. Both can change while a painter runs,
 * and are kept for the theme's next painter.
 */
export interface PainterConditions {
  reduced: boolean;
  splash: HTMLElement | null;
}

export interface RunningPainter<Own extends Painter> {
  painter: Own;
  kick(): void;
  running(): boolean;
  frames(): number;
  end(): void;
}

export function startPainter<Own extends Painter>(
  paint: (stage: Stage) => Own,
  budget: FrameBudget,
  conditions: PainterConditions,
): RunningPainter<Own> {
  const layers: HTMLElement[] = [];
  const surfaces: Surface[] = [];
  const loops: AnimationLoop[] = [];
  const timers = new Set<() => void>();
  const ended = new AbortController();
  let width = innerWidth;
  let height = innerHeight;
  let resized = false;
  let frames = 0;
  let stillIsDue = false;
  let cancelStill: (() => void) | undefined;

  /**
   * Whether a tab with charts covers the page. Only the side bar shows the theme then, so nothing is animated; a single
   * frame is drawn when `kick` is called.
   */
  const isUnderCharts = (): boolean => !conditions.splash && Boolean(QZ.term?.isOn());

  function isCovered(): boolean {
    const now = state.overlay !== null || (conditions.splash ? isWindowHidden() : !getAllowedFrameRate(1));
    setRootMarks({ 'data-covered': now || isUnderCharts() ? '' : null });
    return now;
  }

  function loop(motion: Motion, { key, maxRateWhileScrolling: scrollCap }: FrameBudget): AnimationLoop {
    const resting: Motion = {
      ...motion,
      rate: () => (isUnderCharts() ? 0 : motion.rate()),
      nextEvent: () => (isUnderCharts() ? null : (motion.nextEvent?.() ?? null)),
    };
    const made = createAnimationLoop(resting, browserClock, {
      canRun: () => !ended.signal.aborted && !conditions.reduced && !document.hidden,
      limitFrameRate: (rate) =>
        isCovered() ? 0 : conditions.splash ? rate : getAllowedFrameRate(rate, scrollCap, key),
      reportFrameTime: (ms) => conditions.splash ?? recordFrameCost(key, ms),
    });
    loops.push(made);
    return made;
  }

  function later(run: () => void, ms: number): () => void {
    if (ended.signal.aborted) return () => {};
    const cancel = browserClock.timer(() => {
      timers.delete(cancel);
      run();
    }, ms);
    timers.add(cancel);
    return () => void (timers.delete(cancel) && cancel());
  }

  /**
   * Counts the frame and, if the window's size has changed, resizes the canvases. Resizing clears them, so it happens
   * only right before a new frame is drawn.
   */
  function beginFrame(): void {
    frames++;
    if (!resized) return;
    resized = false;
    width = innerWidth;
    height = innerHeight;
    for (const surface of surfaces) surface.resize(width, height);
    painter.resize?.();
  }

  function still(): void {
    cancelStill?.();
    try {
      if (ended.signal.aborted || !conditions.reduced || document.hidden) return;
      if (isCovered()) cancelStill = later(kick, LOOK_AGAIN_MS);
      else {
        beginFrame();
        painter.still(browserClock.now());
      }
    } finally {
      stillIsDue = false;
    }
  }

  function kick(): void {
    for (const each of loops) each[conditions.reduced ? 'stop' : 'kick']();
    if (!conditions.reduced || stillIsDue) return;
    // Several calls of `kick` in one go draw a single picture.
    stillIsDue = true;
    queueMicrotask(still);
  }

  function layer<Layer extends HTMLElement>(element: Layer, depth: 'back' | 'front' = 'back'): Layer {
    placeLayer(element, depth);
    layers.push(element);
    return element;
  }

  const painter = paint({
    get width() {
      return width;
    },
    get height() {
      return height;
    },
    get light() {
      return document.documentElement.dataset['theme'] === 'light';
    },
    get reduced() {
      return conditions.reduced;
    },
    get splash() {
      return conditions.splash;
    },
    surface(className, sharpest, depth) {
      const surface = createSurface(width, height, sharpest);
      surface.canvas.className = className;
      layer(surface.canvas, depth);
      surfaces.push(surface);
      return surface;
    },
    // The painter may have been removed by the time a picture is loaded and the painter sets its marks.
    mark: (marks) => void (ended.signal.aborted || setRootMarks(marks)),
    layer,
    kick,
    later,
    loop,
  });

  const main = loop(
    {
      rate: () => painter.rate(),
      step(dt, now) {
        beginFrame();
        painter.step(dt, now);
      },
      draw: (now) => painter.draw(now),
      nextEvent: () => painter.nextEvent?.() ?? null,
      ...(painter.longestStep && { longestStep: painter.longestStep }),
    },
    budget,
  );

  function resize(): void {
    resized = true;
    kick();
  }

  function press(event: PointerEvent): void {
    if (!conditions.reduced && !isUnderCharts() && painter.pointer?.(event.clientX, event.clientY)) kick();
  }

  const listening = { signal: ended.signal, passive: true };
  addEventListener('resize', resize, listening);
  addEventListener('pointerdown', press, listening);
  document.addEventListener('visibilitychange', kick, listening);
  ended.signal.addEventListener('abort', on('term:shown', kick));

  function end(): void {
    ended.abort();
    for (const each of loops) each.stop();
    for (const cancel of timers) cancel();
    for (const element of layers) element.remove();
    // Setting the size to 0 frees the memory at once; browsers are slow to free an unused canvas.
    for (const surface of surfaces) surface.resize(0, 0);
    painter.remove?.();
  }

  return { painter, kick, running: main.running, frames: () => frames, end };
}
