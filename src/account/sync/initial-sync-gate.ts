/**
 * Delays automatic changes of the diary after a start or a longer pause, until the diary has been synchronised or some
 * seconds have passed. Another device may already have made the same changes.
 */
import { MINUTE, SECOND } from '../../foundation/time/durations';
import type { SyncPorts } from './ports';

const MAX_WAIT_MS = 5 * SECOND;
/**
 * If `isOpen` wasn't called for longer than this, the device was probably asleep. The limit is more than a minute,
 * because browsers may run the timers of a hidden page only once a minute.
 */
const SLEEP_THRESHOLD_MS = 1.4 * MINUTE;

export class AutomaticChangeDelay {
  private currentWait = { since: 0, begun: false, over: false };
  /**
   * The id of the account's session at the last check. Null before the first check, and empty if the diary wasn't
   * synchronised.
   */
  private session: string | null = null;
  private lastCheckAt = 0;

  constructor(
    private readonly ports: SyncPorts,
    private readonly runSync: () => Promise<unknown>,
  ) {}

  private startWaiting(isSyncStarted: boolean): void {
    this.currentWait = { since: this.ports.clock.now(), begun: isSyncStarted, over: false };
  }

  /**
   * Makes automatic changes wait for a new synchronisation, because another device may have changed the diary in the
   * meantime.
   */
  restart(): void {
    this.startWaiting(false);
  }

  /**
   * Allows automatic changes of the diary at once. Called after a sign-in, when its first synchronisation has ended or
   * failed.
   */
  finish(): void {
    this.session = this.ports.account.getSessionId();
    this.startWaiting(true);
    this.currentWait.over = true;
  }

  /**
   * Whether the app may change the diary automatically now. If a synchronisation must come first and hasn't begun, this
   * call starts it.
   */
  isOpen(): boolean {
    const { account, clock } = this.ports;
    const [session, now] = [account.getSessionId(), clock.now()];
    if (Math.abs(now - this.lastCheckAt) > SLEEP_THRESHOLD_MS) this.startWaiting(false);
    if (this.session !== null && this.session !== session) this.startWaiting(true);
    Object.assign(this, { session, lastCheckAt: now });
    const { currentWait: wait } = this;
    if (session && !wait.begun && account.isLeader() && account.getState().initialized) {
      wait.begun = true;
      void this.runSync().finally(() => (wait.over = true));
    }
    return !session || wait.over || Math.abs(now - wait.since) > MAX_WAIT_MS;
  }
}
