/**
 * The requests of tabs to become the leader. The latest request wins; the leader announces which one it has granted.
 */
import { uid } from '../../helpers';
import type { TabsPort } from './ports';

/**
 * How long to wait for the announcement. A leader that has closed can't announce anything, but its writes have arrived
 * by then.
 */
const ARRIVAL_MS = 200;

export class LeaderRequests {
  private own = '';
  /** The id of the latest request of any tab. */
  private last = '';
  private followed = '';
  private hears: () => void = () => {};

  constructor(private readonly lastWord: TabsPort['lastWord']) {}

  listen(): void {
    this.lastWord.hear((request) => {
      this.followed = request;
      this.hears();
    });
  }

  make(): string {
    this.own = uid();
    this.last = this.own;
    return this.own;
  }

  heard(request: string): void {
    this.last = request;
  }

  follow(request: string): void {
    this.lastWord.say(request);
  }

  /**
   * Returns whether another tab's request is newer than this tab's. That tab may stand behind this one in the queue for
   * the lock.
   */
  yieldToLaterRequest(): boolean {
    const another = this.last !== this.own;
    this.last = this.own;
    return another;
  }

  /**
   * Waits for the leader's announcement. Writes of other tabs become visible with a delay, and this tab must not see a
   * switch of portfolios halfway.
   */
  waitUntilGranted(): Promise<void> {
    return new Promise((done) => {
      this.hears = () => {
        if (this.followed === this.own) done();
      };
      this.hears();
      setTimeout(done, ARRIVAL_MS);
    });
  }
}
