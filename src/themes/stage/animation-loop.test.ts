/*
 * Runs the frame loop on faked time, so that seconds of animation pass at once and the count and
 * length of its steps can be checked exactly. Each test starts a loop through `stage`, changes the
 * `world` that the loop's callbacks read, and advances the timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAnimationLoop, type Clock } from './animation-loop';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A clock for a screen that shows a frame every 8 ms. */
const clock: Clock = {
  now: () => Date.now(),
  // Frames fall on multiples of 8 ms: at 1003 the wait is 5 ms, and on a multiple it is a full 8,
  // never 0.
  frame: (run) => clock.timer(() => run(Date.now()), 8 - (Date.now() % 8)),
  timer(run, ms) {
    const id = setTimeout(run, ms);
    return () => clearTimeout(id);
  },
};

function stage(rate: number) {
  const world = { covered: false, visible: true, event: null as number | null, steps: [] as number[] };
  const loop = createAnimationLoop(
    { rate: () => rate, step: (dt) => void world.steps.push(dt), draw() {}, nextEvent: () => world.event },
    clock,
    { canRun: () => world.visible, limitFrameRate: (wanted) => (world.covered ? 0 : wanted), reportFrameTime() {} },
  );
  // This only requests a frame, so a test can still change `world` before the first step.
  loop.kick();
  return { world, loop };
}

test('the theme sets the frame rate, not the screen, and stopping the loop leaves no timer', () => {
  const { world, loop } = stage(30);
  vi.advanceTimersByTime(1000);
  // Drawing on every screen frame would give about 125 steps.
  expect(Math.abs(world.steps.length - 30)).toBeLessThanOrEqual(3);
  loop.stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('after a slow frame the animation advances only by a limited time', () => {
  const { world } = stage(0.5);
  vi.advanceTimersByTime(2100);
  // The first step has a fixed length; the second comes about 2 s later and is cut to 0.15.
  expect(world.steps).toEqual([0.016, 0.15]);
});

test.each([0, 30])(
  'at a rate of %i nothing is drawn while the theme is covered, and the loop continues afterwards',
  (rate) => {
    const { world, loop } = stage(rate);
    world.covered = true;
    vi.advanceTimersByTime(2500);
    loop.kick();
    vi.advanceTimersByTime(100);
    expect(world.steps).toEqual([]);
    world.covered = false;
    // Long enough for the recheck, which comes 1000 ms after a covered frame.
    vi.advanceTimersByTime(1000);
    expect(world.steps).not.toEqual([]);
  },
);

test('the loop ends when the page is hidden', () => {
  const { world } = stage(30);
  world.visible = false;
  vi.advanceTimersByTime(100);
  expect([world.steps.length, vi.getTimerCount()]).toEqual([0, 0]);
});

test('a theme that needs no frames waits for its next event, and stops when there is none', () => {
  const { world } = stage(0);
  world.event = Date.now() + 5000;
  vi.advanceTimersByTime(4900);
  expect(world.steps).toHaveLength(1);
  world.event = null;
  vi.advanceTimersByTime(200);
  // The timer set for the old event still fires and draws once more.
  expect([world.steps.length, vi.getTimerCount()]).toEqual([2, 0]);
});
