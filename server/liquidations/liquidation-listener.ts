/** Receives the liquidations of one exchange: subscribes, sends pings, and connects again after a failure. */
import { HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { UncachedDataSourceReader, getDataSourceErrorMessage } from '../dataset-cache/data-source-reader';
import type { ConnectSocket, StreamSocket } from '../data-sources/web-socket';
import type { DataSourceFetcher } from '../data-sources/source';
import type { ReportedLiquidation } from './liquidation';
import type { FuturesContracts, ParsedLiquidation, LiquidationStream } from './streams/liquidation-stream';

const PING_INTERVAL_MS = 20 * SECOND;
/**
 * A connection on which nothing was received for this long is considered broken. Minutes without a liquidation are
 * normal, but pings are answered.
 */
const RECEIVE_TIMEOUT_MS = 65 * SECOND;
const FIRST_RECONNECT_MS = 2 * SECOND;
const MAX_RECONNECT_MS = 5 * MINUTE;
/**
 * After a connection has lasted this long, earlier failures no longer lengthen the delay before the next connection.
 */
const STABLE_CONNECTION_MS = 2 * MINUTE;
/** How often the list of contracts is updated. Exchanges add new ones every few days. */
const CONTRACTS_UPDATE_MS = HOUR;
/**
 * After this many invalid liquidations or unreadable messages in a row, the listener closes the connection and tries
 * again later. The exchange has probably changed its format.
 */
const MAX_INVALID_IN_A_ROW = 50;

export interface ConnectionStatus {
  connected: boolean;
  error?: string;
}

/**
 * Liquidations with a time outside this range are rejected, because the time is in another unit than milliseconds. The
 * server's clock isn't used for this check, since it may be wrong by weeks.
 */
const [MIN_TIME, MAX_TIME] = [Date.UTC(2010), Date.UTC(2200)];

function validateLiquidation(
  ex: string,
  { at, sym, side, usd, price, pair }: ParsedLiquidation,
): ReportedLiquidation | null {
  if (!(at > MIN_TIME && at < MAX_TIME) || !sym || !side || !(usd > 0) || !(price > 0)) return null;
  return { at: Math.round(at), sym, ex, side, usd: Math.max(0.01, Math.round(usd * 100) / 100), price, pair };
}

export class LiquidationListener {
  status: ConnectionStatus = { connected: false };
  private readonly reader: UncachedDataSourceReader;
  private contracts: FuturesContracts = new Map();
  private failures = 0;
  /**
   * Stops what the listener is doing now: loading contracts, receiving liquidations, or waiting before the next
   * connection.
   */
  private stopCurrent = (): void => {};

  constructor(
    readonly stream: LiquidationStream,
    private readonly exchange: { source: DataSourceFetcher; connect: ConnectSocket },
    private readonly onLiquidation: (liquidation: ReportedLiquidation) => void,
  ) {
    this.reader = new UncachedDataSourceReader(exchange.source);
  }

  start(): void {
    let isWanted = true;
    this.stopCurrent = () => (isWanted = false);
    void this.updateContracts().then(
      () => isWanted && this.connect(),
      (error: unknown) => isWanted && this.reconnectLater(getDataSourceErrorMessage(error)),
    );
  }

  stop(): void {
    this.stopCurrent();
  }

  /**
   * Updates the list of contracts and returns the new ones. If the update fails, the previous list is kept; if there is
   * none, the error is thrown.
   */
  private async updateContracts(): Promise<string[]> {
    const known = this.contracts;
    try {
      this.contracts = (await this.stream.contracts?.(this.reader)) ?? known;
    } catch (error) {
      if (known.size === 0) throw error;
    }
    return [...this.contracts.keys()].filter((name) => !known.has(name));
  }

  private reconnectLater(error: string): void {
    this.stopCurrent();
    this.status = { connected: false, error };
    const pause = setTimeout(() => this.start(), Math.min(MAX_RECONNECT_MS, FIRST_RECONNECT_MS * 2 ** this.failures++));
    this.stopCurrent = () => clearTimeout(pause);
  }

  private connect(): void {
    const { stream } = this;
    const connectedAt = performance.now();
    let lastReceivedAt = connectedAt;
    let invalidCount = 0;
    let isClosed = false;
    const send = (messages: readonly unknown[] = []) => {
      for (const message of messages) socket.send(typeof message === 'string' ? message : JSON.stringify(message));
    };

    const read = (frame: Buffer) => {
      const { rows = [], reply, refused } = stream.read(frame, this.contracts);
      if (reply) send([reply]);
      if (refused) return this.reconnectLater(refused);
      for (const row of rows) {
        const liquidation = validateLiquidation(stream.ex, row);
        invalidCount = liquidation ? 0 : invalidCount + 1;
        if (liquidation) this.onLiquidation(liquidation);
      }
    };

    const socket: StreamSocket = this.exchange.connect(stream.address, stream.headers ?? {}, {
      opened: () => {
        if (isClosed) return;
        this.status = { connected: true };
        send(stream.subscribe?.([...this.contracts.keys()]));
      },
      received: (frame) => {
        if (isClosed) return;
        lastReceivedAt = performance.now();
        try {
          if (frame) read(frame);
        } catch {
          invalidCount += 1;
        }
        if (!isClosed && invalidCount >= MAX_INVALID_IN_A_ROW) this.reconnectLater('the stream can’t be read');
      },
      closed: (reason) => void (isClosed || this.reconnectLater(reason)),
    });

    const pingTimer = setInterval(() => {
      if (performance.now() - lastReceivedAt > RECEIVE_TIMEOUT_MS) return this.reconnectLater('no answer');
      if (performance.now() - connectedAt > STABLE_CONNECTION_MS) this.failures = 0;
      if (stream.ping) send([stream.ping()]);
      else socket.ping();
    }, PING_INTERVAL_MS);
    const contractsTimer = setInterval(async () => {
      const newContracts = await this.updateContracts().catch(() => []);
      if (!isClosed && stream.isSubscribedPerContract) send(stream.subscribe?.(newContracts));
    }, CONTRACTS_UPDATE_MS);

    this.stopCurrent = () => {
      isClosed = true;
      clearInterval(pingTimer);
      clearInterval(contractsTimer);
      socket.close();
    };
  }
}
