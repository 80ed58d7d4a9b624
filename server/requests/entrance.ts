import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { siteOf } from './caller';
import { hasHungUp } from './work';

/** For so long questions are begun in a turn of the event loop. */
const TURN_MS = 1;
/**
 * Node takes one new connection in a turn, and what is begun makes turns long: somebody new would stand in the system's queue for
 * seconds, behind a stranger's thousand lines. So as long as new ones come, up to so many are taken before more is begun.
 */
const COME_FIRST = 100;

/** Questions that wait to be begun: the thousandth of one address stands behind the first of another, also of a later one. */
class Entrance {
  /** Next is the first. */
  private readonly waiting = new Map<string, (() => void)[]>();
  /** For this turn of the event loop. */
  private closesAt: number | undefined;
  /** A new connection was taken in this turn, so there may be more. */
  hasCome = false;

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
      this.openAgain(COME_FIRST);
    }
    return now < this.closesAt;
  }

  private openAgain(turns: number): void {
    this.hasCome = false;
    setImmediate(() => {
      if (this.hasCome && turns > 1) return this.openAgain(turns - 1);
      this.closesAt = undefined;
      void this.letIn();
    });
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
  server.server.on('connection', () => (entrance.hasCome = true));
  server.addHook('onRequest', ({ ip, raw: { socket } }, { raw }, done) => {
    const site = siteOf(ip);
    const enter = () => entrance.enter(site, () => hasHungUp(raw) || done());
    if (known.has(socket)) return enter();
    known.add(socket);
    setImmediate(() => setImmediate(enter));
  });
}
