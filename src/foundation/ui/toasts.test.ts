// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emit } from '../bus';
import { QZ } from '../qz';
import { SECOND } from '../time/durations';
import { toast, showStatusToast } from './toasts';

let isLocked = false;

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="toast-root"></div>';
  QZ.lock = { isLocked: () => isLocked } as NonNullable<typeof QZ.lock>;
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.lock;
});

const shown = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);

test('messages from the time when the app was locked, or from just before, are shown after unlocking', () => {
  toast('read');
  vi.advanceTimersByTime(4 * SECOND);
  toast('covered');
  showStatusToast('as it is now', '', 4 * SECOND);
  isLocked = true;
  toast('sent');
  for (const price of ['BTC 1', 'BTC 2']) toast(price, 'alert');
  vi.advanceTimersByTime(60 * SECOND);
  expect(shown()).toEqual([]);
  isLocked = false;
  emit('lock:open');
  expect(shown().toSorted()).toEqual(['BTC 2', 'covered', 'sent']);
  vi.advanceTimersByTime(60 * SECOND);
  emit('lock:open');
  expect(shown()).toEqual([]);
});
