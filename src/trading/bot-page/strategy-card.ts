/** The form of the rebalancing strategy. Also writes the form's fields to the settings. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isCalendarDay, isoDate } from '../../foundation/time/days';
import { num } from '../../foundation/text/numbers';
import { parseNum } from '../../foundation/text/parse-number';
import { card, renderMarketWarning } from '../../views/markets/kit/pieces';
import {
  renderChoice,
  renderDateInput,
  field,
  renderNumberField,
  renderNumberInput,
  formatForInput,
} from '../bot-forms/fields';
import { period, presets } from '../rebalance/period';
import { getLaterStartText } from '../rebalance/run';
import { SETTING_LIMITS } from '../rebalance/settings';
import type { RebalanceCategory, RebalanceSettings } from '../rebalance/types';
import { chips } from '../../foundation/ui/choices';
import { clamp } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';

const MODES = [
  ['pp', 'п.п. портфеля'],
  ['rel', '% от цели'],
] as const;
const CANDLES = [
  ['5m', '5 мин'],
  ['15m', '15 мин'],
  ['30m', '30 мин'],
  ['1h', '1 час'],
  ['4h', '4 часа'],
  ['1D', '1 день'],
] as const;
const CHECKS = [
  ['bar', 'Каждая свеча'],
  ['D', 'Раз в день'],
  ['W', 'Раз в неделю'],
  ['M', 'Раз в месяц'],
] as const;
const EXAMPLES = {
  rel: 'Например, 20%: категория с целью 25% продаётся выше 30% и докупается ниже 20%.',
  pp: 'Например, 5 п.п.: категория с целью 25% продаётся выше 30% и докупается ниже 20%.',
};

/** Returns the sum of the target shares in percent, or null if it is 100. */
export function getInvalidTargetSum({ cats, fund }: RebalanceSettings): number | null {
  const total = sum([...cats, fund], ({ target }) => target) * 100;
  return Math.abs(total - 100) > 0.05 + 1e-9 ? total : null;
}

/**
 * Stores the value of a form field. An invalid value is ignored. The field of a category's target is named by the
 * category's index.
 */
export function readStrategyField({ name, value }: HTMLInputElement, cfg: RebalanceSettings): void {
  const number = parseNum(value);
  if (name === 'from') cfg.from = isCalendarDay(value) ? value : cfg.from;
  else if (name === 'to') cfg.to = isCalendarDay(value) ? value : '';
  else if (!Number.isFinite(number)) return;
  else if (name === 'threshold' || name === 'capital' || name === 'fee')
    cfg[name] = clamp(number, SETTING_LIMITS[name][0], SETTING_LIMITS[name][1]);
  else {
    const aim = name === 'fund' ? cfg.fund : cfg.cats[Number(name)];
    if (aim) aim.target = clamp(number, 0, 100) / 100;
  }
}

function targetRow(name: string, aim: { name: string; target: number }, under: MarkupPart): Markup {
  const input = renderNumberInput(name, T(aim.name), formatForInput(aim.target * 100, 1, false), '%');
  return html`<li><div><b class="ell">${T(aim.name)}</b>${under}</div>${input}</li>`;
}

function assetsButton({ assets }: RebalanceCategory, index: number): Markup {
  const list = assets.map(({ ticker, w }) => `${ticker} ${num(w, 0)}%`).join(' · ');
  return html`<button type="button" data-assets="${index}"><span class="ell">${list || T('нет активов — добавить')}</span>${icon('edit')}</button>`;
}

function targets(cfg: RebalanceSettings): Markup {
  const rows = cfg.cats.map((cat, index) => targetRow(String(index), cat, assetsButton(cat, index)));
  const fund = targetRow('fund', cfg.fund, html`<small>${T('фонд')}</small>`);
  const total = getInvalidTargetSum(cfg);
  const wrong = total !== null && renderMarketWarning(T('Сумма целей {s}% — должна быть 100%', { s: num(total, 1) }));
  return html`<div class="field"><ul class="bot-targets">${rows}${fund}</ul>${wrong}</div>`;
}

function threshold({ mode, threshold: value }: RebalanceSettings): Markup {
  const label = T('Порог отклонения');
  const input = renderNumberInput(
    'threshold',
    label,
    formatForInput(value, 1, false),
    mode === 'rel' ? '%' : T('п.п.'),
  );
  return field(
    label,
    html`<div class="bot-beside">${renderChoice(MODES, mode, 'mode')}${input}</div>`,
    T(EXAMPLES[mode]),
  );
}

function history(cfg: RebalanceSettings): Markup {
  const quick = presets(cfg);
  const choices = chips(
    quick.map(({ days, label }) => [days, T(label)]),
    quick.find(({ on }) => on)?.days,
    'quick',
  );
  const { from, cut } = period(cfg);
  const notes = [
    !cfg.to && T('Конец периода не выбран — по сегодняшний день.'),
    cut && getLaterStartText(isoDate(new Date(from))),
  ];
  const dates = html`<div class="two">${renderDateInput('from', T('С'), cfg.from)}${renderDateInput('to', T('По'), cfg.to)}</div>`;
  return field(T('Период истории'), [dates, choices], notes.filter(Boolean).join(' '));
}

export function stratHtml(cfg: RebalanceSettings, busy: boolean): Markup {
  const off = busy && html`disabled`;
  const kept = T('Внутри дня сервер хранит свечи 5–30 минут за 7 дней, 1–4 часа — за 400 дней; дневные — всю историю.');
  const money = [
    renderNumberField('capital', T('Капитал, $'), formatForInput(cfg.capital)),
    renderNumberField('fee', T('Комиссия, %'), formatForInput(cfg.fee)),
  ];
  const parts = [
    targets(cfg),
    threshold(cfg),
    field(T('Свечи'), renderChoice(CANDLES, cfg.tf, 'tf'), kept),
    field(T('Проверка'), renderChoice(CHECKS.slice(cfg.tf === '1D' ? 1 : 0), cfg.freq, 'freq')),
    html`<div class="two">${money}</div>`,
    history(cfg),
    html`<div class="bot-actions"><button type="button" class="btn primary" data-run ${off}>${icon('play')}${T('Запустить')}</button><button type="button" class="btn" data-sweep ${off}>${T('Подобрать порог')}</button></div>`,
  ];
  const reset = html`<button type="button" class="link" data-portfolio>${T('Из портфеля')}${icon('refresh')}</button>`;
  return card(T('Стратегия'), reset, html`<div class="bot-form">${parts}</div>`);
}
