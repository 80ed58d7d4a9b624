import { getConnectionCount } from '../requests/waiting/request-queue';
import { FairQueue } from '../requests/waiting/fair-queue';
import { AbandonedError, currentWork } from '../requests/waiting/work';

const TURN_MS = 3;
/** The longest pause between two steps of long work, if other requests need that much time. */
const OTHERS_MS = 15;
/** A turn of the event loop that is shorter than this served no request, unless it accepted a new connection. */
const IDLE_MS = 0.1;
/** How many steps of long work one client may have waiting. */
const MOST_WAITING = 40;

/**
 * Awaited between the steps of long work, so that other requests are served in between. The server has only one thread.
 */
export type Yielder = () => Promise<void>;

/** When long work began in this turn of the event loop; undefined while none has. */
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
 * Waits until other requests were served, then lets one long job continue. So a hundred long jobs delay a short request
 * no more than one does.
 * The pause lasts until a turn of the event loop had nothing to do, because Node accepts only one new connection per
 * turn and many may be waiting.
 */
function rest(pausedAt: number, lastTurnAt = pausedAt): void {
  const connectionCount = getConnectionCount();
  setImmediate(() => {
    const now = performance.now();
    const wasIdle = now - lastTurnAt <= IDLE_MS && getConnectionCount() === connectionCount;
    if (now - pausedAt < OTHERS_MS && !wasIdle) return rest(pausedAt, now);
    resting = false;
    workedMs();
    line.next();
  });
}

/**
 * Creates the function that long work awaits between its steps. Call this when the work begins. Only one job per client
 * runs at a time, and a job whose clients have all disconnected fails with an `AbandonedError`.
 */
export function createYielder(): Yielder {
  workedMs();
  const work = currentWork();
  return async () => {
    if (workedMs() >= TURN_MS || line.countOlderThan(work) > 0) await line.enqueue(work);
    else if (!work.hasWaiters) throw new AbandonedError();
  };
}
