/** The form of the rebalancing strategy. Also writes the form's fields to the settings. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isCalendarDay, formatIsoDay } from '../../foundation/time/days';
import { formatNumber } from '../../foundation/text/numbers';
import { parseTypedNumber } from '../../foundation/text/parse-number';
import { renderMarketCard, renderMarketWarning } from '../../views/markets/kit/page-markup';
import {
  renderSegmentedChoice,
  renderDateInput,
  renderField,
  renderLabeledNumberInput,
  renderNumberInput,
  formatBotSettingForInput,
} from '../bot-forms/fields';
import { getSimulationPeriod, getPeriodPresets } from '../rebalance/simulation-period';
import { formatShortenedPeriodNotice } from '../rebalance/run-simulation';
import { SETTING_LIMITS } from '../rebalance/rebalance-settings';
import type { RebalanceCategory, RebalanceSettings } from '../rebalance/types';
import { renderChoiceChips } from '../../foundation/ui/choices';
import { clamp } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';

/**
 * The codes are stored as the settings' mode, and the same codes are the keys of
 * `THRESHOLD_EXAMPLES`.
 */
const THRESHOLD_MODES = [
  ['pp', 'п.п. портфеля'],
  ['rel', '% от цели'],
] as const;
const TIMEFRAME_CHOICES = [
  ['5m', '5 мин'],
  ['15m', '15 мин'],
  ['30m', '30 мин'],
  ['1h', '1 час'],
  ['4h', '4 часа'],
  ['1D', '1 день'],
] as const;
/**
 * 'bar' has to stay first: the form cuts off the first entry for daily candles, where a check at
 * each candle would be the same as one a day.
 */
const CHECK_FREQUENCIES = [
  ['bar', 'Каждая свеча'],
  ['D', 'Раз в день'],
  ['W', 'Раз в неделю'],
  ['M', 'Раз в месяц'],
] as const;
/**
 * Both examples lead to the same limits in different ways. In the relative mode, 20% of a target
 * of 25% is 5 points. In the other mode the 5 points are given directly. Either way the limits are
 * 30% and 20%.
 */
const THRESHOLD_EXAMPLES = {
  rel: 'Например, 20%: категория с целью 25% продаётся выше 30% и докупается ниже 20%.',
  pp: 'Например, 5 п.п.: категория с целью 25% продаётся выше 30% и докупается ниже 20%.',
};

/** Returns the sum of the target weights in percent, or null if it is 100 when rounded to one decimal. */
export function getTargetTotalUnless100Percent({ cats, fund }: RebalanceSettings): number | null {
  // Targets are stored as fractions, and the fund counts as one of them. Categories of 0.6 and 0.3
  // with a fund of 0.1 make 100.
  const total = sum([...cats, fund], ({ target }) => target) * 100;
  // A difference of up to 0.05 disappears in rounding to one decimal. The tiny addition absorbs
  // floating-point errors right at that limit. So 99.96 is accepted, while three targets of 33.3%
  // with an empty fund make 99.9, which is returned.
  return Math.abs(total - 100) > 0.05 + 1e-9 ? total : null;
}

/**
 * Writes the value of a form field to `settings`, which the caller must save. An invalid number or start date is
 * ignored, and an invalid end date becomes an empty text. The field for a category's target weight has the category's
 * index as its name.
 */
export function updateRebalancingSetting({ name, value }: HTMLInputElement, settings: RebalanceSettings): void {
  // Parsed before the field is known. The two date branches don't use the number, so a date that
  // isn't a number does no harm.
  const number = parseTypedNumber(value);
  if (name === 'from') settings.from = isCalendarDay(value) ? value : settings.from;
  else if (name === 'to') settings.to = isCalendarDay(value) ? value : '';
  else if (!Number.isFinite(number)) return;
  else if (name === 'threshold' || name === 'capital' || name === 'fee')
    settings[name] = clamp(number, SETTING_LIMITS[name][0], SETTING_LIMITS[name][1]);
  else {
    // A name such as "2" selects the third category. If no category has that index, the value is
    // dropped.
    const category = name === 'fund' ? settings.fund : settings.cats[Number(name)];
    // The field is in percent and the setting is a fraction: 25 becomes 0.25, while 120 is limited
    // to 100 and becomes 1.
    if (category) category.target = clamp(number, 0, 100) / 100;
  }
}

/**
 * `name` becomes the input's name, by which `updateRebalancingSetting` finds the target again. The
 * stored fraction is shown in percent with up to one decimal.
 */
function renderTargetRow(name: string, category: { name: string; target: number }, details: MarkupPart): Markup {
  const input = renderNumberInput(
    name,
    T(category.name),
    formatBotSettingForInput(category.target * 100, 1, false),
    '%',
  );
  return html`<li><div><b class="ell">${T(category.name)}</b>${details}</div>${input}</li>`;
}

/**
 * The index in `data-assets` tells the tab which category to open in the assets sheet. A category
 * without assets shows an invitation to add some, so the button is never blank.
 */
function renderAssetsButton({ assets }: RebalanceCategory, index: number): Markup {
  const list = assets.map(({ ticker, w }) => `${ticker} ${formatNumber(w, 0)}%`).join(' · ');
  return html`<button type="button" data-assets="${index}"><span class="ell">${list || T('нет активов — добавить')}</span>${icon('edit')}</button>`;
}

function renderTargets(settings: RebalanceSettings): Markup {
  // The position in `settings.cats` serves as the name of the field and of the button, so the rows
  // must keep the order of the settings.
  const rows = settings.cats.map((cat, index) => renderTargetRow(String(index), cat, renderAssetsButton(cat, index)));
  const fund = renderTargetRow('fund', settings.fund, html`<small>${T('фонд')}</small>`);
  // The same check refuses a run in the tab, so the warning appears in just the cases in which the
  // simulation won't start.
  const total = getTargetTotalUnless100Percent(settings);
  const wrong =
    total !== null && renderMarketWarning(T('Сумма целей {s}% — должна быть 100%', { s: formatNumber(total, 1) }));
  return html`<div class="field"><ul class="bot-targets">${rows}${fund}</ul>${wrong}</div>`;
}

/**
 * The unit next to the number and the example below both follow the mode, because the same number
 * means different limits in each.
 */
function renderThresholdField({ mode, threshold: value }: RebalanceSettings): Markup {
  const label = T('Порог отклонения');
  const input = renderNumberInput(
    'threshold',
    label,
    formatBotSettingForInput(value, 1, false),
    mode === 'rel' ? '%' : T('п.п.'),
  );
  return renderField(
    label,
    html`<div class="bot-beside">${renderSegmentedChoice(THRESHOLD_MODES, mode, 'mode')}${input}</div>`,
    T(THRESHOLD_EXAMPLES[mode]),
  );
}

function renderPeriodField(settings: RebalanceSettings): Markup {
  const periodPresets = getPeriodPresets(settings);
  // The number of days is the value of each choice, and a press sends it to the tab's `quick`
  // handler. If no preset is marked as matching the settings, none is selected.
  const choices = renderChoiceChips(
    periodPresets.map(({ days, label }) => [days, T(label)]),
    periodPresets.find(({ on }) => on)?.days,
    'quick',
  );
  // The period that will really be simulated can be shorter than the chosen one. The date field
  // keeps the user's date, and the note names the actual start.
  const { from, cut } = getSimulationPeriod(settings);
  // Parts that don't apply are falsy and are filtered out below, so the hint can hold two
  // sentences, one or none.
  const notes = [
    !settings.to && T('Конец периода не выбран — по сегодняшний день.'),
    cut && formatShortenedPeriodNotice(formatIsoDay(new Date(from))),
  ];
  const dates = html`<div class="two">${renderDateInput('from', T('С'), settings.from)}${renderDateInput('to', T('По'), settings.to)}</div>`;
  return renderField(T('Период истории'), [dates, choices], notes.filter(Boolean).join(' '));
}

/**
 * Puts the whole form together from the settings. The names of its inputs lead to
 * `updateRebalancingSetting`, and the data attributes of its buttons lead to the tab's click
 * handlers.
 */
export function renderRebalancingStrategyCard(settings: RebalanceSettings, isBusy: boolean): Markup {
  // Turns off both run buttons during a run. The other fields stay usable, so settings can still
  // change while prices load.
  const disabledAttribute = isBusy && html`disabled`;
  const candleNote = T(
    'Внутри дня сервер хранит свечи 5–30 минут за 7 дней, 1–4 часа — за 400 дней; дневные — всю историю.',
  );
  const money = [
    renderLabeledNumberInput('capital', T('Капитал, $'), formatBotSettingForInput(settings.capital)),
    renderLabeledNumberInput('fee', T('Комиссия, %'), formatBotSettingForInput(settings.fee)),
  ];
  // With daily candles the check at each candle is cut from the list of frequencies, so the choice
  // then begins with once a day.
  const parts = [
    renderTargets(settings),
    renderThresholdField(settings),
    renderField(T('Свечи'), renderSegmentedChoice(TIMEFRAME_CHOICES, settings.tf, 'tf'), candleNote),
    renderField(
      T('Проверка'),
      renderSegmentedChoice(CHECK_FREQUENCIES.slice(settings.tf === '1D' ? 1 : 0), settings.freq, 'freq'),
    ),
    html`<div class="two">${money}</div>`,
    renderPeriodField(settings),
    html`<div class="bot-actions"><button type="button" class="btn primary" data-run ${disabledAttribute}>${icon('play')}${T('Запустить')}</button><button type="button" class="btn" data-sweep ${disabledAttribute}>${T('Подобрать порог')}</button></div>`,
  ];
  // Stands in the card's header and replaces the targets with those taken from the portfolio,
  // through the tab's `portfolio` handler.
  const reset = html`<button type="button" class="link" data-portfolio>${T('Из портфеля')}${icon('refresh')}</button>`;
  return renderMarketCard(T('Стратегия'), reset, html`<div class="bot-form">${parts}</div>`);
}
