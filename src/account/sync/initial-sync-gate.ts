/**
 * Delays automatic changes of the diary until the first synchronisation has ended, but only for some seconds. After a
 * longer absence the device's diary is old, and another device may already have made these changes.
 */
import { MINUTE, SECOND } from '../../foundation/time/durations';
import type { SyncPorts } from './ports';

const LONGEST = 5 * SECOND;
/**
 * `isOpen` is called every few seconds, or once a minute while the page is hidden. After a longer pause the device must
 * have been asleep.
 */
const ASLEEP = 1.4 * MINUTE;

export class InitialSyncGate {
  private turn = { since: 0, begun: false, over: false };
  /** The session at the last check; null before the first one. */
  private session: string | null = null;
  private askedAt = 0;

  constructor(
    private readonly ports: SyncPorts,
    private readonly look: () => Promise<unknown>,
  ) {}

  private begin(isSyncStarted: boolean): void {
    this.turn = { since: this.ports.clock.now(), begun: isSyncStarted, over: false };
  }

  /**
   * Called when the app becomes active again or the device is online again: automatic changes wait for a new
   * synchronisation.
   */
  again(): void {
    this.begin(false);
  }

  /** Called after a sign-in, which has already synchronised the diary. */
  end(): void {
    this.session = this.ports.account.identity();
    this.begin(true);
    this.turn.over = true;
  }

  /** Whether the app may change the diary automatically. The first call starts the synchronisation. */
  isOver(): boolean {
    const { account, clock } = this.ports;
    const [session, now] = [account.identity(), clock.now()];
    if (Math.abs(now - this.askedAt) > ASLEEP) this.begin(false);
    if (this.session !== null && this.session !== session) this.begin(true);
    Object.assign(this, { session, askedAt: now });
    const { turn: wait } = this;
    if (session && !wait.begun && account.leads() && account.state().initialized) {
      wait.begun = true;
      void this.look().finally(() => (wait.over = true));
    }
    return !session || wait.over || Math.abs(now - wait.since) > LONGEST;
  }
}
