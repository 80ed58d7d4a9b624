/** Receives the liquidations of all exchanges and stores them. */
import { isOlderThan } from '../../src/foundation/time/age';
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import type { ConnectSocket } from '../outside/socket';
import type { FetchSource } from '../outside/source';
import { runDetached } from '../requests/waiting/work';
import type { ReportedLiquidation } from './liquidation';
import { LiquidationListener, type ConnectionStatus } from './listener';
import type { LiquidationStore } from './record/liquidation-store';
import { LIQUIDATION_STREAMS } from './streams';

/**
 * Liquidations are collected for a minute and written together, because each write changes many pages of the database
 * file.
 */
const WRITE_MS = MINUTE;
const WRITTEN_AT_ONCE = 200;
/** Before a request is answered, liquidations that have waited longer than this are written. */
const NEWS_MS = 5 * SECOND;

export interface LiquidationFeeds {
  source: FetchSource;
  connect: ConnectSocket;
  /**
   * Returns the liquidations since the given time, the oldest first. Only the simulated market has this; real exchanges
   * don't report past ones.
   */
  loadMissed?(since: number | undefined): AsyncIterable<readonly ReportedLiquidation[]>;
}

export class LiquidationRecorder {
  private readonly listeners: readonly LiquidationListener[];
  private readonly heard: ReportedLiquidation[] = [];
  private timers: ReturnType<typeof setInterval>[] = [];
  private starting: Promise<void> | undefined;
  private stopped = false;
  private failing = false;
  private writtenAt = 0;

  constructor(
    readonly record: LiquidationStore,
    private readonly exchanges: LiquidationFeeds,
  ) {
    this.listeners = LIQUIDATION_STREAMS.map(
      (stream) => new LiquidationListener(stream, exchanges, (liquidation) => this.hear(liquidation)),
    );
  }

  /**
   * Starts the recorder once, however often this is called. The start continues even if the client whose request caused
   * it disconnects.
   */
  start(): Promise<void> {
    return (this.starting ??= runDetached(() => this.begin()).catch(console.error));
  }

  /** Called before each request, so that its result includes the latest liquidations. */
  async ready(): Promise<void> {
    await this.start();
    if (isOlderThan(this.writtenAt, NEWS_MS)) this.write();
  }

  async stop(): Promise<void> {
    this.stopped = true;
    await this.starting;
    for (const timer of this.timers) clearInterval(timer);
    for (const listener of this.listeners) listener.stop();
    this.write();
  }

  status(): Record<string, ConnectionStatus> {
    return Object.fromEntries(this.listeners.map(({ stream, status }) => [stream.ex, status]));
  }

  private async begin(): Promise<void> {
    const { record: store, exchanges } = this;
    for await (const liquidation of exchanges.loadMissed?.(store.timeAfter(store.last() - 1)) ?? []) {
      if (this.stopped) return;
      store.add(liquidation);
    }
    const deleteOld = () => void store.deleteOld().catch(console.error);
    this.timers = [setInterval(() => this.write(), WRITE_MS), setInterval(deleteOld, HOUR)];
    for (const listener of this.listeners) listener.start();
    deleteOld();
  }

  private hear(liquidation: ReportedLiquidation): void {
    if (this.heard.push(liquidation) >= WRITTEN_AT_ONCE) this.write();
  }

  /** If writing fails, for example because the disk is full, the liquidations are lost. The error is logged once. */
  private write(): void {
    this.writtenAt = Date.now();
    if (this.heard.length === 0) return;
    try {
      this.record.add(this.heard.splice(0).toSorted((a, b) => a.at - b.at));
      this.failing = false;
    } catch (error) {
      if (!this.failing) console.error('Liquidations can’t be written down:', error);
      this.failing = true;
    }
  }
}
