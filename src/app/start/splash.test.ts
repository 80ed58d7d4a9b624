// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../foundation/ui/toasts';
import { state } from '../state';
import { showSplash } from './splash';

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="splash"></div><div id="toast-root"></div>';
});
afterEach(() => void vi.useRealTimers());

const shown = () => [...document.querySelectorAll('.toast:not(.out)')].map(({ textContent }) => textContent);

test('a message shown under the splash screen stays for its full time after the splash has gone, and appears once', () => {
  showSplash();
  toast('early', 'alert', 5000);
  vi.advanceTimersByTime(state.SPLASH_MS - 1000);
  toast('late');
  vi.advanceTimersByTime(1000);
  toast('after');
  expect(shown()).toEqual(['early', 'late', 'after']);
  vi.advanceTimersByTime(2600);
  expect(shown()).toEqual(['early']);
  vi.advanceTimersByTime(2399);
  expect(shown()).toEqual(['early']);
  vi.advanceTimersByTime(60_000);
  expect(shown()).toEqual([]);
});
