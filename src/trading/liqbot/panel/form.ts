/** The form of the liquidation bot's panel. Also writes the form's fields to the settings. */
import { canUseTool, isToolButtonVisible } from '../../../app/pages/feature-access';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { isCalendarDay } from '../../../foundation/time/days';
import { formatPercent } from '../../../foundation/text/numbers';
import { parseTypedNumber } from '../../../foundation/text/parse-number';
import { renderMarketWarning } from '../../../views/markets/kit/page-markup';
import {
  renderProgressText,
  renderSegmentedChoice,
  renderDateInput,
  renderField,
  renderLabeledNumberInput,
  formatBotSettingForInput,
} from '../../bot-forms/fields';
import { parseNonNegativeNumberOrNaN } from '../../bot-forms/parse-settings';
import type { LiquidationBotController } from '../bot';
import { RISK_LEVELS } from '../engine/strategies';
import type { LiquidationBotSettings, LiquidationBotMode } from '../engine/types';
import { BOT_LEVERAGES, NUMERIC_SETTINGS, getLiquidationBotSettings, BOT_TIMEFRAMES } from '../bot-settings';
import { formatDrawdown, renderBacktestResult } from './backtest-result';
import { formatTime } from '../../../foundation/time/clock';

const SHOWN_LOG_ENTRIES = 8;

const MODES = [
  ['test', 'Тест на истории'],
  ['sim', 'Симулятор'],
  ['demo', 'Демотрейдинг'],
] as const;
const MODE_DESCRIPTIONS: Record<LiquidationBotMode, string> = {
  test: 'Прогон по истории графика за выбранный период: сделки появятся на графике.',
  sim: 'Выберите бар, с которого пойдёт симулятор: бот торгует счётом сессии, пока появляются бары.',
  demo: 'Бот следит за ликвидациями в реальном времени и торгует демо-счётом.',
};
const DIRECTIONS = [
  ['long', 'Лонг'],
  ['short', 'Шорт'],
  ['both', 'Лонг / шорт'],
] as const;
const LOGICS = [
  ['revert', 'На разворот'],
  ['follow', 'По импульсу'],
] as const;
/**
 * Choosing 0 makes `renderPeriod` show the two date fields.
 */
const HISTORY_CHOICES = [
  [1, '1 день'],
  [3, '3 дня'],
  [7, '7 дней'],
  [30, '30 дней'],
  [0, 'Свои даты'],
] as const;

/**
 * Stores the value of a form field. Returns false and changes nothing if a number is invalid. An invalid date is stored
 * as an empty text.
 */
export function setLiquidationBotSettingIfValid(
  { name, value }: HTMLInputElement | HTMLSelectElement,
  settings: LiquidationBotSettings,
): boolean {
  // An invalid date isn't reported here: stored as empty, it makes the loading of a history by
  // dates fail with a request for both of them.
  if (name === 'from' || name === 'to') {
    settings[name] = isCalendarDay(value) ? value : '';
    return true;
  }
  // Looks the field up among the numeric settings; any other name leaves `key` undefined and is
  // refused below.
  const key = NUMERIC_SETTINGS.find((one) => one === name);
  // For these three, 0 has a meaning that an empty field can express: no stop loss, no take
  // profit, and a threshold yet to be calculated. They're the fields that `formatOrEmpty` shows as
  // empty for 0.
  const isEmptyAllowed = value.trim() === '' && (key === 'sl' || key === 'tp' || key === 'thr');
  const amount = isEmptyAllowed ? 0 : parseNonNegativeNumberOrNaN(parseTypedNumber(value));
  // The deposit is the one number that can't be 0 here. Nothing has been written yet, so a refusal
  // keeps the old value.
  if (!key || Number.isNaN(amount) || (key === 'dep' && amount === 0)) return false;
  settings[key] = amount;
  return true;
}

function renderActionButton(action: string, label: string, cls: string, disabled = false): Markup {
  // A `disabled` attribute works by its mere presence, so it has to be absent for an active
  // button.
  return html`<button type="button" class="btn ${cls}" data-lb="${action}" ${disabled && html`disabled`}>${label}</button>`;
}

/**
 * Reports the last optimisation: how many variants were tried, how many kept within the drawdown
 * limit of the risk level, and the figures of the chosen one. If none did, a note says that the
 * one with the smallest drawdown was taken.
 */
function renderOptimizationResult({ picked }: LiquidationBotController): MarkupPart {
  if (!picked) return null;
  const { risk, tried, fits, stats } = picked;
  const values = {
    l: T(RISK_LEVELS[risk].name),
    n: tried,
    f: fits,
    r: formatPercent(stats.ret, 1),
    d: formatDrawdown(stats),
    k: stats.n,
  };
  const text = T(
    '{l}: проверено {n} вариантов, подходит {f}. Лучший — {r} за период, просадка {d}, сделок {k}.',
    values,
  );
  const noneFitsNote = T('В рамки просадки уровня не уложился ни один — взят вариант с самой малой просадкой.');
  return html`<p class="lb-picked">${text} ${fits === 0 && html`<span class="neg">${noneFitsNote}</span>`}</p>`;
}

/**
 * The codes of the choice are the keys of `RISK_LEVELS`, so a new level there appears here by
 * itself. The button is disabled while `busy` holds a text.
 */
function renderOptimization(bot: LiquidationBotController, { risk }: LiquidationBotSettings): Markup {
  const levels = Object.entries(RISK_LEVELS).map(([code, { name }]) => [code, name] as const);
  const limit = T('Макс. просадка уровня — {d}', { d: formatPercent(RISK_LEVELS[risk].maxDd, 0, false) });
  const start = renderActionButton('auto', T('Подобрать'), 'sm', bot.busy !== '');
  const row = html`<div class="lb-auto">${start}<span class="bot-note">${limit}</span></div>`;
  return renderField(T('Автоподбор стратегии'), [
    renderSegmentedChoice(levels, risk, 'lbrisk'),
    row,
    html`<div>${renderOptimizationResult(bot)}</div>`,
  ]);
}

/**
 * Shows 0 as an empty field, so that a placeholder can be seen; `setLiquidationBotSettingIfValid`
 * reads the empty field back as 0.
 */
const formatOrEmpty = (value: number): string => (value ? formatBotSettingForInput(value) : '');

/**
 * Each field's name must be the key of its setting, because `setLiquidationBotSettingIfValid`
 * finds the setting by that name.
 */
function renderNumberFields(settings: LiquidationBotSettings): Markup {
  // The current leverage joins the fixed list, for a stored value outside it would leave no option
  // selected and the browser would show the first. If it's in the list already, the set removes
  // the duplicate.
  const options = [...new Set([...BOT_LEVERAGES, settings.lev])].map(
    (lev) => html`<option value="${lev}" ${lev === settings.lev && html`selected`}>${lev}×</option>`,
  );
  const leverage = html`<div class="in"><select name="lev" aria-label="${T('Плечо')}">${options}</select>${icon('chevD')}</div>`;
  const fields = [
    renderLabeledNumberInput('dep', T('Депозит'), formatBotSettingForInput(settings.dep, 0), '$'),
    renderField(T('Плечо'), leverage),
    renderLabeledNumberInput('size', T('Позиция от депозита'), formatBotSettingForInput(settings.size), '%'),
    renderLabeledNumberInput('thr', T('Сигнал: ликвидаций в свече от'), formatOrEmpty(Math.round(settings.thr)), '$'),
    renderLabeledNumberInput('sl', T('Стоп-лосс'), formatOrEmpty(settings.sl), '%', T('нет')),
    renderLabeledNumberInput('tp', T('Тейк-профит'), formatOrEmpty(settings.tp), '%', T('нет')),
    renderLabeledNumberInput('bars', T('Выход через, свечей'), formatBotSettingForInput(settings.bars)),
    renderLabeledNumberInput('fee', T('Комиссия'), formatBotSettingForInput(settings.fee), '%'),
  ];
  return html`<div class="two">${fields}</div>`;
}

function renderPeriod({ days, from, to }: LiquidationBotSettings): Markup {
  const dates = [
    renderField(T('С'), renderDateInput('from', T('С'), from)),
    renderField(T('По'), renderDateInput('to', T('По'), to)),
  ];
  return renderField(T('История'), [
    renderSegmentedChoice(HISTORY_CHOICES, days, 'lbdays'),
    days === 0 && html`<div class="two">${dates}</div>`,
  ]);
}

/**
 * Builds the buttons of all three modes and picks one. A running bot turns its start button into a
 * stop button, which stays active even while `busy` blocks the start buttons.
 */
function renderActions({ sim, live, busy, res }: LiquidationBotController, mode: LiquidationBotMode): Markup {
  const isBusy = busy !== '';
  const stop = (action: string): Markup => renderActionButton(action, T('Остановить бота'), 'danger');
  const main = {
    test: renderActionButton('run', T('Запустить тест'), 'primary', isBusy),
    sim: sim ? stop('simstop') : renderActionButton('sim', T('Запустить в симуляторе'), 'primary', isBusy),
    demo: live ? stop('livestop') : renderActionButton('live', T('Запустить бота'), 'primary', isBusy),
  };
  const clear = res && renderActionButton('clear', T('Убрать сделки с графика'), 'plain sm');
  return html`<div class="bot-actions">${main[mode]}</div><div class="bot-actions lb-clear">${clear}</div>`;
}

/**
 * The role lets screen readers announce a change of the text.
 */
export function renderBotStatus(text: string, hasNoData = false): Markup {
  return html`<p class="lb-status" role="status"><i class="dot ${hasNoData ? 'net-off' : 'net-on'}"></i><span>${text}</span></p>`;
}

function renderStatus({ busy, err, live, sim, log }: LiquidationBotController): Markup {
  const lines = log
    .slice(0, SHOWN_LOG_ENTRIES)
    .map(({ at, text }) => html`<li><time class="num">${formatTime(at, false)}</time><span>${text}</span></li>`);
  // Each part appears only when it applies. An empty `busy` or `err` counts as nothing to show,
  // and the simulator's bot has a fixed text, whereas the live one reports its own state.
  const parts = [
    busy && renderProgressText(busy),
    err && renderMarketWarning(err),
    live && renderBotStatus(live.statusText, live.hasNoData),
    sim && renderBotStatus(T('Бот торгует в симуляторе')),
    lines.length > 0 && html`<ul class="lb-log">${lines}</ul>`,
  ];
  return html`<div class="lb-state">${parts}</div>`;
}

export function renderBotForm(bot: LiquidationBotController): Markup {
  const cfg = getLiquidationBotSettings();
  // If the user can't use the stored mode, the form shows the test instead but leaves the setting
  // as it is. The list of modes depends on another question, whether a tool's button is visible,
  // so a mode can be offered and still fall back to the test.
  const mode = cfg.mode === 'test' || canUseTool(cfg.mode) ? cfg.mode : 'test';
  const modes = MODES.filter(([code]) => code === 'test' || isToolButtonVisible(code));
  // With no timeframe of its own, the bot uses the chart's, so that one is highlighted. The demo
  // mode shows no period, since the live bot counts only what happens after its start.
  const parts = [
    html`<div class="field">${renderSegmentedChoice(modes, mode, 'lbmode')}<p class="bot-note">${T(MODE_DESCRIPTIONS[mode])}</p></div>`,
    renderOptimization(bot, cfg),
    renderField(T('Сделка'), [
      renderSegmentedChoice(DIRECTIONS, cfg.dir, 'lbdir'),
      renderSegmentedChoice(LOGICS, cfg.logic, 'lblogic'),
    ]),
    renderNumberFields(cfg),
    renderField(T('Таймфрейм'), renderSegmentedChoice(BOT_TIMEFRAMES, cfg.tf || bot.widget.state.tf, 'lbtf')),
    html`<div>${mode !== 'demo' && renderPeriod(cfg)}</div>`,
    renderActions(bot, mode),
    renderStatus(bot),
    bot.res && renderBacktestResult(bot.res),
  ];
  return html`<div class="bot-form">${parts}</div>`;
}
