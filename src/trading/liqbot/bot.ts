/** The bot of one chart: what it is busy with, what it found, and which of its modes run. Its panel draws that. */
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

/** Why the live bot would wait in vain on this chart. */
function obstacleOf({ source, state }: AssetChart): string {
  if (!serverOn()) return T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.');
  if (isTradingView(source.own)) return T('Нет данных о ликвидациях для этой монеты');
  return getTimeframeLength(settings().tf || state.tf) < MINUTE ? T('Бот работает на свечах от 1 минуты') : '';
}

export class LiquidationBot implements BotReporter {
  res: ShownTestResult | null = null;
  busy = '';
  err = '';
  /** The pick that made the settings and the result. */
  picked: { risk: RiskLevel; tried: number; fits: number; stats: TestResult['stats'] } | null = null;
  /** Newest first. */
  log: { at: number; text: string }[] = [];
  live: LiveBot | null = null;
  sim: SimulatorBot | null = null;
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

  /** The trades are to fall on the chart's own candles. */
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

  /** Work on the history, one at a time; once the bot is gone, nothing of it goes on. */
  private async work(job: (history: BotHistory) => void | Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = T('Загрузка истории…');
    this.err = '';
    this.draw();
    try {
      const loaded = await this.data();
      this.life.signal.throwIfAborted();
      await job(loaded);
    } catch (error) {
      this.err = errorMessage(error);
    }
    this.busy = '';
    this.draw();
  }

  /** Without one set, it is taken from the history. False when that has none to give. */
  private hasThreshold({ liq }: BotHistory): boolean {
    const cfg = settings();
    if (cfg.thr > 0) return true;
    cfg.thr = Math.round(quantile(liq, 0.95));
    save();
    return cfg.thr > 0;
  }

  private needThreshold(loaded: BotHistory): void {
    if (!this.hasThreshold(loaded)) throw new Error(T('За этот период ликвидаций нет'));
  }

  show(res: ShownTestResult | null): void {
    this.res = res;
    this.widget.chart.draw();
  }

  private test({ pts, liq, from, to, tf }: BotHistory): TestResult {
    const res = { ...backtest(pts, liq, settings()), from, to, tf };
    this.show(res);
    return res;
  }

  run(): Promise<void> {
    return this.work((loaded) => {
      this.needThreshold(loaded);
      this.test(loaded);
    });
  }

  auto(): Promise<void> {
    const { risk, dep, fee } = settings();
    return this.work(async (loaded) => {
      const { cfg, tried, fits } = await optimize(loaded.pts, loaded.liq, risk, { dep, fee }, (a, b) => {
        this.life.signal.throwIfAborted();
        this.busy = T('Подбор стратегии: {a} из {b}', { a, b });
        this.draw();
      });
      this.life.signal.throwIfAborted();
      if (!cfg) throw new Error(T('На этой истории стратегия не нашлась: мало сигналов. Выберите период длиннее.'));
      const { thr, dir, logic, lev, size, sl, tp, bars } = cfg;
      // Rounded up, the threshold would lose the very candle that gave it.
      Object.assign(settings(), { thr: Math.floor(thr) || thr, dir, logic, lev, size, sl, tp, bars });
      save();
      this.picked = { risk, tried, fits, stats: this.test(loaded).stats };
    });
  }

  async startSim(): Promise<void> {
    const { widget } = this;
    if (!widget.player) return this.refuse(T('Симулятор недоступен'));
    await this.work(async (loaded) => {
      await widget.loaded;
      this.life.signal.throwIfAborted();
      this.hasThreshold(loaded);
      this.show(null);
      this.sim = new SimulatorBot(widget, loaded, this);
      widget.replayStart();
      this.say(T('Выберите бар на графике — с него начнётся симулятор, бот торгует сам'));
    });
  }

  stopSim(): void {
    this.sim?.stop();
    this.sim = null;
  }

  async startLive(): Promise<void> {
    const obstacle = obstacleOf(this.widget);
    if (obstacle) return this.refuse(obstacle);
    this.err = '';
    if (settings().thr > 0) return this.goLive();
    await this.work((loaded) => {
      this.needThreshold(loaded);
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

  /** What ends with it, in words for a question. */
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
