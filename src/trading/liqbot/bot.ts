/**
 * The liquidation bot of one chart: runs backtests, optimises the settings, and starts or stops trading in a replay or
 * with the demo account. The panel shows its state.
 */
import { saveDiaryLater } from '../../app/save';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isTradingViewInstrument } from '../../market/archive/instruments';
import { isServerConfigured } from '../../market/requests/app-server';
import { getTimeframeLengthMs } from '../../market/bars/timeframes';
import { runBacktest } from './engine/backtest';
import { findBestStrategy } from './engine/optimize';
import { getLiquidationQuantile } from './engine/signal';
import type { LiquidationBotHistory, RiskLevel, BacktestResult } from './engine/types';
import { loadBotHistory } from './bot-history';
import { DemoLiquidationBot } from './demo-bot';
import type { BotReporter } from './orders';
import { getLiquidationBotSettings } from './bot-settings';
import { ReplayLiquidationBot } from './replay-bot';
import { toast } from '../../foundation/ui/toasts';

const HISTORY_CACHE_DURATION = 5 * MINUTE;
const MAX_LOG_ENTRIES = 30;

export type ShownBacktestResult = BacktestResult & Pick<LiquidationBotHistory, 'from' | 'to' | 'tf'>;

/** Returns an error message if the bot can't trade with the demo account on this chart, or else an empty text. */
function findLiveTradingError({ source, state }: AssetChart): string {
  if (!isServerConfigured()) return T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.');
  if (isTradingViewInstrument(source.own)) return T('Нет данных о ликвидациях для этой монеты');
  return getTimeframeLengthMs(getLiquidationBotSettings().tf || state.tf) < MINUTE
    ? T('Бот работает на свечах от 1 минуты')
    : '';
}

export class LiquidationBotController implements BotReporter {
  /** The result of the last backtest, whose trades are shown on the chart. Null if none are shown. */
  res: ShownBacktestResult | null = null;
  /**
   * A message about the job that is running, such as loading the history or an optimisation. Empty while no job is
   * running, even if the bot is trading.
   */
  busy = '';
  /** The error message that the panel shows, or an empty text. */
  err = '';
  /** The result of the last automatic optimisation, or null if the panel shows none. */
  picked: { risk: RiskLevel; tried: number; fits: number; stats: BacktestResult['stats'] } | null = null;
  /** The log that the panel shows, newest entries first. */
  log: { at: number; text: string }[] = [];
  /** The bot that trades with the demo account, while it runs. */
  live: DemoLiquidationBot | null = null;
  /** The bot that trades in the chart's replay. Null while there is none. */
  sim: ReplayLiquidationBot | null = null;
  /** The history that was loaded last. It is used again for a few minutes, unless the period or timeframe changes. */
  hist: { key: string; at: number; history: LiquidationBotHistory } | null = null;
  private readonly abortController = new AbortController();

  constructor(
    readonly widget: AssetChart,
    private readonly onChange: () => void,
  ) {}

  draw(): void {
    if (!this.abortController.signal.aborted) this.onChange();
  }

  readonly say = (text: string): void => {
    this.log = [{ at: Date.now(), text }, ...this.log].slice(0, MAX_LOG_ENTRIES);
  };

  /** Switches the chart to the bot's timeframe, so that the trades match its candles. */
  private setChartTimeframe(): void {
    this.widget.setTf(getLiquidationBotSettings().tf);
  }

  private async loadHistory(): Promise<LiquidationBotHistory> {
    const { widget, hist } = this;
    const cfg = getLiquidationBotSettings();
    this.setChartTimeframe();
    const key = [cfg.tf || widget.state.tf, cfg.days, ...(cfg.days > 0 ? [] : [cfg.from, cfg.to])].join('|');
    if (hist?.key === key && !isOlderThan(hist.at, HISTORY_CACHE_DURATION)) return hist.history;
    const loaded = await loadBotHistory(widget, cfg);
    this.abortController.signal.throwIfAborted();
    this.hist = { key, at: Date.now(), history: loaded };
    return loaded;
  }

  /**
   * Loads the history and runs a job with it. Does nothing while another job is running. An error is shown in the
   * panel.
   */
  private async runWithHistory(job: (history: LiquidationBotHistory) => void | Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = T('Загрузка истории…');
    this.err = '';
    this.draw();
    try {
      const history = await this.loadHistory();
      this.abortController.signal.throwIfAborted();
      await job(history);
    } catch (error) {
      this.err = getErrorMessage(error);
    }
    this.busy = '';
    this.draw();
  }

  /**
   * If no threshold for liquidations is set, calculates one from the loaded history. Returns false if there is still
   * none, because the history has no liquidations.
   */
  private setMissingThreshold({ liq }: LiquidationBotHistory): boolean {
    const cfg = getLiquidationBotSettings();
    if (cfg.thr > 0) return true;
    cfg.thr = Math.round(getLiquidationQuantile(liq, 0.95));
    saveDiaryLater();
    return cfg.thr > 0;
  }

  private requireThreshold(history: LiquidationBotHistory): void {
    if (!this.setMissingThreshold(history)) throw new Error(T('За этот период ликвидаций нет'));
  }

  show(result: ShownBacktestResult | null): void {
    this.res = result;
    this.widget.chart.draw();
  }

  private runBacktest({ pts, liq, from, to, tf }: LiquidationBotHistory): BacktestResult {
    const result = { ...runBacktest(pts, liq, getLiquidationBotSettings()), from, to, tf };
    this.show(result);
    return result;
  }

  /** Runs a backtest of the current settings. */
  run(): Promise<void> {
    return this.runWithHistory((history) => {
      this.requireThreshold(history);
      this.runBacktest(history);
    });
  }

  /** Optimises the settings for the chosen risk level with backtests, and stores the result. */
  auto(): Promise<void> {
    const { risk, dep, fee } = getLiquidationBotSettings();
    return this.runWithHistory(async (history) => {
      const {
        cfg,
        tried,
        fits: fittingCount,
      } = await findBestStrategy(history.pts, history.liq, risk, { dep, fee }, (a, b) => {
        this.abortController.signal.throwIfAborted();
        this.busy = T('Подбор стратегии: {a} из {b}', { a, b });
        this.draw();
      });
      this.abortController.signal.throwIfAborted();
      if (!cfg) throw new Error(T('На этой истории стратегия не нашлась: мало сигналов. Выберите период длиннее.'));
      const { thr: threshold, dir, logic, lev, size, sl, tp, bars } = cfg;
      // Rounding up could set the threshold above the liquidations of the candle that it came from.
      Object.assign(getLiquidationBotSettings(), {
        thr: Math.floor(threshold) || threshold,
        dir,
        logic,
        lev,
        size,
        sl,
        tp,
        bars,
      });
      saveDiaryLater();
      this.picked = { risk, tried, fits: fittingCount, stats: this.runBacktest(history).stats };
    });
  }

  async startSim(): Promise<void> {
    const { widget } = this;
    if (!widget.player) return this.showError(T('Симулятор недоступен'));
    await this.runWithHistory(async (history) => {
      await widget.loaded;
      this.abortController.signal.throwIfAborted();
      this.setMissingThreshold(history);
      this.show(null);
      this.sim = new ReplayLiquidationBot(widget, history, this);
      widget.replayStart();
      this.say(T('Выберите бар на графике — с него начнётся симулятор, бот торгует сам'));
    });
  }

  stopSim(): void {
    this.sim?.stop();
    this.sim = null;
  }

  async startLive(): Promise<void> {
    const error = findLiveTradingError(this.widget);
    if (error) return this.showError(error);
    this.err = '';
    if (getLiquidationBotSettings().thr > 0) return this.startLiveBot();
    await this.runWithHistory((history) => {
      this.requireThreshold(history);
      this.startLiveBot();
    });
  }

  private startLiveBot(): void {
    this.stopLive();
    this.setChartTimeframe();
    this.live = new DemoLiquidationBot(this.widget, this);
    this.draw();
  }

  stopLive(): void {
    this.live?.stop();
    this.live = null;
  }

  private showError(reason: string): void {
    this.err = reason;
    this.draw();
  }

  /**
   * Returns the warning to show before the bot's panel or chart is closed, or null if the bot isn't trading with the
   * demo account.
   */
  getStopWarning(): string | null {
    return this.live && T('Бот ликвидаций остановится. Его сделки и открытая позиция останутся на демо-счёте.');
  }

  destroy(): void {
    this.abortController.abort();
    if (this.live) toast(T('Бот остановлен'));
    this.stopLive();
    this.stopSim();
  }
}
