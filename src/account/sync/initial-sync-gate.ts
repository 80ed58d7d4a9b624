/**
 * A device that was away holds an old diary, and what the app would do to it by itself a person may have made needless
 * elsewhere. So that waits until the account's copy was looked at, whatever came of it, and never for long.
 */
import { MINUTE, SECOND } from '../../foundation/time/durations';
import type { SyncPorts } from './ports';

const LONGEST = 5 * SECOND;
/** The price loop asks every few seconds, or once a minute behind other windows: when nobody has for longer, the device slept. */
const ASLEEP = 1.4 * MINUTE;

export class InitialSyncGate {
  private turn = { since: 0, begun: false, over: false };
  /** Null before the first question of this run. */
  private session: string | null = null;
  private askedAt = 0;

  constructor(
    private readonly ports: SyncPorts,
    private readonly look: () => Promise<unknown>,
  ) {}

  private begin(begun: boolean): void {
    this.turn = { since: this.ports.clock.now(), begun, over: false };
  }

  /** The app was away, or the device had no connection. */
  again(): void {
    this.begin(false);
  }

  /** A sign-in has looked by itself. */
  end(): void {
    this.session = this.ports.account.identity();
    this.begin(true);
    this.turn.over = true;
  }

  /** Whether the app may act by itself. The first who asks has the look begin. */
  isOver(): boolean {
    const { account, clock } = this.ports;
    const [session, now] = [account.identity(), clock.now()];
    if (Math.abs(now - this.askedAt) > ASLEEP) this.begin(false);
    if (this.session !== null && this.session !== session) this.begin(true);
    Object.assign(this, { session, askedAt: now });
    const { turn } = this;
    if (session && !turn.begun && account.leads() && account.state().initialized) {
      turn.begun = true;
      void this.look().finally(() => (turn.over = true));
    }
    return !session || turn.over || Math.abs(now - turn.since) > LONGEST;
  }
}
