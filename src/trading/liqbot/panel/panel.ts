/**
 * The panel of the liquidation bot on one chart: a box over the chart, or a sheet if the screen or the chart is narrow.
 */
import { canOpenToolOrWarn } from '../../../app/pages/feature-access';
import { saveDiaryLater } from '../../../app/save';
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { renderChartToolButton } from '../../../charts/widgets/chart-controls';
import { getChartTimeframeLabel } from '../../../charts/widgets/timeframes';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { ClickHandlers } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { bindClickHandlers } from '../../../views/markets/kit/page-session';
import { updateFormKeepingEditedField } from '../../bot-forms/fields';
import { LiquidationBotController } from '../bot';
import type { LiquidationBotSettings } from '../engine/types';
import { getCoinOfChart } from '../bot-history';
import { getLiquidationBotSettings } from '../bot-settings';
import { openBotTradesSheet } from './all-trades';
import { renderBotForm, setLiquidationBotSettingIfValid, renderBotStatus } from './form';
import { renderBacktestTradesOnChart } from './backtest-trades';
import { BotPanelPositioner } from './panel-placement';
import './panel.css';
import { $, $$, setHtml, createElementFromMarkup } from '../../../foundation/ui/elements';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';
import { fitMarkedTexts } from '../../../foundation/ui/fit-text';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { getToday, addDays } from '../../../foundation/time/days';

const NARROW_SCREEN_WIDTH = 760;
/**
 * If the chart is narrower than this, in pixels, the bot's panel opens as a sheet, because it would cover all candles.
 * A chart that is in a sheet itself is an exception.
 */
const MIN_CHART_WIDTH = 560;

function shouldUseSheet({ host }: AssetChart): boolean {
  const { clientWidth } = host;
  return (
    (innerWidth || 1200) < NARROW_SCREEN_WIDTH ||
    (clientWidth > 0 && clientWidth < MIN_CHART_WIDTH && !host.closest('.sheet'))
  );
}

const RESULT_SELECTOR = '.lb-result .mk-cells';

export class LiquidationBotPanel {
  readonly bot: LiquidationBotController;
  private min = false;
  private sheet: Sheet | null = null;
  private readonly placement: BotPanelPositioner | null = null;
  private readonly usesSheet: boolean;
  private readonly element: HTMLElement;
  private readonly tradeLayer = createElementFromMarkup(html`<div class="lb-marks"></div>`);
  /** A button on the chart that opens the sheet again after the user closed it. */
  private readonly reopenButton = createElementFromMarkup(
    renderChartToolButton('lbopen', T('Бот ликвидаций'), icon('bot')),
  );
  private readonly drawBacktestTrades = (): void =>
    void setHtml(this.tradeLayer, renderBacktestTradesOnChart(this.widget, this.bot.res));

  constructor(
    readonly widget: AssetChart,
    private readonly onDestroyed: () => void,
  ) {
    const { chart, host } = widget;
    this.usesSheet = shouldUseSheet(widget);
    this.element = createElementFromMarkup(html`<div class="lb-panel ${!this.usesSheet && 'lb-box'}"></div>`);
    this.bot = new LiquidationBotController(widget, () => this.draw());
    chart.el.append(this.tradeLayer);
    (chart.frameHooks ??= []).push(this.drawBacktestTrades);
    bindClickHandlers(this.element, this.createClickHandlers());
    this.element.addEventListener('change', ({ target }) => this.onChange(target));
    if (this.usesSheet) {
      this.reopenButton.addEventListener('click', () => this.show());
      chart.el.append(this.reopenButton);
    } else {
      host.classList.add('lb-host');
      host.append(this.element);
      this.placement = new BotPanelPositioner(this.element, widget, () => this.scrollToStatus());
    }
    this.show();
  }

  /** Scrolls to the bot's status while the bot trades, unless the user is editing a field. */
  private scrollToStatus(): void {
    const { bot, element: el } = this;
    if ((bot.live || bot.sim) && !$('input:focus, select:focus', el))
      $('.lb-state', el)?.scrollIntoView({ block: 'nearest' });
  }

  private title(): string {
    return `${T('Бот ликвидаций')} · ${getCoinOfChart(this.widget)}`;
  }

  show(): void {
    if (this.usesSheet && (!this.sheet || this.sheet.closed))
      this.sheet = openSheet({ title: this.title(), body: this.element });
    this.draw();
  }

  private renderHeader(): Markup {
    const buttons = [
      renderChartToolButton('lbmin', T('Свернуть'), icon(this.min ? 'chevD' : 'chevU')),
      renderChartToolButton('lbclose', T('Закрыть'), icon('close')),
    ];
    const tf = getChartTimeframeLabel(getLiquidationBotSettings().tf || this.widget.state.tf);
    return html`<header class="lb-head">${icon('bot')}<h2 class="ell">${this.title()}</h2><span class="badge">${tf}</span>${buttons}</header>`;
  }

  draw(committedField?: EventTarget): void {
    const body = this.min
      ? this.bot.live && renderBotStatus(T('Бот работает'), this.bot.live.hasNoData)
      : renderBotForm(this.bot);
    updateFormKeepingEditedField(
      this.element,
      html`${!this.usesSheet && this.renderHeader()}<div class="lb-body">${body}</div>`,
      committedField,
    );
    fitMarkedTexts(this.element);
    this.placement?.reportCoveredArea();
  }

  private onChange(field: EventTarget | null): void {
    if (!(field instanceof HTMLInputElement || field instanceof HTMLSelectElement)) return;
    if (setLiquidationBotSettingIfValid(field, getLiquidationBotSettings())) this.saveEditedSettings();
    this.draw(field);
  }

  /** Saves the settings and removes the result of the last optimisation, which no longer matches them. */
  private saveEditedSettings(): void {
    this.bot.picked = null;
    saveDiaryLater();
  }

  /**
   * Stores the values of edited fields. A field normally reports a change when it loses the focus, but on a touch
   * screen it keeps the focus when the user taps a button.
   */
  private read(): void {
    for (const input of $$<HTMLInputElement>('input', this.element))
      if (input.value !== input.defaultValue) this.onChange(input);
  }

  /** Stores changed settings. Invalid values are replaced by defaults when the settings are read next. */
  private changeSettings(
    changes: Partial<Record<keyof LiquidationBotSettings, string | number>>,
    keepsOptimization = false,
  ): void {
    Object.assign(getLiquidationBotSettings(), changes);
    if (keepsOptimization) saveDiaryLater();
    else this.saveEditedSettings();
    this.draw();
  }

  /**
   * Starts a backtest, an optimisation or a bot, and scrolls to the status below the form. After a backtest or an
   * optimisation, scrolls to the result.
   */
  private async startWork(startAction: () => Promise<void>, resultSelector = '.lb-state'): Promise<void> {
    this.read();
    const done = startAction();
    $('.lb-state', this.element)?.scrollIntoView({ block: 'nearest' });
    await done;
    $(this.bot.err ? '.lb-state' : resultSelector, this.element)?.scrollIntoView({
      block: 'nearest',
      behavior: 'smooth',
    });
  }

  /**
   * Starts the bot in a replay. The sheet is then closed, because the user picks the replay's first candle on the chart
   * under it.
   */
  private async startSim(): Promise<void> {
    await this.bot.startSim();
    if (this.bot.sim) this.sheet?.close();
  }

  private runAction(action: string): void {
    const { bot } = this;
    if (action === 'run') void this.startWork(() => bot.run(), RESULT_SELECTOR);
    else if (action === 'auto') void this.startWork(() => bot.auto(), RESULT_SELECTOR);
    else if (action === 'sim') void this.startWork(() => this.startSim());
    else if (action === 'live') void this.startWork(() => bot.startLive());
    else if (action === 'all' && bot.res) openBotTradesSheet(bot.res);
    else if (action === 'clear') bot.show(null);
    else if (action === 'simstop') bot.stopSim();
    else if (action === 'livestop') {
      bot.stopLive();
      bot.say(T('Бот остановлен'));
    }
    this.draw();
  }

  private createClickHandlers(): ClickHandlers {
    return {
      lb: (action) => this.runAction(action),
      lbclose: () => void this.close(),
      lbmin: () => {
        this.min = this.element.classList.toggle('min');
        this.draw();
        this.placement?.updatePosition();
      },
      lbmode: (mode) => (mode === 'test' || canOpenToolOrWarn(mode)) && this.changeSettings({ mode }, true),
      lbrisk: (risk) => this.changeSettings({ risk }, true),
      lbdir: (dir) => this.changeSettings({ dir }),
      lblogic: (logic) => this.changeSettings({ logic }),
      lbdays: (days) => {
        const { from, to } = getLiquidationBotSettings();
        const customDates = days === '0' && { from: from || addDays(getToday(), -7), to: to || getToday() };
        this.bot.hist = null;
        this.changeSettings({ days: Number(days), ...customDates }, true);
      },
      lbtf: (tf) => {
        this.bot.hist = null;
        this.widget.setTf(tf);
        this.changeSettings({ tf });
      },
    };
  }

  private async close(): Promise<void> {
    const warning = this.bot.getStopWarning();
    if (!warning || (await askToConfirm(this.title(), warning, T('Остановить бота'), true))) this.destroy();
  }

  destroy(): void {
    const { chart, host } = this.widget;
    this.bot.destroy();
    this.placement?.remove();
    chart.frameHooks = chart.frameHooks?.filter((hook) => hook !== this.drawBacktestTrades);
    for (const part of [this.tradeLayer, this.reopenButton, this.element]) part.remove();
    host.classList.remove('lb-host');
    this.sheet?.close();
    this.onDestroyed();
  }
}
