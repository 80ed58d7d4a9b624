/** The panel of the liquidation bot on one chart: a box over the chart, or a sheet on a narrow screen. */
import { toolTry } from '../../../app/pages/feature-access';
import { save } from '../../../app/save';
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { renderChartToolButton } from '../../../charts/widgets/chart-controls';
import { tfLabel } from '../../../charts/widgets/timeframes';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { ClickHandlers } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { bindClickHandlers } from '../../../views/markets/kit/page-session';
import { drawForm } from '../../bot-forms/fields';
import { LiquidationBot } from '../bot';
import type { BotSettings } from '../engine/types';
import { coinOf } from '../history';
import { settings } from '../settings';
import { allTrades } from './all-trades';
import { form, readBotField, running } from './form';
import { marks } from './marks';
import { PanelPlacement } from './panel-placement';
import './panel.css';
import { $, $$, setHtml, el } from '../../../foundation/ui/elements';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';
import { fitAll } from '../../../foundation/ui/fit-text';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { dayNow, addDays } from '../../../foundation/time/days';

const NARROW = 760;
/** On a narrower chart the box would cover all candles, so a sheet is used. */
const ROOMY = 560;

function isNarrow({ host }: AssetChart): boolean {
  const { clientWidth } = host;
  return (innerWidth || 1200) < NARROW || (clientWidth > 0 && clientWidth < ROOMY && !host.closest('.sheet'));
}

const FIGURES = '.lb-result .mk-cells';

export class Panel {
  readonly bot: LiquidationBot;
  private min = false;
  private sheet: Sheet | null = null;
  private readonly place: PanelPlacement | null = null;
  private readonly narrow: boolean;
  private readonly el: HTMLElement;
  private readonly layer = el(html`<div class="lb-marks"></div>`);
  /** A button on the chart that opens the sheet again after the user closed it. */
  private readonly opener = el(renderChartToolButton('lbopen', T('Бот ликвидаций'), icon('bot')));
  private readonly drawMarks = (): void => void setHtml(this.layer, marks(this.widget, this.bot.res));

  constructor(
    readonly widget: AssetChart,
    private readonly onGone: () => void,
  ) {
    const { chart, host } = widget;
    this.narrow = isNarrow(widget);
    this.el = el(html`<div class="lb-panel ${!this.narrow && 'lb-box'}"></div>`);
    this.bot = new LiquidationBot(widget, () => this.draw());
    chart.el.append(this.layer);
    (chart.frameHooks ??= []).push(this.drawMarks);
    bindClickHandlers(this.el, this.presses());
    this.el.addEventListener('change', ({ target }) => this.onChange(target));
    if (this.narrow) {
      this.opener.addEventListener('click', () => this.show());
      chart.el.append(this.opener);
    } else {
      host.classList.add('lb-host');
      host.append(this.el);
      this.place = new PanelPlacement(this.el, widget, () => this.placed());
    }
    this.show();
  }

  /** While a bot trades, its status stays visible. */
  private placed(): void {
    const { bot, el } = this;
    if ((bot.live || bot.sim) && !$('input:focus, select:focus', el))
      $('.lb-state', el)?.scrollIntoView({ block: 'nearest' });
  }

  private title(): string {
    return `${T('Бот ликвидаций')} · ${coinOf(this.widget)}`;
  }

  show(): void {
    if (this.narrow && (!this.sheet || this.sheet.closed))
      this.sheet = openSheet({ title: this.title(), body: this.el });
    this.draw();
  }

  private head(): Markup {
    const buttons = [
      renderChartToolButton('lbmin', T('Свернуть'), icon(this.min ? 'chevD' : 'chevU')),
      renderChartToolButton('lbclose', T('Закрыть'), icon('close')),
    ];
    const tf = tfLabel(settings().tf || this.widget.state.tf);
    return html`<header class="lb-head">${icon('bot')}<h2 class="ell">${this.title()}</h2><span class="badge">${tf}</span>${buttons}</header>`;
  }

  draw(committedField?: EventTarget): void {
    const body = this.min ? this.bot.live && running(T('Бот работает'), this.bot.live.hasNoData) : form(this.bot);
    drawForm(this.el, html`${!this.narrow && this.head()}<div class="lb-body">${body}</div>`, committedField);
    fitAll(this.el);
    this.place?.cover();
  }

  private onChange(field: EventTarget | null): void {
    if (!(field instanceof HTMLInputElement || field instanceof HTMLSelectElement)) return;
    if (readBotField(field, settings())) this.edited();
    this.draw(field);
  }

  /** Saves the settings and removes the result of the last optimisation, which no longer matches them. */
  private edited(): void {
    this.bot.picked = null;
    save();
  }

  /**
   * Stores the value of a field that still has the focus. On a touch screen, clicking a button doesn't remove the focus
   * from it.
   */
  private read(): void {
    for (const input of $$<HTMLInputElement>('input', this.el))
      if (input.value !== input.defaultValue) this.onChange(input);
  }

  /** Stores changed settings. Invalid values are replaced by defaults when the settings are read next. */
  private set(changes: Partial<Record<keyof BotSettings, string | number>>, keepsOptimization = false): void {
    Object.assign(settings(), changes);
    if (keepsOptimization) save();
    else this.edited();
    this.draw();
  }

  /** Starts a test or a bot, and scrolls to the result, which is below the form. */
  private async start(startAction: () => Promise<void>, resultSelector = '.lb-state'): Promise<void> {
    this.read();
    const done = startAction();
    $('.lb-state', this.el)?.scrollIntoView({ block: 'nearest' });
    await done;
    $(this.bot.err ? '.lb-state' : resultSelector, this.el)?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }

  /** Closes the sheet after the start, because the user picks the replay's first candle on the chart under it. */
  private async startSim(): Promise<void> {
    await this.bot.startSim();
    if (this.bot.sim) this.sheet?.close();
  }

  private act(action: string): void {
    const { bot } = this;
    if (action === 'run') void this.start(() => bot.run(), FIGURES);
    else if (action === 'auto') void this.start(() => bot.auto(), FIGURES);
    else if (action === 'sim') void this.start(() => this.startSim());
    else if (action === 'live') void this.start(() => bot.startLive());
    else if (action === 'all' && bot.res) allTrades(bot.res);
    else if (action === 'clear') bot.show(null);
    else if (action === 'simstop') bot.stopSim();
    else if (action === 'livestop') {
      bot.stopLive();
      bot.say(T('Бот остановлен'));
    }
    this.draw();
  }

  private presses(): ClickHandlers {
    return {
      lb: (action) => this.act(action),
      lbclose: () => void this.close(),
      lbmin: () => {
        this.min = this.el.classList.toggle('min');
        this.draw();
        this.place?.measure();
      },
      lbmode: (mode) => (mode === 'test' || toolTry(mode)) && this.set({ mode }, true),
      lbrisk: (risk) => this.set({ risk }, true),
      lbdir: (dir) => this.set({ dir }),
      lblogic: (logic) => this.set({ logic }),
      lbdays: (days) => {
        const { from, to } = settings();
        const customDates = days === '0' && { from: from || addDays(dayNow(), -7), to: to || dayNow() };
        this.bot.hist = null;
        this.set({ days: Number(days), ...customDates }, true);
      },
      lbtf: (tf) => {
        this.bot.hist = null;
        this.widget.setTf(tf);
        this.set({ tf });
      },
    };
  }

  private async close(): Promise<void> {
    const warning = this.bot.loss();
    if (!warning || (await askToConfirm(this.title(), warning, T('Остановить бота'), true))) this.destroy();
  }

  destroy(): void {
    const { chart, host } = this.widget;
    this.bot.destroy();
    this.place?.end();
    chart.frameHooks = chart.frameHooks?.filter((hook) => hook !== this.drawMarks);
    for (const part of [this.layer, this.opener, this.el]) part.remove();
    host.classList.remove('lb-host');
    this.sheet?.close();
    this.onGone();
  }
}
