/**
 * The frame loop of every animated theme. A theme passes its `Motion`; the loop limits the frame rate, stops while
 * nothing moves, and neither steps nor draws while the page is covered.
 */
import { clamp } from '../../foundation/helpers';

export interface Motion {
  /** The wanted frames per second; 0 when nothing moves. */
  rate(): number;
  /** Advances the animation by `dt` seconds. `now` is the current time in milliseconds. */
  step(dt: number, now: number): void;
  draw(now: number): void;
  /**
   * Returns when something will move again, in milliseconds on the loop's clock; called while `rate` returns 0. After
   * null, the loop stays stopped until `kick` is called.
   */
  nextEvent?(): number | null;
  /** The highest `dt` that is passed to `step`, so that nothing jumps after a late frame; 0.15 seconds by default. */
  longestStep?: number;
}

/** The source of time, frames and timers. `frame` and `timer` return a function that cancels them. */
export interface Clock {
  now(): number;
  frame(run: (now: number) => void): () => void;
  timer(run: () => void, ms: number): () => void;
}

/** Decides whether and how often a loop may draw. */
export interface LoopLimits {
  /**
   * Returns whether the theme is active, animation is allowed and the page is visible. If not, the loop stops until
   * `kick` is called.
   */
  canRun(): boolean;
  /**
   * Returns the frame rate that is allowed when a theme wants `rate`; 0 while a sheet or an overlay covers the page, or
   * the program's window is hidden.
   */
  limitFrameRate(rate: number): number;
  /** Called after each frame with the milliseconds that computing and drawing it took. */
  reportFrameTime(ms: number): void;
}

export interface AnimationLoop {
  /** Starts the loop, or draws a single frame if nothing moves. */
  kick(): void;
  stop(): void;
  /**
   * Returns whether a frame has been requested from the browser; false while the loop is stopped or waits for a timer.
   */
  running(): boolean;
}

const RECHECK_MS = 1000;
const SHORTEST_SLEEP_MS = 200;
const LONGEST_SLEEP_MS = 60_000;
const FIRST_STEP = 0.016;
/** A frame that comes up to this much too early is drawn all the same. */
const TOLERANCE_MS = 4;
/**
 * For shorter waits than this no timer is set: the loop requests the next frames of the screen and skips those that
 * come too early.
 */
const SHORTEST_TIMER_MS = 12;
/**
 * Timers end this many milliseconds before a frame is due, because the browser delivers a frame some time after the
 * request.
 */
const TIMER_LEAD_MS = 3;

export function createAnimationLoop(motion: Motion, clock: Clock, limits: LoopLimits): AnimationLoop {
  let cancelFrame: (() => void) | undefined;
  let cancelTimer: (() => void) | undefined;
  let lastDraw: number | null = null;

  function stop(): void {
    cancelFrame?.();
    cancelTimer?.();
    cancelFrame = cancelTimer = undefined;
  }

  function requestFrame(due: boolean): void {
    stop();
    cancelFrame = clock.frame((now) => {
      cancelFrame = undefined;
      runFrame(now, due);
    });
  }

  function startTimer(ms: number, run: () => void): void {
    stop();
    cancelTimer = clock.timer(run, ms);
  }

  function nextIn(ms: number): void {
    if (ms > SHORTEST_TIMER_MS) startTimer(ms - TIMER_LEAD_MS, () => requestFrame(true));
    else requestFrame(false);
  }

  function kick(): void {
    if (cancelFrame || !limits.canRun()) return;
    lastDraw = null;
    requestFrame(true);
  }

  function runFrame(now: number, due: boolean): void {
    if (!limits.canRun()) return;
    // After `kick` one frame is drawn even if nothing moves, so a rate of at least 1 is passed on.
    const rate = limits.limitFrameRate(motion.rate() || 1);
    if (!rate) return startTimer(RECHECK_MS, kick);
    const since = lastDraw === null ? null : now - lastDraw;
    if (since !== null && !due && since < 1000 / rate - TOLERANCE_MS) return nextIn(1000 / rate - since);

    lastDraw = now;
    const began = clock.now();
    motion.step(since === null ? FIRST_STEP : Math.min(motion.longestStep ?? 0.15, since / 1000), now);
    motion.draw(now);
    limits.reportFrameTime(clock.now() - began);
    // Measured from `began` and not from the frame's timestamp: an idle browser passes a timestamp that is one frame
    // old, and the loop would run too fast.
    planNextFrame(began);
  }

  function planNextFrame(drawnAt: number): void {
    const wanted = motion.rate();
    if (!wanted) return waitForNextEvent();
    const rate = limits.limitFrameRate(wanted);
    if (rate) nextIn(1000 / rate - (clock.now() - drawnAt));
    else startTimer(RECHECK_MS, kick);
  }

  function waitForNextEvent(): void {
    const moment = motion.nextEvent?.() ?? null;
    if (moment !== null) startTimer(clamp(moment - clock.now(), SHORTEST_SLEEP_MS, LONGEST_SLEEP_MS), kick);
  }

  return { kick, stop, running: () => cancelFrame !== undefined };
}
