/** Pauses long work regularly, so that the server can respond to other requests in between. */
import { getConnectionCount } from '../requests/load-control/request-queue';
import { FairQueue } from '../requests/load-control/fair-queue';
import { ClientsDisconnectedError, getCurrentTask } from '../requests/load-control/server-task';

const MAX_STEP_MS = 3;
/**
 * The longest pause between two steps of long work. Other requests are served during the pause. After this time the
 * work continues, even if more requests are waiting.
 */
const MAX_PAUSE_MS = 15;
/**
 * A turn of the event loop that takes less time than this counts as idle, unless a new connection was accepted in it.
 */
const IDLE_TURN_MS = 0.1;
/**
 * How many long jobs of one client may wait for their next step at the same time. Further jobs fail with the status
 * 429, unless they may already have written data or sent a part of their response.
 */
const MAX_WAITING_PER_CLIENT = 40;

/**
 * Awaited between the steps of long work, so that other requests are served in between. The server has only one thread.
 */
export type EventLoopYielder = () => Promise<void>;

/** When long work began in this turn of the event loop; undefined if there has been none. */
let workStartedAt: number | undefined;
let isPausing = false;
const queue = new FairQueue(MAX_WAITING_PER_CLIENT);

function measureWorkedMs(): number {
  if (workStartedAt === undefined) {
    workStartedAt = performance.now();
    setImmediate(endTurn);
  }
  return performance.now() - workStartedAt;
}

function endTurn(): void {
  workStartedAt = undefined;
  if (isPausing || queue.isEmpty) return;
  isPausing = true;
  pauseForOthers(performance.now());
}

/**
 * Waits until other requests were served, but not much longer than `MAX_PAUSE_MS`, and then lets one of the queued long
 * jobs continue. So a hundred long jobs delay a short request no more than one does. The pause ends early only after an
 * idle turn of the event loop, because Node accepts one new connection per turn, and many may be waiting.
 */
function pauseForOthers(pausedAt: number, lastTurnAt = pausedAt): void {
  const connectionCount = getConnectionCount();
  setImmediate(() => {
    const now = performance.now();
    const wasIdle = now - lastTurnAt <= IDLE_TURN_MS && getConnectionCount() === connectionCount;
    if (now - pausedAt < MAX_PAUSE_MS && !wasIdle) return pauseForOthers(pausedAt, now);
    isPausing = false;
    measureWorkedMs();
    queue.startNext();
  });
}

/**
 * Creates a function that long work must await between its steps, so that the server can respond to other requests in
 * between. Call this when the work begins. If several jobs of a client are waiting, the oldest continues first. A job
 * that only reads data fails with a `ClientsDisconnectedError` once all its clients have disconnected.
 */
export function createEventLoopYielder(): EventLoopYielder {
  measureWorkedMs();
  const task = getCurrentTask();
  return async () => {
    if (measureWorkedMs() >= MAX_STEP_MS || queue.countOlderThan(task) > 0) await queue.enqueue(task);
    else if (!task.hasWaiters) throw new ClientsDisconnectedError();
  };
}
