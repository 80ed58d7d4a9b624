import { getConnectionCount } from '../requests/waiting/request-queue';
import { FairQueue } from '../requests/waiting/fair-queue';
import { AbandonedError, currentWork } from '../requests/waiting/work';

const TURN_MS = 3;
/** What the others get between two such turns, if they have so much to do. */
const OTHERS_MS = 15;
/** In a shorter turn of the event loop nobody was served, unless a new connection was taken. */
const IDLE_MS = 0.1;
/** Long work that one address may have in line. */
const MOST_WAITING = 40;

/** The server has one thread. Long work goes in small steps, and awaits this between them to let others be served. */
export type Yielder = () => Promise<void>;

/** When long work began in this turn of the event loop. */
let began: number | undefined;
let resting = false;
const line = new FairQueue(MOST_WAITING);

function workedMs(): number {
  if (began === undefined) {
    began = performance.now();
    setImmediate(nextTurn);
  }
  return performance.now() - began;
}

function nextTurn(): void {
  began = undefined;
  if (resting || line.isEmpty) return;
  resting = true;
  rest(performance.now());
}

/**
 * One goes on, so that a hundred long jobs delay a short one no more than a single one does. But first the others have
 * their time, or nothing left to do: in each turn Node takes only one new connection, and a guest's may stand behind a
 * stranger's thousand.
 */
function rest(since: number, last = since): void {
  const taken = getConnectionCount();
  setImmediate(() => {
    const now = performance.now();
    const wasIdle = now - last <= IDLE_MS && getConnectionCount() === taken;
    if (now - since < OTHERS_MS && !wasIdle) return rest(since, now);
    resting = false;
    workedMs();
    line.next();
  });
}

/**
 * Called when the work begins. Of one address a single job goes on at a time, and one that nobody waits for any more
 * fails at its next pause.
 */
export function createYielder(): Yielder {
  workedMs();
  const work = currentWork();
  return async () => {
    if (workedMs() >= TURN_MS || line.countOlderThan(work) > 0) await line.enqueue(work);
    else if (!work.hasWaiters) throw new AbandonedError();
  };
}
