/** Refreshes an element regularly while it is visible, and as soon as the user returns to the window. */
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

  /** Does nothing if the timer is already running. */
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

  /** Compares times instead of counting intervals, because a device that sleeps skips them. */
  private look(): void {
    if (document.hidden || !isOlderThan(this.moved, REST) || !this.element.checkVisibility()) return;
    this.moved = Date.now();
    this.moveOn();
  }
}
