/**
 * Refreshes an element every three minutes while it is visible. A refresh that is due while the window is hidden
 * follows as soon as the user returns.
 */
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';

const REFRESH_INTERVAL = 3 * MINUTE;
const CHECK_INTERVAL = 10 * SECOND;

export class VisibleRefreshTimer {
  private refreshedAt = 0;
  private abortController: AbortController | null = null;

  constructor(
    private readonly element: HTMLElement,
    private readonly refresh: () => void,
  ) {}

  /** Starts the regular refreshes. Does nothing if the timer is already running. */
  start(): void {
    if (this.abortController) return;
    this.refreshedAt = Date.now();
    const { signal } = (this.abortController = new AbortController());
    const timer = setInterval(() => this.refreshIfDue(), CHECK_INTERVAL);
    document.addEventListener('visibilitychange', () => this.refreshIfDue(), { signal });
    signal.addEventListener('abort', () => clearInterval(timer));
  }

  stop(): void {
    this.abortController?.abort();
    this.abortController = null;
  }

  /**
   * Refreshes the element if it is visible and the last refresh was at least three minutes ago. The time is compared,
   * because timers don't run while the device sleeps.
   */
  private refreshIfDue(): void {
    if (document.hidden || !isOlderThan(this.refreshedAt, REFRESH_INTERVAL) || !this.element.checkVisibility()) return;
    this.refreshedAt = Date.now();
    this.refresh();
  }
}
