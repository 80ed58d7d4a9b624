/**
 * The frame loop of every living theme. A theme hands in its `Motion`; the loop sets the pace, sleeps
 * while nothing moves, and neither steps nor draws while the page is covered, whoever kicks it.
 */
import { clamp } from '../../foundation/helpers';

export interface Motion {
  /** The frames a second that the theme wants now; 0 when nothing moves. */
  rate(): number;
  /** `dt` is in seconds. */
  step(dt: number, now: number): void;
  draw(now: number): void;
  /** The moment at which a resting theme moves again by itself; without one it rests until a kick. */
  nextEvent?(): number | null;
  /** The longest step in seconds, so that a late frame makes nothing jump. */
  longestStep?: number;
}

/** `frame` and `timer` answer how to call them off. */
export interface Clock {
  now(): number;
  frame(run: (now: number) => void): () => void;
  timer(run: () => void, ms: number): () => void;
}

export interface Gate {
  /** The theme is on, motion is allowed and the page is visible. Otherwise only a kick brings the loop back. */
  mayRun(): boolean;
  /** The rate allowed of a wanted one above 0; 0 under a dimming sheet or an overlay, and in the tray. */
  allow(rate: number): number;
  /** Hears what a frame cost, in milliseconds. */
  spent(ms: number): void;
}

export interface Loop {
  kick(): void;
  stop(): void;
  /** A frame is asked for. */
  running(): boolean;
}

const LOOK_AGAIN_MS = 1000;
const SHORTEST_SLEEP_MS = 200;
const LONGEST_SLEEP_MS = 60_000;
const FIRST_STEP = 0.016;
/** A frame that comes so little before its time is drawn. */
const TOLERANCE_MS = 4;
/** A shorter wait is left to the screen's own refresh. */
const SHORTEST_TIMER_MS = 12;
/** A timer rings this much early, since the frame comes after it. */
const HEAD_START_MS = 3;

export function createLoop(motion: Motion, clock: Clock, gate: Gate): Loop {
  let cancelFrame: (() => void) | undefined;
  let cancelTimer: (() => void) | undefined;
  let lastDraw: number | null = null;

  function stop(): void {
    cancelFrame?.();
    cancelTimer?.();
    cancelFrame = cancelTimer = undefined;
  }

  function askFrame(due: boolean): void {
    stop();
    cancelFrame = clock.frame((now) => {
      cancelFrame = undefined;
      turn(now, due);
    });
  }

  function after(ms: number, run: () => void): void {
    stop();
    cancelTimer = clock.timer(run, ms);
  }

  function nextIn(ms: number): void {
    if (ms > SHORTEST_TIMER_MS) after(ms - HEAD_START_MS, () => askFrame(true));
    else askFrame(false);
  }

  function kick(): void {
    if (cancelFrame || !gate.mayRun()) return;
    lastDraw = null;
    askFrame(true);
  }

  function turn(now: number, due: boolean): void {
    if (!gate.mayRun()) return;
    // A resting theme draws one frame for a kick, so the gate is asked for it too.
    const rate = gate.allow(motion.rate() || 1);
    if (!rate) return after(LOOK_AGAIN_MS, kick);
    const since = lastDraw === null ? null : now - lastDraw;
    if (since !== null && !due && since < 1000 / rate - TOLERANCE_MS) return nextIn(1000 / rate - since);

    lastDraw = now;
    const began = clock.now();
    motion.step(since === null ? FIRST_STEP : Math.min(motion.longestStep ?? 0.15, since / 1000), now);
    motion.draw(now);
    gate.spent(clock.now() - began);
    // Not from the frame's stamp: an idle browser hands out one that is a frame old, and the pace would run ahead.
    goOn(began);
  }

  function goOn(drawnAt: number): void {
    const wanted = motion.rate();
    if (!wanted) return rest();
    const rate = gate.allow(wanted);
    if (rate) nextIn(1000 / rate - (clock.now() - drawnAt));
    else after(LOOK_AGAIN_MS, kick);
  }

  function rest(): void {
    const moment = motion.nextEvent?.() ?? null;
    if (moment !== null) after(clamp(moment - clock.now(), SHORTEST_SLEEP_MS, LONGEST_SLEEP_MS), kick);
  }

  return { kick, stop, running: () => cancelFrame !== undefined };
}
