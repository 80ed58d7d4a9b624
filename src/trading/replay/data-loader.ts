/**
 * Loads what a replay needs while it plays: later candles, and candles of a lower timeframe, which show how the price
 * moved inside a candle.
 */
import { countPointsBefore } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import { getNextChunkEnd } from '../../charts/widgets/asset/history-range';
import { isOlderThan } from '../../foundation/time/age';
import { type ChartTimeframe, getCandleEnd } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import type { Instrument } from '../../market/types';
import type { ReplayTape } from './tape';

export const SUB_TF: Readonly<Partial<Record<ChartTimeframe, ChartTimeframe>>> = {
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
const BARS_IN_STOCK = 150;
/**
 * For how many candles ahead the lower timeframe is loaded. At high speed the playing time in `LOWER_AHEAD_MS` counts
 * instead.
 */
const LOWER_AHEAD = 6;
const LOWER_AHEAD_MS = 5000;
const LOWER_AT_ONCE = 24;
const FAILURES_BORNE = 2;
const PATIENCE_MS = 3000;

/**
 * Loads for one instrument and timeframe. If the replay changes either, it creates a new loader, and responses to the
 * old one are ignored.
 */
export class ReplayDataLoader {
  readonly subTf: ChartTimeframe | undefined;
  /** Whether candles of the lower timeframe have been received. */
  subOk = false;
  /** Whether the last request for later candles failed. */
  failed = false;
  private dropped = false;
  private barsBusy = false;
  private subBusy = false;
  private subAskedAt = 0;
  private subFail = 0;
  /** Candles of the lower timeframe by the open time of their candle, or null if there are too few. */
  private readonly sub = new Map<number, Candle[] | null>();

  /** `loadedTo` is infinite if the loaded candles reach the present. */
  constructor(
    private readonly tape: ReplayTape,
    readonly inst: Instrument,
    public loadedTo: number,
    private readonly onLower: () => void,
  ) {
    this.subTf = SUB_TF[tape.tf];
  }

  drop(): void {
    this.dropped = true;
  }

  getLowerCandles({ t }: Candle): Candle[] | null {
    return this.sub.get(t) ?? null;
  }

  /**
   * Whether the candle's lower timeframe is still loading. Unless `waitsWithoutTimeout` is set, a slow data source is
   * waited for only a few seconds.
   */
  isWaitingForLower({ t }: Candle, waitsWithoutTimeout: boolean): boolean {
    return this.subBusy && !this.sub.has(t) && (waitsWithoutTimeout || !isOlderThan(this.subAskedAt, PATIENCE_MS));
  }

  stock(speed: number): void {
    void this.loadBars();
    void this.loadLower(speed);
  }

  private async loadBars(): Promise<void> {
    const { tape: replayCandles, loadedTo } = this;
    if (this.barsBusy || loadedTo === Infinity || replayCandles.all.length - replayCandles.idx > BARS_IN_STOCK) return;
    const to = getNextChunkEnd(replayCandles.tf, loadedTo);
    this.barsBusy = true;
    this.failed = false;
    const bars = await candles.range(this.inst, replayCandles.tf, loadedTo, to).catch(() => null);
    this.barsBusy = false;
    this.failed = !bars || bars.partial === true;
    if (!bars || this.failed || this.dropped) return;
    replayCandles.addNewer(bars, Date.now());
    this.loadedTo = to ?? Infinity;
  }

  private async loadLower(speed: number): Promise<void> {
    const { all, idx, tf } = this.tape;
    if (!this.subTf || this.subBusy || this.subFail >= FAILURES_BORNE) return;
    const nextBars = all.slice(idx + 1, idx + 1 + Math.max(LOWER_AHEAD, LOWER_AHEAD_MS / speed));
    const firstMissing = nextBars.findIndex(({ t }) => !this.sub.has(t));
    const bars = firstMissing < 0 ? [] : all.slice(idx + 1 + firstMissing, idx + 1 + firstMissing + LOWER_AT_ONCE);
    const [first, last] = [bars[0], bars.at(-1)];
    if (!first || !last) return;

    this.subBusy = true;
    this.subAskedAt = Date.now();
    const to = Math.min(Date.now(), getCandleEnd(last.t, tf));
    const lower = await candles.direct(this.inst, this.subTf, first.t, to).catch(() => []);
    this.subBusy = false;
    if (this.dropped) return;
    for (const barTime of this.sub.keys())
      if (barTime < this.tape.t && barTime < (this.tape.next?.t ?? 0)) this.sub.delete(barTime);
    bars.forEach(({ t }, i) => {
      const candlesOfBar = lower.slice(countPointsBefore(lower, t), countPointsBefore(lower, bars[i + 1]?.t ?? to));
      this.sub.set(t, candlesOfBar.length > 1 ? candlesOfBar : null);
    });
    this.subOk ||= lower.length > 0;
    this.subFail = lower.length > 0 ? 0 : this.subFail + 1;
    this.onLower();
  }
}
