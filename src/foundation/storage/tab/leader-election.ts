/**
 * Elects the leader tab, the only one that writes the diary's files. The leader holds a lock. When the user clicks or
 * types in another tab, that tab requests the leadership and gets it a moment later. When the leader closes, the
 * browser gives the lock to the next tab. In a native host there is a single page, which is the leader.
 */
import type { TabsPort } from './ports';
import { LeaderRequests } from './leader-requests';

export interface LeaderCallbacks {
  /** Resolves when this tab has read everything that the previous leader has written. */
  catchUpWithLeader(): Promise<void>;
  /** This tab has become the leader. Returns false if it can't take over. */
  becomeLeader(): boolean;
  /** Another tab requests the leadership, so everything must be written first. Returns false to keep the leadership. */
  prepareHandover(): Promise<boolean>;
  /** Another tab has become the leader although this one couldn't write everything. */
  stepDown(): Promise<void>;
}

const LOCK = 'jovimar-diary';
/** If the leader doesn't respond in this time, a new tab starts as a follower. */
const PATIENCE_MS = 500;
/** The minimum time between two requests, so that typing doesn't send one for each key. */
const ASK_MS = 300;

export class LeaderElection {
  private leading = true;
  private away = false;
  /** Releases the lock; null while this tab doesn't hold it. */
  private release: (() => void) | null = null;
  private readonly wishes: LeaderRequests;
  private askedAt = -Infinity;
  private call: (request: string) => void = () => {};
  /** Called when it is decided whether a starting tab is the leader. */
  private known: () => void = () => {};

  private turns: LeaderCallbacks = {
    catchUpWithLeader: () => Promise.resolve(),
    becomeLeader: () => true,
    prepareHandover: () => Promise.resolve(true),
    stepDown: () => Promise.resolve(),
  };

  constructor(private readonly tabs: TabsPort) {
    this.wishes = new LeaderRequests(tabs.lastWord);
  }

  hasLocks(): boolean {
    return Boolean(this.tabs.locks());
  }

  isLeader(): boolean {
    return this.leading && !this.away;
  }

  /** Suspends the leadership while this tab reads the newest data from the disk. */
  async suspendLeadershipDuring(work: () => Promise<void>): Promise<void> {
    this.away = true;
    await work().finally(() => (this.away = false));
  }

  private take(): void {
    this.askedAt = -Infinity;
    this.leading = true;
    this.known();
    try {
      this.leading = this.turns.becomeLeader();
    } catch (error) {
      this.leading = false;
      console.error('lead', error);
    }
    this.tabs.visibility.offerIfHidden(this.leading);
  }

  private hold(): Promise<void> {
    return new Promise((done) => {
      this.release = done;
      this.take();
    });
  }

  private async takeOver(): Promise<void> {
    if (this.wishes.yieldToLaterRequest()) return;
    await this.wishes.waitUntilGranted();
    await this.turns.catchUpWithLeader();
    if (!this.wishes.yieldToLaterRequest()) await this.hold();
  }

  private async queue(locks: Pick<LockManager, 'request'>): Promise<never> {
    await locks.request(LOCK, { ifAvailable: true }, (lock) => lock && this.hold());
    for (;;) await locks.request(LOCK, () => this.takeOver());
  }

  private async makeWay(request: string): Promise<void> {
    if (!this.leading && !this.release) return this.wishes.heard(request);
    const ready = !this.leading || (await this.turns.prepareHandover());
    // Without locks the other tab is the leader already.
    if (!ready && this.hasLocks()) return;
    this.leading = false;
    if (!ready) {
      await this.suspendLeadershipDuring(() => this.turns.stepDown());
      // The user may have returned to this tab in the meantime.
      if (this.leading) this.take();
    }
    this.wishes.follow(request);
    this.release?.();
    this.release = null;
  }

  private ask(): void {
    if (this.leading || performance.now() - this.askedAt < ASK_MS) return;
    this.askedAt = performance.now();
    this.call(this.wishes.make());
    // Without locks the tab that was used last is the leader.
    if (this.release || !this.hasLocks()) this.take();
  }

  /** Resolves when it is decided whether this tab starts as the leader. */
  async join(callbacks: LeaderCallbacks): Promise<void> {
    this.turns = callbacks;
    this.leading = false;
    this.call = this.tabs.channel<string>('jovimar-tabs', (request) => void this.makeWay(request));
    this.tabs.onUserActivity(() => this.ask());
    this.tabs.visibility.follow(
      () => this.leading,
      () => this.ask(),
    );
    this.wishes.listen();
    await new Promise<void>((resolve) => {
      this.known = resolve;
      const locks = this.tabs.locks();
      // Browsers that block storage also block locks.
      if (locks) this.queue(locks).catch((error: unknown) => console.warn('lead', error));
      this.ask();
      setTimeout(resolve, PATIENCE_MS);
    });
  }
}
