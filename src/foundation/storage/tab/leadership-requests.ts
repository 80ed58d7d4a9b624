/**
 * Keeps track of the requests by which browser tabs ask to become the leader, the only tab that writes the diary's
 * files. If several tabs ask, the last one becomes the leader. The old leader announces whose request it has granted.
 */
import { createUniqueId } from '../../helpers';
import type { TabsPort } from './ports';

/**
 * How long a new leader waits for the old one to announce the handover. After this time the new leader starts anyway,
 * because the old one has probably closed.
 */
const GRANT_TIMEOUT_MS = 200;

export class LeadershipRequests {
  private ownRequest = '';
  /**
   * The id of the latest request for the leadership that this tab knows of, its own or another tab's. The latest
   * request wins.
   */
  private latestRequest = '';
  private grantedRequest = '';
  private onGranted: () => void = () => {};

  constructor(private readonly handover: TabsPort['handover']) {}

  listen(): void {
    this.handover.hear((request) => {
      this.grantedRequest = request;
      this.onGranted();
    });
  }

  createRequest(): string {
    this.ownRequest = createUniqueId();
    this.latestRequest = this.ownRequest;
    return this.ownRequest;
  }

  recordRequest(request: string): void {
    this.latestRequest = request;
  }

  grantRequest(request: string): void {
    this.handover.say(request);
  }

  /**
   * Returns whether another tab has requested the leadership after this one. This tab must then release the lock, so
   * that the other tab can get it. Each later request is reported only once.
   */
  yieldToLaterRequest(): boolean {
    const another = this.latestRequest !== this.ownRequest;
    this.latestRequest = this.ownRequest;
    return another;
  }

  /**
   * Waits until the old leader announces that it has granted this tab's request, or until the timeout. Before that, the
   * old leader's last writes may be only partly visible here, for example half of a switch of portfolios.
   */
  waitUntilGranted(): Promise<void> {
    return new Promise((done) => {
      this.onGranted = () => {
        if (this.grantedRequest === this.ownRequest) done();
      };
      this.onGranted();
      setTimeout(done, GRANT_TIMEOUT_MS);
    });
  }
}
