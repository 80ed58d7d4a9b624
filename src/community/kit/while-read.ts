/** What stands before a reader's eyes moves on by itself: now and then, and as soon as he is back at the window. */
import { longAgo } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';

const REST = 3 * MINUTE;
const LOOK = 10 * SECOND;

export function whileRead(element: HTMLElement, moveOn: () => void, signal: AbortSignal): void {
  let moved = Date.now();
  // A machine that slept has missed turns, so what counts is how long ago the last one was.
  const look = (): void => {
    if (document.hidden || !longAgo(moved, REST) || !element.checkVisibility()) return;
    moved = Date.now();
    moveOn();
  };
  const timer = setInterval(look, LOOK);
  document.addEventListener('visibilitychange', look, { signal });
  signal.addEventListener('abort', () => clearInterval(timer));
}
