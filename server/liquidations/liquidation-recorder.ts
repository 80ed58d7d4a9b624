/** Receives the liquidations of all exchanges and stores them. */
import { isOlderThan } from '../../src/foundation/time/age';
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import type { ConnectSocket } from '../data-sources/web-socket';
import type { DataSourceFetcher } from '../data-sources/source';
import { runEvenIfClientDisconnects } from '../requests/load-control/server-task';
import type { ReportedLiquidation } from './liquidation';
import { LiquidationListener, type ConnectionStatus } from './liquidation-listener';
import type { LiquidationStore } from './record/liquidation-store';
import { LIQUIDATION_STREAMS } from './streams';

/**
 * Liquidations are collected for up to a minute and written together, because each write changes many pages of the
 * database file.
 */
const WRITE_INTERVAL_MS = MINUTE;
const MAX_PENDING = 200;
/**
 * If the last write to the database was longer ago than this, the received liquidations are written before a request is
 * answered.
 */
const MAX_PENDING_MS = 5 * SECOND;

export interface LiquidationFeeds {
  source: DataSourceFetcher;
  connect: ConnectSocket;
  /**
   * Returns the liquidations since the given time, the oldest first. The time is undefined if none are stored yet. Only
   * the simulated market has this function; real exchanges don't report past liquidations.
   */
  loadMissed?(since: number | undefined): AsyncIterable<readonly ReportedLiquidation[]>;
}

export class LiquidationRecorder {
  private readonly listeners: readonly LiquidationListener[];
  private readonly pending: ReportedLiquidation[] = [];
  private timers: ReturnType<typeof setInterval>[] = [];
  private starting: Promise<void> | undefined;
  private isStopped = false;
  private hasWriteFailed = false;
  private writtenAt = 0;

  constructor(
    readonly store: LiquidationStore,
    private readonly exchanges: LiquidationFeeds,
  ) {
    this.listeners = LIQUIDATION_STREAMS.map(
      (stream) => new LiquidationListener(stream, exchanges, (liquidation) => this.addPending(liquidation)),
    );
  }

  /**
   * Starts the recorder once, however often this is called. The start continues even if the client whose request caused
   * it disconnects.
   */
  start(): Promise<void> {
    return (this.starting ??= runEvenIfClientDisconnects(() => this.startListening()).catch(console.error));
  }

  /**
   * Call this before each request is answered. Starts the recorder if necessary, and stores the received liquidations
   * unless this was done within the last five seconds.
   */
  async prepareForRequest(): Promise<void> {
    await this.start();
    if (isOlderThan(this.writtenAt, MAX_PENDING_MS)) this.savePending();
  }

  async stop(): Promise<void> {
    this.isStopped = true;
    await this.starting;
    for (const timer of this.timers) clearInterval(timer);
    for (const listener of this.listeners) listener.stop();
    this.savePending();
  }

  getStatus(): Record<string, ConnectionStatus> {
    return Object.fromEntries(this.listeners.map(({ stream, status }) => [stream.ex, status]));
  }

  private async startListening(): Promise<void> {
    const { store, exchanges } = this;
    for await (const liquidation of exchanges.loadMissed?.(store.findTimeAfter(store.getLastId() - 1)) ?? []) {
      if (this.isStopped) return;
      store.add(liquidation);
    }
    const deleteOld = () => void store.deleteOld().catch(console.error);
    this.timers = [setInterval(() => this.savePending(), WRITE_INTERVAL_MS), setInterval(deleteOld, HOUR)];
    for (const listener of this.listeners) listener.start();
    deleteOld();
  }

  private addPending(liquidation: ReportedLiquidation): void {
    if (this.pending.push(liquidation) >= MAX_PENDING) this.savePending();
  }

  /**
   * Stores the received liquidations. If this fails, for example because the disk is full, they are lost. Of several
   * failures in a row only the first is logged.
   */
  private savePending(): void {
    this.writtenAt = Date.now();
    if (this.pending.length === 0) return;
    try {
      this.store.add(this.pending.splice(0).toSorted((a, b) => a.at - b.at));
      this.hasWriteFailed = false;
    } catch (error) {
      if (!this.hasWriteFailed) console.error('Liquidations can’t be written down:', error);
      this.hasWriteFailed = true;
    }
  }
}
