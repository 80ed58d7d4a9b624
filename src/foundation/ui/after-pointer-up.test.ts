// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderAfterPointerUp } from './after-pointer-up';

const draw = vi.fn<() => void>();
const happens = (type: string, pointerType = 'touch'): boolean =>
  document.body.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { pointerType }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  draw.mockReset();
});

test('an update that no click has caused is rendered once, after the click that is in progress', () => {
  document.body.addEventListener('click', () => expect(draw).not.toHaveBeenCalled(), { once: true });
  happens('pointerdown');
  renderAfterPointerUp(draw);
  renderAfterPointerUp(draw);
  happens('pointerup');
  vi.advanceTimersByTime(20);
  happens('click');
  vi.advanceTimersByTime(0);
  expect(draw).toHaveBeenCalledTimes(1);
});

test.each(['touch', 'mouse'])('an update caused by a click with the %s is rendered at once', (pointer) => {
  document.body.addEventListener('click', () => renderAfterPointerUp(draw), { once: true });
  for (const type of ['pointerdown', 'pointerup', 'click']) happens(type, pointer);
  expect(draw).toHaveBeenCalledTimes(1);
});

test('a missing pointer-up event delays rendering only briefly', () => {
  happens('pointerdown', 'mouse');
  renderAfterPointerUp(draw);
  vi.advanceTimersByTime(1500);
  expect(draw).toHaveBeenCalledTimes(1);
});
