import { expect, test } from 'vitest';
import { createMoodSelector } from './mood-selector';

function stage(settings = { sens: 'normal', src: 'market', fixed: 'sun' }) {
  const world = { now: 0, visible: true, isLocked: false, toasts: [] as string[], timers: new Set<() => void>() };
  const director = createMoodSelector(
    {
      settings: () => settings,
      show() {},
      onChange() {},
      showNotice: (mood) => world.visible && world.toasts.push(mood) > 0,
      shouldWait: () => world.isLocked,
    },
    {
      now: () => world.now,
      timer(run) {
        world.timers.add(run);
        return () => void world.timers.delete(run);
      },
    },
  );
  function day(ret: number, minute = 0) {
    world.now = minute * 60_000;
    director.setTodayChange(ret);
    director.recompute();
    return director.state.mode;
  }
  return { world, director, day };
}

test('a rally is announced at most once in twenty minutes and never at the start, and one on a hidden page doesn’t count', () => {
  const { world, day } = stage();
  day(-0.05);
  world.visible = false;
  day(0.05);
  world.visible = true;
  for (const minute of [1, 15, 22]) {
    day(0, minute);
    day(0.05, minute);
  }
  expect(world.toasts).toEqual(['gold', 'gold']);
});

test('after unlocking only the last mood is announced, if it still holds, and the twenty minutes start then', () => {
  const { world, director, day } = stage();
  day(0);
  const lock = (...days: number[]): void => {
    world.isLocked = true;
    for (const ret of days) day(ret, world.now / 60_000 + 30);
    world.isLocked = false;
    director.recompute();
    director.recompute();
  };
  lock(0.05, -0.05, 0.06);
  expect(world.toasts).toEqual(['gold']);
  for (const [minute, ret] of [0, 0.05].entries()) day(ret, 91 + minute);
  lock(0.07);
  lock(-0.05, -0.02);
  expect(world.toasts).toEqual(['gold']);
});

test.each([
  ['rain', 'rain'],
  ['constructor', 'gold'],
])('with the fixed mood "%s" a rally shows "%s" and isn’t announced', (fixed, shown) => {
  const { world, day } = stage({ sens: 'normal', src: 'fixed', fixed });
  day(0);
  expect([day(0.05), world.toasts]).toEqual([shown, []]);
});

test('a preview replaces the market’s mood until it ends, and leaves no timer when it is dropped', () => {
  const { world, director, day } = stage();
  director.preview('storm');
  expect(day(0.05)).toBe('storm');
  for (const ring of world.timers) ring();
  expect([director.state.mode, world.toasts]).toEqual(['gold', []]);
  director.preview('rain');
  director.dropPreview();
  expect([director.state.preview, world.timers.size]).toEqual([null, 0]);
});

test('near the limit between two moods the previous mood stays, but not one that was only previewed', () => {
  const { world, director, day } = stage();
  expect(day(0.0105)).toBe('sun');
  director.preview('clouds');
  for (const ring of world.timers) ring();
  expect(director.state.mode).toBe('sun');
});
