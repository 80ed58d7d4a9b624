/**
 * Controls the replays of a chart: choosing the first candle, starting and ending. Also notifies the trading window and
 * the page that contains the chart.
 */
import { toolSeen, toolTry } from '../../app/pages/feature-access';
import { findIndexAtTime } from '../../charts/model/points';
import type { Candle } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartExtension, ReplayPlayer } from '../../charts/widgets/asset/types';
import { ICON_REPLAY, handleButtonClicks, renderChartToolButton } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import type { Account } from '../account/account';
import { on } from '../account/account-events';
import { session as newAccount } from '../demo/accounts';
import { saveResultForReload } from './after-reload';
import { ReplayBar, openSpeedMenu } from './replay-bar';
import { focusReplayKeys, releaseReplayKeys } from './keys';
import { ReplaySession, toastReplayFill } from './session';
import { copyBar, ReplayTape } from './tape';
import { $, haptic } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { pct } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

const FEWEST_BARS = 5;
const FIRST_SPEED = 1000;

/**
 * Returns the account of the next replay. It has the deposit, leverage and margin mode of the previous one, but none of
 * its trades.
 */
function accountAfter(oldAccount: Account | undefined): Account {
  if (!oldAccount?.funded()) return oldAccount ?? newAccount();
  const account = newAccount(oldAccount.paidIn());
  account.setMargin(oldAccount.lev(), oldAccount.mode());
  return account;
}

type Figures = Record<'v' | 'p' | 'n', string | number>;

/** Returns the profit or loss of a replay, or null if nothing was traded. */
function resultOf(session: ReplaySession | null): { won: boolean; text: string; figures: Figures } | null {
  const trades = session?.acct.totals().trades;
  if (!session || !trades) return null;
  const { pnl, pnlPct } = session.acct.summary(() => session.price());
  const figures = { v: formatMoney(pnl, 'USD', { sign: true }), p: pct(pnlPct), n: trades };
  return { won: pnl >= 0, text: T('Итог симулятора: {v} ({p}) · сделок: {n}', figures), figures };
}

export class Player implements ReplayPlayer, AssetChartExtension {
  readonly buttons: AssetChartExtension['buttons'];
  private session: ReplaySession | null = null;
  private bar: ReplayBar | null = null;
  /** The state of which the trading window and the page were notified last. */
  private told = { replaying: false, state: '' };
  private readonly life = new AbortController();

  constructor(private readonly widget: AssetChart) {
    const { host, opts } = widget;
    const { signal } = this.life;
    widget.player = this;
    if (opts.fullscreen && toolSeen('sim'))
      this.buttons = renderChartToolButton('areplay', T('Симулятор торговли'), ICON_REPLAY, false);
    handleButtonClicks(host, signal, {
      areplay: () => {
        haptic();
        if (this.active) this.exit();
        else if (toolTry('sim')) this.start();
      },
      rp: (action) => {
        haptic();
        this.action(action);
      },
      rpspeed: (_, button) =>
        this.session && openSpeedMenu(button, this.session.speed, (speed) => this.setSpeed(speed)),
    });
    host.addEventListener('pointerdown', () => this.active && focusReplayKeys(widget), { signal, capture: true });
    const saveResult = (): void => {
      const result = resultOf(this.session);
      if (result) saveResultForReload(result.text);
    };
    addEventListener('pagehide', saveResult, { signal });
    // The control bar shows the position, which can change while the replay is paused.
    const unsubscribe = on((account) => account === this.session?.acct && this.refresh());
    signal.addEventListener('abort', unsubscribe);
  }

  private get active(): boolean {
    return this.session !== null || this.widget.chart.picking !== null;
  }

  start(): void {
    if (this.widget.chart.dead) return;
    if (this.widget.chart.points().length < FEWEST_BARS) return void toast(T('Нет данных'), 'err');
    focusReplayKeys(this.widget);
    this.pick();
  }

  private pick(): void {
    const { chart } = this.widget;
    const view = chart.vp && { ...chart.vp };
    chart.pickBar((index) => this.at(chart.points()[index]?.t ?? 0, chart.points()));
    if (this.session) {
      this.session.play(false);
      this.session.tape.addOlder(chart.points());
      this.session.show({ keepView: true });
      chart.vp = view;
    }
    this.refresh();
  }

  at(time: number, bars: readonly Candle[]): void {
    const { widget, session: oldSession } = this;
    const startIndex = Math.max(0, findIndexAtTime(bars, time));
    if (startIndex >= bars.length - 1) {
      toast(T('После этого бара нет истории — выберите бар левее'), 'err');
      return this.pick();
    }
    // While candles of another timeframe load, the chart still shows those of the previous replay.
    const readAt = oldSession?.tape.readAt ?? Date.now();
    const replayCandles = new ReplayTape(bars.map(copyBar), startIndex, oldSession?.tf ?? widget.state.tf, readAt);
    const loadedTo = oldSession?.supply.loadedTo ?? Infinity;
    if (oldSession) replayCandles.addNewer(oldSession.tape.all, readAt);
    oldSession?.end();
    widget.chart.cancelPick();
    widget.replay = this.session = new ReplaySession(
      widget,
      replayCandles,
      accountAfter(oldSession?.acct),
      oldSession?.speed ?? FIRST_SPEED,
      loadedTo,
    );
    widget.pauseFeeds();
    focusReplayKeys(widget);
    this.session.show();
    if (oldSession) widget.ct?.fresh();
  }

  private random(): void {
    const bars = this.session?.tape.all ?? this.widget.chart.points();
    const bar = bars[Math.floor(bars.length * (0.15 + Math.random() * 0.65))];
    if (bar && bars.length >= FEWEST_BARS) this.at(bar.t, bars);
  }

  private flat(session: ReplaySession): void {
    const fill = session.acct.close(this.widget.paperKey(), session.price(), session.t);
    if (fill) toastReplayFill(fill);
    else toast(T('Открытых позиций нет'));
  }

  private setSpeed(speed: number): void {
    if (!this.session) return;
    this.session.speed = speed || FIRST_SPEED;
    this.session.play(this.session.playing);
  }

  action(name: string): void {
    const { session, widget } = this;
    if (widget.chart.dead) return;
    if (name === 'pick') this.pick();
    else if (name === 'rand') this.random();
    else if (name === 'exit') this.exit();
    else if (name === 'cancel') {
      widget.chart.cancelPick();
      session?.show();
    } else if (name === 'play') session?.play(!session.playing);
    else if (name === 'flat' && session) this.flat(session);
    else if (name === 'step') session?.step();
    this.refresh();
  }

  private drop(): void {
    const result = resultOf(this.session);
    if (result) toast(result.text, result.won ? 'ok' : '', 7000);
    this.session?.end();
    this.widget.replay = this.session = null;
    releaseReplayKeys(this.widget);
  }

  exit(): void {
    const { widget, session } = this;
    widget.chart.cancelPick();
    this.drop();
    this.refresh();
    widget.refreshLines();
    if (session) widget.load();
  }

  refresh(): void {
    const { widget, session } = this;
    if (widget.chart.dead) return;
    const picking = widget.chart.picking !== null;
    const state = `${session ? 'r' : ''}${picking ? 'p' : ''}${session?.acct.paidIn() ?? ''}`;
    if (state !== this.told.state) this.tell(state);
    if (this.active) (this.bar ??= new ReplayBar(widget)).draw(session);
    else {
      this.bar?.remove();
      this.bar = null;
    }
    if (session) widget.footSource();
  }

  private tell(state: string): void {
    const { widget } = this;
    const { host, opts, ct } = widget;
    const replaying = this.session !== null;
    const isToggled = replaying !== this.told.replaying;
    this.told = { replaying, state };
    host.classList.toggle('replaying', replaying);
    $('[data-areplay]', host)?.setAttribute('aria-pressed', String(this.active));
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
    const result = resultOf(this.session);
    return (
      result &&
      T('Симулятор торговли закончится, его сделки не сохранятся. Итог: {v} ({p}), сделок: {n}.', result.figures)
    );
  }

  rest(): void {
    if (this.session?.playing) this.session.play(false);
  }

  /** Creates the control bar again, because the language may have changed. */
  wake(): void {
    this.bar?.remove();
    this.bar = null;
    this.refresh();
  }

  destroy(): void {
    this.life.abort();
    this.drop();
    this.bar?.remove();
    this.widget.host.classList.remove('replaying');
  }
}
