/**
 * The liquidation bot of one chart: runs tests, optimises the settings, and starts or stops trading in the simulator or
 * with the demo account. The panel shows its state.
 */
import { save } from '../../app/save';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { errorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isTradingView } from '../../market/archive/instruments';
import { serverOn } from '../../market/requests/app-server';
import { getTimeframeLength } from '../../market/bars/timeframes';
import { backtest } from './engine/backtest';
import { optimize } from './engine/optimize';
import { quantile } from './engine/signal';
import type { BotHistory, RiskLevel, TestResult } from './engine/types';
import { history } from './history';
import { LiveBot } from './live';
import type { BotReporter } from './orders';
import { settings } from './settings';
import { SimulatorBot } from './simulator';
import { toast } from '../../foundation/ui/toasts';

const HISTORY_LASTS = 5 * MINUTE;
const LOG_LENGTH = 30;

export type ShownTestResult = TestResult & Pick<BotHistory, 'from' | 'to' | 'tf'>;

/** Returns why the bot can't trade live on this chart, or an empty text. */
function obstacleOf({ source, state }: AssetChart): string {
  if (!serverOn()) return T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.');
  if (isTradingView(source.own)) return T('Нет данных о ликвидациях для этой монеты');
  return getTimeframeLength(settings().tf || state.tf) < MINUTE ? T('Бот работает на свечах от 1 минуты') : '';
}

export class LiquidationBot implements BotReporter {
  /** The result of the last test, whose trades are shown on the chart. */
  res: ShownTestResult | null = null;
  /** What the bot is doing at the moment, or an empty text. */
  busy = '';
  /** The last error message, or an empty text. */
  err = '';
  /** The result of the last automatic optimisation, if the settings weren't changed since. */
  picked: { risk: RiskLevel; tried: number; fits: number; stats: TestResult['stats'] } | null = null;
  /** The log that the panel shows, newest entries first. */
  log: { at: number; text: string }[] = [];
  /** The bot that trades with the demo account, while it runs. */
  live: LiveBot | null = null;
  /** The bot that trades in the replay, while it runs. */
  sim: SimulatorBot | null = null;
  /** The last loaded history, which is used again for a few minutes. */
  hist: { key: string; at: number; history: BotHistory } | null = null;
  private readonly life = new AbortController();

  constructor(
    readonly widget: AssetChart,
    private readonly onChange: () => void,
  ) {}

  draw(): void {
    if (!this.life.signal.aborted) this.onChange();
  }

  readonly say = (text: string): void => {
    this.log = [{ at: Date.now(), text }, ...this.log].slice(0, LOG_LENGTH);
  };

  /** Switches the chart to the bot's timeframe, so that the trades match its candles. */
  private turnChart(): void {
    this.widget.setTf(settings().tf);
  }

  private async data(): Promise<BotHistory> {
    const { widget, hist } = this;
    const cfg = settings();
    this.turnChart();
    const key = [cfg.tf || widget.state.tf, cfg.days, ...(cfg.days > 0 ? [] : [cfg.from, cfg.to])].join('|');
    if (hist?.key === key && !isOlderThan(hist.at, HISTORY_LASTS)) return hist.history;
    const loaded = await history(widget, cfg);
    this.life.signal.throwIfAborted();
    this.hist = { key, at: Date.now(), history: loaded };
    return loaded;
  }

  /** Loads the history and runs a job with it, one job at a time. Stops when the bot is closed. */
  private async work(job: (history: BotHistory) => void | Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = T('Загрузка истории…');
    this.err = '';
    this.draw();
    try {
      const history = await this.data();
      this.life.signal.throwIfAborted();
      await job(history);
    } catch (error) {
      this.err = errorMessage(error);
    }
    this.busy = '';
    this.draw();
  }

  /** If the user set no threshold, takes one from the history. Returns false if the history has no liquidations. */
  private hasThreshold({ liq }: BotHistory): boolean {
    const cfg = settings();
    if (cfg.thr > 0) return true;
    cfg.thr = Math.round(quantile(liq, 0.95));
    save();
    return cfg.thr > 0;
  }

  private needThreshold(history: BotHistory): void {
    if (!this.hasThreshold(history)) throw new Error(T('За этот период ликвидаций нет'));
  }

  show(result: ShownTestResult | null): void {
    this.res = result;
    this.widget.chart.draw();
  }

  private test({ pts, liq, from, to, tf }: BotHistory): TestResult {
    const result = { ...backtest(pts, liq, settings()), from, to, tf };
    this.show(result);
    return result;
  }

  /** Tests the present settings on the history. */
  run(): Promise<void> {
    return this.work((history) => {
      this.needThreshold(history);
      this.test(history);
    });
  }

  /** Finds the best settings for the chosen risk level, and stores them. */
  auto(): Promise<void> {
    const { risk, dep, fee } = settings();
    return this.work(async (history) => {
      const {
        cfg,
        tried,
        fits: fittingCount,
      } = await optimize(history.pts, history.liq, risk, { dep, fee }, (a, b) => {
        this.life.signal.throwIfAborted();
        this.busy = T('Подбор стратегии: {a} из {b}', { a, b });
        this.draw();
      });
      this.life.signal.throwIfAborted();
      if (!cfg) throw new Error(T('На этой истории стратегия не нашлась: мало сигналов. Выберите период длиннее.'));
      const { thr: threshold, dir, logic, lev, size, sl, tp, bars } = cfg;
      // Rounding up could set the threshold above the liquidations of the candle that it came from.
      Object.assign(settings(), { thr: Math.floor(threshold) || threshold, dir, logic, lev, size, sl, tp, bars });
      save();
      this.picked = { risk, tried, fits: fittingCount, stats: this.test(history).stats };
    });
  }

  async startSim(): Promise<void> {
    const { widget } = this;
    if (!widget.player) return this.refuse(T('Симулятор недоступен'));
    await this.work(async (history) => {
      await widget.loaded;
      this.life.signal.throwIfAborted();
      this.hasThreshold(history);
      this.show(null);
      this.sim = new SimulatorBot(widget, history, this);
      widget.replayStart();
      this.say(T('Выберите бар на графике — с него начнётся симулятор, бот торгует сам'));
    });
  }

  stopSim(): void {
    this.sim?.stop();
    this.sim = null;
  }

  async startLive(): Promise<void> {
    const error = obstacleOf(this.widget);
    if (error) return this.refuse(error);
    this.err = '';
    if (settings().thr > 0) return this.goLive();
    await this.work((history) => {
      this.needThreshold(history);
      this.goLive();
    });
  }

  private goLive(): void {
    this.stopLive();
    this.turnChart();
    this.live = new LiveBot(this.widget, this);
    this.draw();
  }

  stopLive(): void {
    this.live?.stop();
    this.live = null;
  }

  private refuse(reason: string): void {
    this.err = reason;
    this.draw();
  }

  /** Returns a warning about what ends when the bot is closed, or null if it isn't trading live. */
  loss(): string | null {
    return this.live && T('Бот ликвидаций остановится. Его сделки и открытая позиция останутся на демо-счёте.');
  }

  destroy(): void {
    this.life.abort();
    if (this.live) toast(T('Бот остановлен'));
    this.stopLive();
    this.stopSim();
  }
}
