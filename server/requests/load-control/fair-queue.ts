import { HttpError } from '../kit/http-error';
import { ClientsDisconnectedError, type Waiter, type ServerTask } from './server-task';

interface QueueEntry {
  task: ServerTask;
  /**
   * How many turns the queue had given when this entry was added. For a client that had no turn yet, this number is
   * used as its last turn, so that the client comes after those that have waited longer.
   */
  turnsBefore: number;
  start(waiter: Waiter): void;
  reject(reason: ClientsDisconnectedError): void;
}

/**
 * A queue in which clients take turns. The next turn goes to the client whose previous turn was longest ago, so that a
 * client with many tasks delays the others by one step only. If this client has several entries, the one with the
 * oldest task is next, because unfinished tasks hold memory.
 */
export class FairQueue {
  private readonly entries = new Set<QueueEntry>();
  private readonly lastTurns = new Map<Waiter, number>();
  private turnCount = 0;

  /** `maxPerClient`: how many entries one client may have in the queue. */
  constructor(private readonly maxPerClient: number) {}

  get isEmpty(): boolean {
    return this.entries.size === 0;
  }

  /**
   * Returns how many tasks in the queue are older than this one and belong to the same client. If several clients wait
   * for this task, the tasks are counted for each client, and the smallest count is returned. If all clients of this
   * task have disconnected, the result is Infinity, or 0 while the queue is empty.
   */
  countOlderThan(task: ServerTask): number {
    if (this.isEmpty) return 0;
    const older = [...this.entries]
      .filter((entry) => entry.task.number < task.number)
      .flatMap((entry) => entry.task.getWaiters());
    return Math.min(...task.getWaiters().map((waiter) => older.filter((other) => other === waiter).length));
  }

  /**
   * Waits until it is this task's turn, and returns the client whose turn it is. Throws if the client has too many
   * older tasks in the queue, unless this task has already begun to write data or to send its response. Also throws if
   * all clients of the task have disconnected.
   */
  async enqueue(task: ServerTask): Promise<Waiter> {
    if (!task.hasWaiters) throw new ClientsDisconnectedError();
    // The size of the queue is checked first, because that is fast and usually enough.
    const isFull = this.entries.size >= this.maxPerClient && this.countOlderThan(task) >= this.maxPerClient;
    if (isFull && !task.isBegun) throw new HttpError(429, 'busy', 'Too much is waiting already');
    return new Promise((start, reject) => this.entries.add({ task, turnsBefore: this.turnCount, start, reject }));
  }

  /**
   * Starts the next entry and returns its client, or undefined if no entry can start. Entries whose clients have all
   * disconnected are removed.
   */
  startNext(canStart: (waiter: Waiter) => boolean = () => true): Waiter | undefined {
    let first: { entry: QueueEntry; waiter: Waiter; lastTurn: number } | undefined;
    for (const entry of this.entries) {
      const waiters = entry.task.getWaiters();
      if (waiters.length === 0) {
        this.entries.delete(entry);
        entry.reject(new ClientsDisconnectedError());
      }
      for (const waiter of waiters.filter(canStart)) {
        // A client that hasn't had a turn yet is treated as if its last turn had been when it joined the queue. It
        // therefore comes after clients that have waited longer.
        const lastTurn = this.lastTurns.get(waiter) ?? entry.turnsBefore;
        const later = first && (lastTurn - first.lastTurn || entry.task.number - first.entry.task.number) > 0;
        if (!later) first = { entry, waiter, lastTurn };
      }
    }
    if (!first) return undefined;
    this.entries.delete(first.entry);
    if (this.isEmpty) this.lastTurns.clear();
    else this.lastTurns.set(first.waiter, ++this.turnCount);
    first.entry.start(first.waiter);
    return first.waiter;
  }
}
