/** What stands before a reader's eyes moves on by itself: now and then, and as soon as he is back at the window. */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';

const REST = 3 * MINUTE;
const LOOK = 10 * SECOND;

export class VisibleRefreshTimer {
  private moved = 0;
  private reading: AbortController | null = null;

  constructor(
    private readonly element: HTMLElement,
    private readonly moveOn: () => void,
  ) {}

  /** Whoever is drawn anew reads on. */
  begin(): void {
    if (this.reading) return;
    this.moved = Date.now();
    const { signal } = (this.reading = new AbortController());
    const timer = setInterval(() => this.look(), LOOK);
    document.addEventListener('visibilitychange', () => this.look(), { signal });
    signal.addEventListener('abort', () => clearInterval(timer));
  }

  end(): void {
    this.reading?.abort();
    this.reading = null;
  }

  /** A machine that slept has missed turns, so what counts is how long ago the last one was. */
  private look(): void {
    if (document.hidden || !isOlderThan(this.moved, REST) || !this.element.checkVisibility()) return;
    this.moved = Date.now();
    this.moveOn();
  }
}
