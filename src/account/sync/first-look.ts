/**
 * A device that was away holds an old diary, and what the app would do to it by itself a person may have made needless
 * elsewhere. So that waits until the account's copy was looked at, whatever came of it, and never for long.
 */
import { MINUTE, SECOND } from '../../foundation/time/durations';
import type { Ports } from './ports';

const LONGEST = 5 * SECOND;
/** The price loop asks every few seconds: when nobody has for so long, the device slept. */
const ASLEEP = MINUTE;

export class FirstLook {
  private turn = { of: '', since: 0, begun: false, over: false };
  private askedAt = 0;

  constructor(
    private readonly ports: Ports,
    private readonly look: () => Promise<unknown>,
  ) {}

  /** The app was away, or the device had no connection. */
  again(): void {
    this.turn.of = '';
  }

  /** Whether the app may act by itself. The first who asks has the look begin. */
  isOver(): boolean {
    const { account, clock } = this.ports;
    const [of, now] = [account.identity(), clock.now()];
    const slept = Math.abs(now - this.askedAt) > ASLEEP;
    this.askedAt = now;
    if (!of) return true;
    if (slept || this.turn.of !== of) this.turn = { of, since: now, begun: false, over: false };
    const { turn } = this;
    if (!turn.begun && account.leads()) {
      turn.begun = true;
      void this.look().finally(() => (turn.over = true));
    }
    return turn.over || Math.abs(now - turn.since) > LONGEST;
  }
}
