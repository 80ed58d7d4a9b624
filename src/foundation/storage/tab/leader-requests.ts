/** Each tab in which the person acts wishes to lead. The last wish counts, and the leader says which one it followed. */
import { uid } from '../../helpers';
import type { TabsPort } from './ports';

/** A leader that closed followed no wish; what it wrote has arrived by then. */
const ARRIVAL_MS = 200;

export class LeaderRequests {
  private own = '';
  /** Of any tab: whose it is may stand further back in the queue. */
  private last = '';
  private followed = '';
  private hears: () => void = () => {};

  constructor(private readonly lastWord: TabsPort['lastWord']) {}

  listen(): void {
    this.lastWord.hear((wish) => {
      this.followed = wish;
      this.hears();
    });
  }

  make(): string {
    this.own = uid();
    this.last = this.own;
    return this.own;
  }

  heard(wish: string): void {
    this.last = wish;
  }

  follow(wish: string): void {
    this.lastWord.say(wish);
  }

  /** Lets a tab pass whose wish came later than this one's. */
  yieldToLaterRequest(): boolean {
    const another = this.last !== this.own;
    this.last = this.own;
    return another;
  }

  /** Tabs read each other's writes a moment later, and a portfolio that moves from file to file must not be seen halfway. */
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
