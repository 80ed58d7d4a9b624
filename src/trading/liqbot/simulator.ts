/** Trades in a replay. As in the test on history, a signal at a candle's close opens a position at the next open. */
import type { Candle } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { Replay } from '../../charts/widgets/asset/types';
import { T } from '../../foundation/i18n';
import { type ChartTimeframe, getTimeframeLength } from '../../market/bars/timeframes';
import { signal } from './engine/signal';
import { getTradingTerms } from './engine/terms';
import type { BotHistory, CandleLiquidations, Side } from './engine/types';
import { enter, exitPosition, type BotReporter, getDirectionWord } from './orders';
import { settings } from './settings';

export class SimulatorBot {
  private readonly tf: ChartTimeframe;
  private readonly byOpen: Map<number, CandleLiquidations | undefined>;
  private replay: Replay | null = null;
  private pending: Side | null = null;
  /** For how many milliseconds of finished candles the bot's position has been open, or null without a position. */
  private held: number | null = null;

  constructor(
    private readonly widget: AssetChart,
    { pts, liq, tf }: BotHistory,
    private readonly reporter: BotReporter,
  ) {
    this.tf = tf;
    this.byOpen = new Map(pts.map(({ t }, index) => [t, liq[index]]));
    widget.onReplayOpen = (bar) => this.onOpen(bar);
    widget.onReplayBar = (bar) => this.onClose(bar);
  }

  stop(): void {
    this.widget.onReplayOpen = this.widget.onReplayBar = null;
  }

  /** Returns the chart's replay. After a new start, the signal and position of the previous replay are forgotten. */
  private current(): Replay | null {
    if (this.replay !== this.widget.replay) this.pending = this.held = null;
    return (this.replay = this.widget.replay);
  }

  private onOpen({ o, t }: Candle): void {
    const { widget, reporter } = this;
    const account = this.current()?.acct;
    const signalSide = this.pending;
    this.pending = null;
    if (!account || !signalSide || account.position(widget.paperKey())) return;
    if (enter(account, widget, signalSide, o, t, settings(), reporter.say).ok) this.held = 0;
    reporter.draw();
  }

  private onClose({ c, t }: Candle): void {
    const replay = this.current();
    if (!replay) return;
    const { say: log } = this.reporter;
    const account = replay.acct;
    const key = this.widget.paperKey();
    const cfg = settings();
    const { deposit, leverage, bars } = getTradingTerms(cfg);
    if (!account.funded()) {
      account.fund(deposit);
      account.setMargin(Math.floor(leverage), 'isolated');
    }
    if (this.held !== null) {
      this.held += getTimeframeLength(replay.tf);
      if (this.held >= bars * getTimeframeLength(this.tf)) exitPosition(account, key, c, t, log);
    }
    if (!account.position(key)) {
      this.held = null;
      this.pending = replay.tf === this.tf ? signal(this.byOpen.get(t), cfg) : null;
      if (this.pending) log(T('Сигнал: {s} — вход на открытии следующего бара', { s: getDirectionWord(this.pending) }));
    }
    this.reporter.draw();
  }
}
