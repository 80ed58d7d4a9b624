import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { siteOf } from './caller';
import { hasHungUp } from './work';

/** For so long questions are begun in a turn of the event loop. */
const TURN_MS = 1;

/** Questions that wait to be begun: the thousandth of one address stands behind the first of another, also of a later one. */
class Entrance {
  /** Next is the first. */
  private readonly waiting = new Map<string, (() => void)[]>();
  /** For this turn of the event loop. */
  private closesAt: number | undefined;

  enter(address: string, begin: () => void): void {
    const own = this.waiting.get(address);
    if (own) own.push(begin);
    else if (this.waiting.size === 0 && this.isOpen()) begin();
    else this.waiting.set(address, [begin]);
  }

  private isOpen(): boolean {
    const now = performance.now();
    if (this.closesAt === undefined) {
      this.closesAt = now + TURN_MS;
      setImmediate(() => {
        this.closesAt = undefined;
        void this.letIn();
      });
    }
    return now < this.closesAt;
  }

  private async letIn(): Promise<void> {
    for (const [address, own] of this.waiting) {
      if (!this.isOpen()) return;
      this.waiting.delete(address);
      own.shift()?.();
      if (own.length > 0) this.waiting.set(address, own);
      // Once that one has done all that it can without a wait.
      await new Promise<void>((goOn) => process.nextTick(goOn));
    }
  }
}

/**
 * Thousands of questions may come in one moment, and each takes some of the server's one thread. So they are begun by turns.
 * Whoever has hung up by then is passed over. A busy server takes a line late, and hears of that two turns of the event loop later
 * than of the question on it: so the first on each line waits for those.
 */
export function letInByTurns(server: FastifyInstance): void {
  const entrance = new Entrance();
  const known = new WeakSet<Socket>();
  server.addHook('onRequest', ({ ip, raw: { socket } }, { raw }, done) => {
    const site = siteOf(ip);
    const enter = () => entrance.enter(site, () => hasHungUp(raw) || done());
    if (known.has(socket)) return enter();
    known.add(socket);
    setImmediate(() => setImmediate(enter));
  });
}
