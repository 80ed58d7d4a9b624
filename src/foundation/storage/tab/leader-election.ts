/**
 * Which tab writes. One tab of a browser leads: it holds a lock for as long as it lives. The tab in
 * which the person acts asks the leader for it and has it a moment later; when the leader closes,
 * the lock passes on by itself. In a native host there is one page only, and it leads.
 */
import type { TabsPort } from './ports';
import { LeaderRequests } from './leader-requests';

export interface LeaderCallbacks {
  /** Completes when this tab sees all that the leader before it has written. */
  catchUpWithLeader(): Promise<void>;
  /** This tab leads from now on. False when it can't. */
  becomeLeader(): boolean;
  /** Another tab is to lead: everything must be written first. False keeps the lead here. */
  prepareHandover(): Promise<boolean>;
  /** Another one leads, though not everything was written. */
  stepDown(): Promise<void>;
}

const LOCK = 'jovimar-diary';
/** A new tab starts without the lead when the other one doesn't answer. */
const PATIENCE_MS = 500;
/** A person who types asks once. */
const ASK_MS = 300;

export class LeaderElection {
  private leading = true;
  private away = false;
  /** Lets go of the lock; null while this tab doesn't hold it. */
  private release: (() => void) | null = null;
  private readonly wishes: LeaderRequests;
  private askedAt = -Infinity;
  private call: (wish: string) => void = () => {};
  /** A tab that joins has learnt whether it leads. */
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

  /** What this tab knows is too old to lead with until the work is done. */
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

  private async makeWay(wish: string): Promise<void> {
    if (!this.leading && !this.release) return this.wishes.heard(wish);
    const ready = !this.leading || (await this.turns.prepareHandover());
    // Without locks the other one leads already.
    if (!ready && this.hasLocks()) return;
    this.leading = false;
    if (!ready) {
      await this.suspendLeadershipDuring(() => this.turns.stepDown());
      // The person may have acted here again meanwhile.
      if (this.leading) this.take();
    }
    this.wishes.follow(wish);
    this.release?.();
    this.release = null;
  }

  private ask(): void {
    if (this.leading || performance.now() - this.askedAt < ASK_MS) return;
    this.askedAt = performance.now();
    this.call(this.wishes.make());
    // Without locks whoever acted last leads.
    if (this.release || !this.hasLocks()) this.take();
  }

  /** Completes when this tab leads, or when it is clear that another one stays the leader for now. */
  async join(turns: LeaderCallbacks): Promise<void> {
    this.turns = turns;
    this.leading = false;
    this.call = this.tabs.channel<string>('jovimar-tabs', (wish) => void this.makeWay(wish));
    this.tabs.onUserActivity(() => this.ask());
    this.tabs.visibility.follow(
      () => this.leading,
      () => this.ask(),
    );
    this.wishes.listen();
    await new Promise<void>((known) => {
      this.known = known;
      const locks = this.tabs.locks();
      // Where the storage is closed, locks are too.
      if (locks) this.queue(locks).catch((error: unknown) => console.warn('lead', error));
      this.ask();
      setTimeout(known, PATIENCE_MS);
    });
  }
}
