/**
 * Loads what a replay needs while it plays: later candles, and candles of a lower timeframe, which show how the price
 * moved inside a candle.
 */
import { countPointsBefore } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import { getNextReplayChunkEndTime } from '../../charts/widgets/asset/history-range';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { type ChartTimeframe, getCandleEnd } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import type { Instrument } from '../../market/types';
import type { ReplayCandles } from './replay-candles';

/**
 * By timeframe, the lower timeframe whose candles show how the price moved inside a candle during a replay. One-second
 * candles have none.
 */
export const LOWER_TIMEFRAMES: Readonly<Partial<Record<ChartTimeframe, ChartTimeframe>>> = {
  '1m': '1s',
  '5m': '1m',
  '15m': '1m',
  '1h': '1m',
  '4h': '5m',
  '1D': '1h',
  '1W': '4h',
  M1: '1D',
  Y1: '1D',
};

/** Later candles are loaded when fewer than this number are left. */
const MIN_LOADED_BARS = 150;
/**
 * The replay loads candles of a lower timeframe in advance, to show how the next candles take shape. It loads them for
 * at least this many of the next candles. At high speed, it loads them for all candles that will be played in the next
 * `LOWER_AHEAD_MS` milliseconds.
 */
const LOWER_BARS_AHEAD = 6;
const LOWER_AHEAD_MS = 5000;
const LOWER_BARS_PER_REQUEST = 24;
/**
 * After this many requests without any candles of the lower timeframe, they are requested only once a minute. The data
 * source probably has no such candles, but the connection may also have been lost for a moment.
 */
const MAX_FAILURES = 2;
const LOWER_TIMEOUT_MS = 3000;

/**
 * Loads the candles of one instrument and timeframe. If the replay changes either, it creates a new loader, and later
 * responses to the old one are ignored.
 */
export class ReplayDataLoader {
  readonly subTf: ChartTimeframe | undefined;
  /** Whether candles of the lower timeframe have been received. */
  subOk = false;
  /** Whether the latest request for later candles has failed or returned only a part of them. */
  hasFailed = false;
  private isDisposed = false;
  private isLoadingBars = false;
  private isLoadingLower = false;
  private lowerRequestedAt = 0;
  private lowerFailures = 0;
  /**
   * The candles of the lower timeframe inside each replayed candle, by the open time of the replayed candle. Null if
   * there are fewer than two. Missing if they haven't been loaded yet.
   */
  private readonly lowerCandles = new Map<number, Candle[] | null>();

  /** `loadedTo` is the time up to which candles are loaded, or infinity if they reach the present. */
  constructor(
    private readonly replayCandles: ReplayCandles,
    readonly inst: Instrument,
    public loadedTo: number,
    private readonly onLowerLoaded: () => void,
  ) {
    this.subTf = LOWER_TIMEFRAMES[replayCandles.tf];
  }

  dispose(): void {
    this.isDisposed = true;
  }

  getLowerCandles({ t }: Candle): Candle[] | null {
    return this.lowerCandles.get(t) ?? null;
  }

  /**
   * Whether the replay must wait before it plays this candle, because the candles of the lower timeframe are still
   * loading. The replay waits only a few seconds, unless `waitsWithoutTimeout` is set, and not at all if there are
   * probably no such candles.
   */
  isWaitingForLower({ t }: Candle, waitsWithoutTimeout: boolean): boolean {
    return (
      this.isLoadingLower &&
      this.lowerFailures < MAX_FAILURES &&
      !this.lowerCandles.has(t) &&
      (waitsWithoutTimeout || !isOlderThan(this.lowerRequestedAt, LOWER_TIMEOUT_MS))
    );
  }

  loadAhead(msPerBar: number): void {
    void this.loadBars();
    void this.loadLower(msPerBar);
  }

  private async loadBars(): Promise<void> {
    const { replayCandles, loadedTo } = this;
    if (this.isLoadingBars || loadedTo === Infinity || replayCandles.all.length - replayCandles.idx > MIN_LOADED_BARS)
      return;
    const to = getNextReplayChunkEndTime(replayCandles.tf, loadedTo);
    this.isLoadingBars = true;
    this.hasFailed = false;
    const bars = await candles.range(this.inst, replayCandles.tf, loadedTo, to).catch(() => null);
    this.isLoadingBars = false;
    this.hasFailed = !bars || bars.partial === true;
    if (!bars || this.hasFailed || this.isDisposed) return;
    replayCandles.addNewer(bars, Date.now());
    this.loadedTo = to ?? Infinity;
  }

  private async loadLower(msPerBar: number): Promise<void> {
    const { all, idx, tf } = this.replayCandles;
    if (!this.subTf || this.isLoadingLower) return;
    if (this.lowerFailures >= MAX_FAILURES && !isOlderThan(this.lowerRequestedAt, MINUTE)) return;
    const nextBars = all.slice(idx + 1, idx + 1 + Math.max(LOWER_BARS_AHEAD, LOWER_AHEAD_MS / msPerBar));
    const firstMissing = nextBars.findIndex(({ t }) => !this.lowerCandles.has(t));
    const bars =
      firstMissing < 0 ? [] : all.slice(idx + 1 + firstMissing, idx + 1 + firstMissing + LOWER_BARS_PER_REQUEST);
    const [first, last] = [bars[0], bars.at(-1)];
    if (!first || !last) return;

    this.isLoadingLower = true;
    this.lowerRequestedAt = Date.now();
    const to = Math.min(Date.now(), getCandleEnd(last.t, tf));
    const lower = await candles.direct(this.inst, this.subTf, first.t, to).catch(() => []);
    this.isLoadingLower = false;
    if (this.isDisposed) return;
    for (const barTime of this.lowerCandles.keys())
      if (barTime < this.replayCandles.t && barTime < (this.replayCandles.next?.t ?? 0))
        this.lowerCandles.delete(barTime);
    bars.forEach(({ t }, i) => {
      const candlesOfBar = lower.slice(countPointsBefore(lower, t), countPointsBefore(lower, bars[i + 1]?.t ?? to));
      this.lowerCandles.set(t, candlesOfBar.length > 1 ? candlesOfBar : null);
    });
    this.subOk ||= lower.length > 0;
    this.lowerFailures = lower.length > 0 ? 0 : this.lowerFailures + 1;
    this.onLowerLoaded();
  }
}
