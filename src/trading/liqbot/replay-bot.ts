/**
 * The liquidation bot's trading in a chart replay. As in a backtest, a signal at a candle's close opens a position at
 * the next candle's open.
 */
import type { Candle } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { Replay } from '../../charts/widgets/asset/types';
import { T } from '../../foundation/i18n';
import { type ChartTimeframe, getTimeframeLengthMs } from '../../market/bars/timeframes';
import { getTradeSignal } from './engine/signal';
import { getTradingTerms } from './engine/trading-terms';
import type { LiquidationBotHistory, CandleLiquidations, Side } from './engine/types';
import { openBotPosition, closePositionAfterTimeLimit, type BotReporter, getDirectionWord } from './orders';
import { getLiquidationBotSettings } from './bot-settings';

export class ReplayLiquidationBot {
  private readonly tf: ChartTimeframe;
  private readonly liquidationsByCandle: Map<number, CandleLiquidations | undefined>;
  private replay: Replay | null = null;
  private pendingSignal: Side | null = null;
  /**
   * The total length of the candles that have ended since the bot opened its position, in milliseconds. Null if the bot
   * has no position.
   */
  private heldDuration: number | null = null;

  constructor(
    private readonly widget: AssetChart,
    { pts, liq, tf }: LiquidationBotHistory,
    private readonly reporter: BotReporter,
  ) {
    this.tf = tf;
    this.liquidationsByCandle = new Map(pts.map(({ t }, index) => [t, liq[index]]));
    widget.onReplayOpen = (bar) => this.onCandleOpen(bar);
    widget.onReplayBar = (bar) => this.onCandleClose(bar);
  }

  stop(): void {
    this.widget.onReplayOpen = this.widget.onReplayBar = null;
  }

  /** Returns the chart's replay. If it is a new one, the signal and position of the previous replay are forgotten. */
  private getCurrentReplay(): Replay | null {
    if (this.replay !== this.widget.replay) this.pendingSignal = this.heldDuration = null;
    return (this.replay = this.widget.replay);
  }

  private onCandleOpen({ o, t }: Candle): void {
    const { widget, reporter } = this;
    const account = this.getCurrentReplay()?.acct;
    const signalSide = this.pendingSignal;
    this.pendingSignal = null;
    if (!account || !signalSide || account.position(widget.paperKey())) return;
    if (openBotPosition(account, widget, signalSide, o, t, getLiquidationBotSettings(), reporter.say).ok)
      this.heldDuration = 0;
    reporter.draw();
  }

  private onCandleClose({ c, t }: Candle): void {
    const replay = this.getCurrentReplay();
    if (!replay) return;
    const { say: log } = this.reporter;
    const account = replay.acct;
    const key = this.widget.paperKey();
    const cfg = getLiquidationBotSettings();
    const { deposit, leverage, bars } = getTradingTerms(cfg);
    if (!account.funded()) {
      account.fund(deposit);
      account.setMargin(Math.floor(leverage), 'isolated');
    }
    if (this.heldDuration !== null) {
      this.heldDuration += getTimeframeLengthMs(replay.tf);
      if (this.heldDuration >= bars * getTimeframeLengthMs(this.tf))
        closePositionAfterTimeLimit(account, key, c, t, log);
    }
    if (!account.position(key)) {
      this.heldDuration = null;
      this.pendingSignal = replay.tf === this.tf ? getTradeSignal(this.liquidationsByCandle.get(t), cfg) : null;
      if (this.pendingSignal)
        log(T('Сигнал: {s} — вход на открытии следующего бара', { s: getDirectionWord(this.pendingSignal) }));
    }
    this.reporter.draw();
  }
}
