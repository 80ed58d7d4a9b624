// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { MINUTE } from '../../foundation/time/durations';
import { VisibleRefreshTimer } from './visible-refresh-timer';

afterEach(() => void vi.useRealTimers());

test('a visible element is refreshed every three minutes, even if the timer is started again each minute, until it is stopped', () => {
  vi.useFakeTimers();
  const element = document.createElement('div');
  vi.spyOn(element, 'checkVisibility').mockReturnValue(true);
  const moveOn = vi.fn<() => void>();
  const reading = new VisibleRefreshTimer(element, moveOn);
  const minutes = (count: number): void => {
    for (let n = 0; n < count; n++) {
      reading.start();
      vi.advanceTimersByTime(MINUTE);
    }
  };
  minutes(10);
  expect(moveOn).toHaveBeenCalledTimes(3);
  reading.stop();
  vi.advanceTimersByTime(10 * MINUTE);
  minutes(2);
  expect(moveOn).toHaveBeenCalledTimes(3);
});
