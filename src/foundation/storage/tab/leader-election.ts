/**
 * Elects the leader tab, the only one that writes the diary's files; the other tabs write only change notes. The leader
 * holds a lock of the browser. When the user clicks or types in another tab, that tab requests the leadership and gets
 * it a moment later. When the leader closes, the browser gives the lock to the next tab. On a page without HTTPS the
 * browser has no locks: the tab that was used last is the leader, and for a moment there may be two. In a native host
 * there is a single page, which is the leader.
 */
import type { TabsPort } from './ports';
import { LeadershipRequests } from './leadership-requests';

export interface LeaderCallbacks {
  /** Resolves when this tab has read everything that the previous leader has written. */
  catchUpWithLeader(): Promise<void>;
  /**
   * Called when this tab has become the leader. Returns false if the tab can't lead after all, because it can't write
   * the diary's files or because its portfolio was deleted.
   */
  becomeLeader(): boolean;
  /**
   * Called when another tab requests to become the leader. Writes all changes first. Returns false if they can't be
   * written: this tab then remains the leader. On a page without HTTPS it can't remain the leader, because the other
   * tab has already taken over.
   */
  prepareHandover(): Promise<boolean>;
  /**
   * Called when another tab has become the leader although this one couldn't write everything. This tab must then drop
   * its unwritten files.
   */
  stepDown(): Promise<void>;
}

const LOCK_NAME = 'jovimar-diary';
/** How long a new tab waits to become the leader. After this time it starts without the leadership. */
const RESPONSE_TIMEOUT_MS = 500;
/**
 * The minimum time between two requests for leadership. Each key press or click in a follower tab would otherwise send
 * one.
 */
const MIN_REQUEST_INTERVAL_MS = 300;

export class LeaderElection {
  private hasLeadership = true;
  private isSuspended = false;
  /** Releases the browser's lock that makes this tab the leader; null while this tab doesn't hold the lock. */
  private releaseLock: (() => void) | null = null;
  private readonly requests: LeadershipRequests;
  private requestedAt = -Infinity;
  private sendRequest: (request: string) => void = () => {};
  /** Called when this tab gets the leadership. Ends the waiting in `join`. */
  private onDecided: () => void = () => {};

  private callbacks: LeaderCallbacks = {
    catchUpWithLeader: () => Promise.resolve(),
    becomeLeader: () => true,
    prepareHandover: () => Promise.resolve(true),
    stepDown: () => Promise.resolve(),
  };

  constructor(private readonly tabs: TabsPort) {
    this.requests = new LeadershipRequests(tabs.handover);
  }

  hasLocks(): boolean {
    return Boolean(this.tabs.locks());
  }

  isLeader(): boolean {
    return this.hasLeadership && !this.isSuspended;
  }

  /**
   * Runs `work`, which reads the newest data from the disk. Until `work` has finished, this tab doesn't count as the
   * leader.
   */
  async suspendLeadershipDuring(work: () => Promise<void>): Promise<void> {
    this.isSuspended = true;
    await work().finally(() => (this.isSuspended = false));
  }

  private startLeading(): void {
    this.requestedAt = -Infinity;
    this.hasLeadership = true;
    this.onDecided();
    try {
      this.hasLeadership = this.callbacks.becomeLeader();
    } catch (error) {
      this.hasLeadership = false;
      console.error('lead', error);
    }
    this.tabs.visibility.offerIfHidden(this.hasLeadership);
  }

  private holdLock(): Promise<void> {
    return new Promise((done) => {
      this.releaseLock = done;
      this.startLeading();
    });
  }

  private async takeOver(): Promise<void> {
    if (this.requests.yieldToLaterRequest()) return;
    await this.requests.waitUntilGranted();
    await this.callbacks.catchUpWithLeader();
    if (!this.requests.yieldToLaterRequest()) await this.holdLock();
  }

  private async waitForLock(locks: Pick<LockManager, 'request'>): Promise<never> {
    await locks.request(LOCK_NAME, { ifAvailable: true }, (lock) => lock && this.holdLock());
    for (;;) await locks.request(LOCK_NAME, () => this.takeOver());
  }

  private async handleRequest(request: string): Promise<void> {
    if (!this.hasLeadership && !this.releaseLock) return this.requests.recordRequest(request);
    const ready = !this.hasLeadership || (await this.callbacks.prepareHandover());
    // Without locks the other tab is the leader already, so this tab steps down even if it isn't ready.
    if (!ready && this.hasLocks()) return;
    this.hasLeadership = false;
    if (!ready) {
      await this.suspendLeadershipDuring(() => this.callbacks.stepDown());
      // The user may have returned to this tab in the meantime.
      if (this.hasLeadership) this.startLeading();
    }
    this.requests.grantRequest(request);
    this.releaseLock?.();
    this.releaseLock = null;
  }

  private requestLeadership(): void {
    if (this.hasLeadership || performance.now() - this.requestedAt < MIN_REQUEST_INTERVAL_MS) return;
    this.requestedAt = performance.now();
    this.sendRequest(this.requests.createRequest());
    // Without locks the tab that was used last is the leader.
    if (this.releaseLock || !this.hasLocks()) this.startLeading();
  }

  /**
   * Takes part in the election. Resolves when this tab has become the leader, or after a short timeout if another tab
   * remains the leader.
   */
  async join(callbacks: LeaderCallbacks): Promise<void> {
    this.callbacks = callbacks;
    this.hasLeadership = false;
    this.sendRequest = this.tabs.channel<string>('jovimar-tabs', (request) => void this.handleRequest(request));
    this.tabs.onUserActivity(() => this.requestLeadership());
    this.tabs.visibility.follow(
      () => this.hasLeadership,
      () => this.requestLeadership(),
    );
    this.requests.listen();
    await new Promise<void>((resolve) => {
      this.onDecided = resolve;
      const locks = this.tabs.locks();
      // The request for the lock fails in browsers that block storage, because they also block locks.
      if (locks) this.waitForLock(locks).catch((error: unknown) => console.warn('lead', error));
      this.requestLeadership();
      setTimeout(resolve, RESPONSE_TIMEOUT_MS);
    });
  }
}
