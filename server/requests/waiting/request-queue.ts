import type { ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { clientAddressOf } from '../kit/client-info';
import { hasDisconnected, type Work, currentWork } from './work';

/** For so long work is begun in a turn of the event loop. */
const TURN_MS = 1;
/**
 * Node takes one new connection in a turn, and what is begun makes turns long: somebody new would stand in the system's queue for
 * seconds, behind a stranger's thousand lines. So as long as new ones come, up to so many are taken before more is begun.
 */
const COME_FIRST = 100;

/** New connections so far. One that was taken in a turn of the event loop says that there may be more. */
let taken = 0;
export const getConnectionCount = (): number => taken;

interface Place {
  /** Whoever has gone leaves nothing but his address's turn, so that nobody else's comes sooner or later for it. */
  begin: (() => void) | undefined;
}

/** What waits to be begun: the thousandth of one address stands behind the first of another, also of a later one. */
class Entrance {
  /** Next is the first. */
  private readonly waiting = new Map<string, Place[]>();
  /** For this turn of the event loop. */
  private closesAt: number | undefined;

  /** While new connections come few are begun, so thousands may stand here who have long hung up. */
  enter(address: string, asker: ServerResponse, begin: () => void): void {
    if (this.waiting.size === 0 && this.isOpen()) return begin();
    const place = this.stand(address, begin);
    asker.once('close', () => (place.begin = undefined));
  }

  /** For what goes on in the same moment as others: to each of them it would look as if it were alone. */
  stand(address: string, begin: () => void): Place {
    const place: Place = { begin };
    const own = this.waiting.get(address);
    if (own) own.push(place);
    else this.waiting.set(address, [place]);
    // Now somebody will open it.
    this.isOpen();
    return place;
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
    const before = taken;
    setImmediate(() => {
      if (taken > before && turns > 1) return this.openAgain(turns - 1);
      this.closesAt = undefined;
      void this.letIn();
    });
  }

  private async letIn(): Promise<void> {
    for (const [address, own] of this.waiting) {
      // Once the one before has done all that it can without a wait.
      if (own[0]?.begin) await new Promise<void>((goOn) => process.nextTick(goOn));
      if (!this.isOpen()) return;
      this.waiting.delete(address);
      own.shift()?.begin?.();
      if (own.length > 0) this.waiting.set(address, own);
    }
  }
}

/** There is one event loop. */
const entrance = new Entrance();
const goingOn = new WeakMap<Work, Promise<void>>();

/**
 * Whoever has waited for the same thing as others goes on when it is his turn: what each makes of it takes a while, too. Somebody who
 * has waited for many things at once has one turn for them all.
 */
export async function waitForTurn<T>(value: T): Promise<T> {
  const work = currentWork();
  const turn =
    goingOn.get(work) ??
    new Promise<void>((goOn) => {
      entrance.stand(work.clientAddress ?? '', () => {
        goingOn.delete(work);
        goOn();
      });
    });
  goingOn.set(work, turn);
  await turn;
  return value;
}

/**
 * Thousands of questions may come in one moment, and each takes some of the server's one thread. So they are begun by turns.
 * Whoever has hung up by then is passed over. A busy server takes a line late, and hears of that two turns of the event loop later
 * than of the question on it: so the first on each line waits for those.
 */
export function queueRequestsFairly(server: FastifyInstance): void {
  const known = new WeakSet<Socket>();
  server.server.on('connection', () => taken++);
  server.addHook('onRequest', ({ ip, raw: { socket } }, { raw }, done) => {
    const site = clientAddressOf(ip);
    const enter = () => hasDisconnected(raw) || entrance.enter(site, raw, () => hasDisconnected(raw) || done());
    if (known.has(socket)) return enter();
    known.add(socket);
    setImmediate(() => setImmediate(enter));
  });
}
