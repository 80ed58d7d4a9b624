/**
 * Controls the replays of a chart: choosing the first candle, starting and ending. Also notifies the trading window and
 * the page that contains the chart.
 */
import { isToolButtonVisible, canOpenToolOrWarn } from '../../app/pages/feature-access';
import { findLastPointIndexUpTo } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartExtension, ReplayPlayer } from '../../charts/widgets/asset/types';
import { ICON_REPLAY, bindButtonClicks, renderChartToolButton } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import type { PaperAccount } from '../account/account';
import { listenForPaperAccountChanges } from '../account/account-events';
import { createReplayAccount } from '../demo/accounts';
import { saveReplayResultForReload } from './after-reload';
import { ReplayControlBar, openReplaySpeedMenu } from './replay-control-bar';
import { enableReplayShortcutsFor, disableReplayShortcutsFor } from './replay-shortcuts';
import { ReplaySession, showReplayFillToast } from './replay-session';
import { copyCandle, ReplayCandles } from './replay-candles';
import { $, vibrate } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { formatPercent } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

const MIN_BARS = 5;
const DEFAULT_SPEED = 1000;

/**
 * Returns an account without trades for the next replay. Its deposit, leverage, margin mode and fee are those of the
 * chart's previous replay. For the chart's first replay, the first three are those of the last one on this device.
 */
function createNextAccount(oldAccount: PaperAccount | undefined): PaperAccount {
  if (!oldAccount?.funded()) return oldAccount ?? createReplayAccount();
  const account = createReplayAccount(oldAccount.getDeposit());
  account.setMargin(oldAccount.lev(), oldAccount.mode());
  account.setFee(oldAccount.d.fee ?? 0);
  return account;
}

type ResultValues = Record<'v' | 'p' | 'n', string | number>;

/**
 * Returns the profit or loss of a replay as text and figures. Returns null if there is no replay or nothing was traded.
 */
function getSessionResult(session: ReplaySession | null): { won: boolean; text: string; figures: ResultValues } | null {
  const trades = session?.acct.totals().trades;
  if (!session || !trades) return null;
  const { pnl, pnlPct } = session.acct.summary(() => session.price());
  const figures = { v: formatMoney(pnl, 'USD', { sign: true }), p: formatPercent(pnlPct), n: trades };
  return { won: pnl >= 0, text: T('Итог симулятора: {v} ({p}) · сделок: {n}', figures), figures };
}

export class ChartReplayPlayer implements ReplayPlayer, AssetChartExtension {
  readonly buttons: AssetChartExtension['buttons'];
  private session: ReplaySession | null = null;
  private controlBar: ReplayControlBar | null = null;
  /** The state of the replay when the trading window and the page were last notified. */
  private lastNotified = { replaying: false, state: '' };
  private readonly abortController = new AbortController();

  constructor(private readonly widget: AssetChart) {
    const { host, opts } = widget;
    const { signal } = this.abortController;
    widget.player = this;
    if (opts.fullscreen && isToolButtonVisible('sim'))
      this.buttons = renderChartToolButton('areplay', T('Симулятор торговли'), ICON_REPLAY, false);
    bindButtonClicks(host, signal, {
      areplay: () => {
        vibrate();
        if (this.isActive) this.exit();
        else if (canOpenToolOrWarn('sim')) this.start();
      },
      rp: (action) => {
        vibrate();
        this.action(action);
      },
      rpspeed: (_, button) =>
        this.session && openReplaySpeedMenu(button, this.session.speed, (speed) => this.setSpeed(speed)),
    });
    host.addEventListener('pointerdown', () => this.isActive && enableReplayShortcutsFor(widget), {
      signal,
      capture: true,
    });
    const saveResult = (): void => {
      const result = getSessionResult(this.session);
      if (result) saveReplayResultForReload(result.text);
    };
    addEventListener('pagehide', saveResult, { signal });
    // The control bar shows the position, which can change while the replay is paused, so the bar is updated after each
    // change of the account.
    const unsubscribe = listenForPaperAccountChanges((account) => account === this.session?.acct && this.refresh());
    signal.addEventListener('abort', unsubscribe);
  }

  private get isActive(): boolean {
    return this.session !== null || this.widget.chart.picking !== null;
  }

  start(): void {
    if (this.widget.chart.dead) return;
    if (this.widget.chart.points().length < MIN_BARS) return void toast(T('Нет данных'), 'err');
    enableReplayShortcutsFor(this.widget);
    this.startBarPicking();
  }

  private startBarPicking(): void {
    const { chart } = this.widget;
    const view = chart.vp && { ...chart.vp };
    chart.pickBar((index) => this.at(chart.points()[index]?.t ?? 0, chart.points()));
    if (this.session) {
      this.session.play(false);
      this.session.replayCandles.addOlder(chart.points());
      this.session.show({ keepView: true });
      chart.vp = view;
    }
    this.refresh();
  }

  at(time: number, bars: readonly Candle[]): void {
    const { widget, session: oldSession } = this;
    const startIndex = Math.max(0, findLastPointIndexUpTo(bars, time));
    if (startIndex >= bars.length - 1) {
      toast(T('После этого бара нет истории — выберите бар левее'), 'err');
      return this.startBarPicking();
    }
    // A restarted replay keeps the timeframe of the previous one, because the chart still shows the previous candles
    // while those of another timeframe load.
    const readAt = oldSession?.replayCandles.readAt ?? Date.now();
    const replayCandles = new ReplayCandles(
      bars.map(copyCandle),
      startIndex,
      oldSession?.tf ?? widget.state.tf,
      readAt,
    );
    const loadedTo = oldSession?.dataLoader.loadedTo ?? Infinity;
    if (oldSession) replayCandles.addNewer(oldSession.replayCandles.all, readAt);
    oldSession?.end();
    widget.chart.cancelPick();
    widget.replay = this.session = new ReplaySession(
      widget,
      replayCandles,
      createNextAccount(oldSession?.acct),
      oldSession?.speed ?? DEFAULT_SPEED,
      loadedTo,
    );
    widget.pauseFeeds();
    enableReplayShortcutsFor(widget);
    this.session.show();
    if (oldSession) widget.ct?.fresh();
  }

  private startAtRandomBar(): void {
    const bars = this.session?.replayCandles.all ?? this.widget.chart.points();
    const bar = bars[Math.floor(bars.length * (0.15 + Math.random() * 0.65))];
    if (bar && bars.length >= MIN_BARS) this.at(bar.t, bars);
  }

  private closePosition(session: ReplaySession): void {
    const fill = session.acct.close(this.widget.paperKey(), session.price(), session.t);
    if (fill) showReplayFillToast(fill);
    else toast(T('Открытых позиций нет'));
  }

  private setSpeed(msPerBar: number): void {
    if (!this.session) return;
    this.session.speed = msPerBar || DEFAULT_SPEED;
    this.session.play(this.session.playing);
  }

  action(name: string): void {
    const { session, widget } = this;
    if (widget.chart.dead) return;
    if (name === 'pick') this.startBarPicking();
    else if (name === 'rand') this.startAtRandomBar();
    else if (name === 'exit') this.exit();
    else if (name === 'cancel') {
      widget.chart.cancelPick();
      session?.show();
    } else if (name === 'play') session?.play(!session.playing);
    else if (name === 'flat' && session) this.closePosition(session);
    else if (name === 'step') session?.step();
    this.refresh();
  }

  private endSession(): void {
    const result = getSessionResult(this.session);
    if (result) toast(result.text, result.won ? 'ok' : '', 7000);
    this.session?.end();
    this.widget.replay = this.session = null;
    disableReplayShortcutsFor(this.widget);
  }

  exit(): void {
    const { widget, session } = this;
    widget.chart.cancelPick();
    this.endSession();
    this.refresh();
    widget.refreshLines();
    if (session) widget.load();
  }

  refresh(): void {
    const { widget, session } = this;
    if (widget.chart.dead) return;
    const picking = widget.chart.picking !== null;
    const state = `${session ? 'r' : ''}${picking ? 'p' : ''}${session?.acct.getDeposit() ?? ''}`;
    if (state !== this.lastNotified.state) this.notifyChart(state);
    if (this.isActive) (this.controlBar ??= new ReplayControlBar(widget)).draw(session);
    else {
      this.controlBar?.remove();
      this.controlBar = null;
    }
    if (session) widget.footSource();
  }

  private notifyChart(state: string): void {
    const { widget } = this;
    const { host, opts, ct } = widget;
    const replaying = this.session !== null;
    const isToggled = replaying !== this.lastNotified.replaying;
    this.lastNotified = { replaying, state };
    host.classList.toggle('replaying', replaying);
    $('[data-areplay]', host)?.setAttribute('aria-pressed', String(this.isActive));
    if (isToggled) {
      ct?.fresh();
      widget.setTrade(opts.trade?.() ?? false);
    } else ct?.refresh();
    setTimeout(() => widget.chart.dead || opts.onReplay?.(widget));
  }

  onLive(): void {
    if (this.session) this.refresh();
  }

  busy(): boolean {
    return this.session !== null;
  }

  loss(): string | null {
    const result = getSessionResult(this.session);
    return (
      result &&
      T('Симулятор торговли закончится, его сделки не сохранятся. Итог: {v} ({p}), сделок: {n}.', result.figures)
    );
  }

  rest(): void {
    if (this.session?.playing) this.session.play(false);
  }

  /** Creates the control bar again when the chart is put back on the page, because the language may have changed. */
  wake(): void {
    this.controlBar?.remove();
    this.controlBar = null;
    this.refresh();
  }

  destroy(): void {
    this.abortController.abort();
    this.endSession();
    this.controlBar?.remove();
    this.widget.host.classList.remove('replaying');
  }
}
