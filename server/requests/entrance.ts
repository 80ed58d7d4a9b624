import type { FastifyInstance } from 'fastify';
import { siteOf } from './caller';
import { hasHungUp } from './work';

/** For so long questions are begun in a turn of the event loop. */
const TURN_MS = 1;

/** Questions that wait to be begun: the thousandth of one address stands behind the first of another, also of a later one. */
class Entrance {
  /** Next is the first. */
  private readonly waiting = new Map<string, (() => void)[]>();
  private isOpen = false;

  stand(address: string, begin: () => void): void {
    const own = this.waiting.get(address);
    if (own) own.push(begin);
    else this.waiting.set(address, [begin]);
    if (!this.isOpen) this.open();
  }

  private open(): void {
    this.isOpen = this.waiting.size > 0;
    if (this.isOpen) setImmediate(() => void this.letIn());
  }

  private async letIn(): Promise<void> {
    const until = performance.now() + TURN_MS;
    for (const [address, own] of this.waiting) {
      this.waiting.delete(address);
      own.shift()?.();
      if (own.length > 0) this.waiting.set(address, own);
      // Once that one has done all that it can without a wait.
      await new Promise<void>((goOn) => process.nextTick(goOn));
      if (performance.now() > until) break;
    }
    this.open();
  }
}

/**
 * Thousands of questions may come in one moment, and each takes some of the server's one thread. So they are begun by turns.
 * Whoever has hung up by then is passed over: the server hears of that two turns of the event loop later than of his question.
 */
export function letInByTurns(server: FastifyInstance): void {
  const entrance = new Entrance();
  server.addHook('onRequest', ({ ip }, { raw }, done) => {
    const site = siteOf(ip);
    setImmediate(() => entrance.stand(site, () => hasHungUp(raw) || done()));
  });
}
