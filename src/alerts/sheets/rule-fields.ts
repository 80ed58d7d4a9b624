/** The fields of the rule form for each type of rule. */
import { explainWhoChecksBackgroundAlerts } from '../../app/kit/background-alerts';
import { areCategoriesEnabled } from '../../app/pages/tabs';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { isQuoteMissing, getLatestAssetPriceInDollars } from '../../forms/draft/market-price';
import { type FormFields, renderOptionElements } from '../../forms/fields/form-fields';
import type { NumberFieldOptions, NumberField } from '../../forms/fields/number-field';
import { formatPriceForInput } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { renderAssetIcon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getPriceMove } from '../check/price-move';
import { findLatestPriceEntry } from '../check/fresh-prices';
import { hasStoredMinuteCandles } from '../check/watched-value';
import { isAndroidApp, isContinuousMonitoringOn } from '../host-job/continuous-monitoring';
import { canJobFetchWatchedValue } from '../host-job/job-description';
import {
  getRuleAssetOrSubstitute,
  listMarketIndices,
  isRuleForOtherPortfolio,
  getRuleTicker,
} from '../rules/rule-subject';
import {
  formatSharpMoveValue,
  getMarketIndexName,
  listSharpMoveTargets,
  getAlertTypeName,
  SELECTABLE_ALERT_TYPES,
  formatTimeWindow,
  SHARP_MOVE_WINDOWS,
} from '../rules/rule-texts';
import { listAssetsForRuleType, isThresholdRule } from './rule-draft';
import { renderChoiceChips, renderSegmentedControl } from '../../foundation/ui/choices';
import { formatPercent } from '../../foundation/text/numbers';
import { formatUsd, formatMoney } from '../../foundation/text/money';

export interface RuleFormState {
  draft: StoredAlertRule;
  /**
   * The rule as it was when the form opened. Its asset, index and time window can still be selected in the form, even
   * if they are no longer available for other rules.
   */
  own: StoredAlertRule | null;
  value: NumberField;
  fields: FormFields;
}

function renderLabelledControl(label: string, control: MarkupPart, note?: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}</span>${control}${note && html`<p class="hint">${note}</p>`}</div>`;
}

export function renderLabelledNumberField(
  field: NumberField,
  label: string,
  options: Omit<NumberFieldOptions, 'label'>,
): Markup {
  return html`<div class="field"><div class="field-l"><label for="${field.id}">${label}</label></div>${field.renderInput({ label, ...options })}</div>`;
}

function renderChoice(
  { draft, fields }: RuleFormState,
  key: 'cond' | 'dir',
  label: string,
  texts: Record<string, string>,
): Markup {
  const choices = Object.entries(texts).map(([value, text]) => ({ value, text }));
  return fields.select(key, label, renderOptionElements(choices, draft[key]), draft[key]);
}

/**
 * Returns the edited rule. If the user has selected another asset, the stored ticker is left out, because it belongs to
 * the former asset.
 */
function getRuleForSelectedAsset({ draft, own: storedRule }: RuleFormState): StoredAlertRule {
  return draft.asset === storedRule?.asset ? draft : { ...draft, ticker: undefined };
}

function renderAssetField(form: RuleFormState): Markup {
  const { draft, own: storedRule, fields } = form;
  const choices = listAssetsForRuleType(draft.type).map(({ id, ticker }) => ({ value: id, text: ticker }));
  if (storedRule?.asset && !choices.some(({ value }) => value === storedRule.asset))
    choices.unshift({ value: storedRule.asset, text: getRuleTicker(storedRule) });
  if (choices.length === 0) return html`<p class="hint">${T('Нет активов с котировкой')}</p>`;
  const asset = getRuleAssetOrSubstitute(getRuleForSelectedAsset(form));
  return fields.select(
    'asset',
    T('Актив'),
    renderOptionElements(choices, draft.asset),
    draft.asset,
    asset && renderAssetIcon(asset, 'sm'),
  );
}

function renderIndexField({ draft, own: storedRule, fields }: RuleFormState): Markup {
  const choices = listMarketIndices().map((index) => ({
    value: index.sym,
    text: `${getMarketIndexName(index)} · ${index.sym}`,
  }));
  if (storedRule?.quote && !choices.some(({ value }) => value === storedRule.quote))
    choices.unshift({ value: storedRule.quote, text: storedRule.quote });
  if (choices.length === 0)
    return html`<p class="hint">${T('В «Котировках» нет индексов TradingView — добавьте их там.')}</p>`;
  return fields.select('quote', T('Индекс'), renderOptionElements(choices, draft.quote), draft.quote);
}

function renderThresholdFields(form: RuleFormState, placeholder: string): Markup {
  const directionField = renderChoice(form, 'dir', T('Направление'), {
    any: T('В любую сторону'),
    up: T('Рост'),
    down: T('Падение'),
  });
  return html`<div class="two alert-two">${directionField}${renderLabelledNumberField(form.value, T('Порог, %'), { placeholder })}</div>`;
}

function getCurrentValue(form: RuleFormState): number | null {
  const rule = getRuleForSelectedAsset(form);
  if (rule.type === 'value') return isRuleForOtherPortfolio(rule) ? null : (state.live?.usd ?? null);
  const asset = getRuleAssetOrSubstitute(rule);
  return asset && (getLatestAssetPriceInDollars(asset.id) ?? findLatestPriceEntry(asset)?.p ?? null);
}

/**
 * Suggests whether a rule on a price or on the portfolio's value waits for a fall ("below") or a rise ("above") to the
 * entered value. Returns undefined if the current price or value is unknown. Returns "below" if no value is entered,
 * and for other types of rules.
 */
export function suggestThresholdDirection(form: RuleFormState): StoredAlertRule['cond'] {
  const bound = form.value.value;
  if (!bound || !isThresholdRule(form.draft)) return 'below';
  const now = getCurrentValue(form);
  return now ? (bound > now ? 'above' : 'below') : undefined;
}

function formatCurrentValue(form: RuleFormState, now: number): string {
  if (form.draft.type !== 'price') return T('Сейчас: {v}', { v: formatMoney(now, 'USD') });
  const v = formatUsd(now);
  return isQuoteMissing(getRuleAssetOrSubstitute(getRuleForSelectedAsset(form))?.id)
    ? T('{a}: {b}', { a: T('Последняя известная цена'), b: v })
    : T('Сейчас: {v}', { v });
}

function renderBoundFields(form: RuleFormState): Markup {
  const now = getCurrentValue(form) || null;
  const side = renderChoice(form, 'cond', T('Условие'), { below: T('Ниже или равно'), above: T('Выше или равно') });
  const value = renderLabelledNumberField(form.value, T('Значение, $'), {
    money: '$',
    placeholder: formatPriceForInput(now) || '0',
  });
  const currentValue = now && formatCurrentValue(form, now);
  return html`<div><div class="two alert-two">${side}${value}</div>${currentValue && html`<p class="hint alert-now">${currentValue}</p>`}</div>`;
}

function renderCurrentMove(form: RuleFormState): MarkupPart {
  const rule = getRuleForSelectedAsset(form);
  const now = getPriceMove(rule, state.live);
  const moveLabel = T('За {w}: рост / падение', { w: formatTimeWindow(rule.window) });
  return (
    now &&
    html`<dl class="slip"><div><dt>${T('Сейчас')}</dt><dd class="num">${formatSharpMoveValue(rule, now.cur)}</dd></div>
    <div><dt>${moveLabel}</dt><dd class="num"><span class="pos">${formatPercent(now.up)}</span> / <span class="neg">${formatPercent(now.down)}</span></dd></div></dl>`
  );
}

function describeBackgroundCheck(rule: StoredAlertRule): string {
  const onlyWhileOpen = !canJobFetchWatchedValue(rule) && T('Проверка идёт, пока приложение открыто.');
  if (rule.target === 'fx') {
    const mode = engine.get()?.settings.fxMode;
    const s = mode === 'cbr' ? T('ЦБ РФ') : mode === 'manual' ? T('свой курс — он не меняется') : 'BestChange';
    const source = T('Курс берётся тот же, что для портфеля в рублях (сейчас — {s}).', { s });
    return `${source} ${onlyWhileOpen || T('Когда приложение закрыто, курс BestChange проверяется раз в час.')}`;
  }
  if (onlyWhileOpen) return onlyWhileOpen;
  return isContinuousMonitoringOn()
    ? T(
        'Когда приложение закрыто, оно держит связь с сервером и проверяет цены криптовалют сразу, а индексы — раз в 5 минут.',
      )
    : T(
        'Когда приложение закрыто, оно проверяется каждые несколько минут (когда телефон спит — реже) — и за пропущенное время тоже.',
      );
}

function describeMissingHistory(form: RuleFormState): string | false {
  const asset = form.draft.target === 'asset' && getRuleAssetOrSubstitute(getRuleForSelectedAsset(form));
  if (!asset || engine.qtyNow()[asset.id] || hasStoredMinuteCandles(asset)) return false;
  return T('Этого актива нет в портфеле: движение считается с момента, когда оповещение создано.');
}

function jump(form: RuleFormState): MarkupPart {
  const { draft, own: storedRule } = form;
  const { target } = draft;
  const minutes = [...new Set([...SHARP_MOVE_WINDOWS, storedRule?.window || SHARP_MOVE_WINDOWS[0]])].toSorted(
    (a, b) => a - b,
  );
  const windows = minutes.map((window) => [window, formatTimeWindow(window)] as const);
  const explanation = T(
    'Срабатывает, когда значение за выбранное время выросло от минимума или упало от максимума на порог и больше.',
  );
  return [
    renderLabelledControl(T('Что отслеживать'), renderSegmentedControl(listSharpMoveTargets(), target, 'target')),
    html`<div class="alert-slot">${target === 'asset' && renderAssetField(form)}${target === 'index' && renderIndexField(form)}</div>`,
    renderLabelledControl(T('За время'), renderChoiceChips(windows, draft.window, 'window')),
    renderThresholdFields(form, target === 'fx' ? '2' : target === 'portfolio' ? '3' : '5'),
    html`<div class="alert-slot">${renderCurrentMove(form)}</div>`,
    html`<p class="hint">${explanation} ${explainWhoChecksBackgroundAlerts(describeBackgroundCheck(getRuleForSelectedAsset(form)))} ${describeMissingHistory(form)}</p>`,
  ];
}

const FIELDS_BY_TYPE: ReadonlyMap<string, (form: RuleFormState) => MarkupPart> = new Map(
  Object.entries({
    jump,
    price: (form) => [renderAssetField(form), renderBoundFields(form)],
    assetDay: (form) => [renderAssetField(form), renderThresholdFields(form, '3')],
    value: renderBoundFields,
    pnlDay: (form) => renderThresholdFields(form, '3'),
    plan: ({ value }) => [
      renderLabelledNumberField(value, T('Порог отклонения, п.п.'), { placeholder: '5' }),
      isAndroidApp() && html`<p class="hint">${T('Проверка идёт, пока приложение открыто.')}</p>`,
    ],
    summary: ({ fields, draft }) => fields.text('time', T('Время'), draft.time, '', html`type="time"`),
  } satisfies Record<(typeof SELECTABLE_ALERT_TYPES)[number], (form: RuleFormState) => MarkupPart>),
);

/** Lets the user choose between an alert that fires once and a repeating one. */
export function renderRepeatField(
  repeat: StoredAlertRule['repeat'],
  repeatingOption: 'each' | 'daily',
  note?: MarkupPart,
): Markup {
  const second = repeatingOption === 'each' ? T('Каждый раз') : T('Раз в день');
  return renderLabelledControl(
    T('Повтор'),
    renderSegmentedControl(
      [
        ['once', T('Один раз')],
        [repeatingOption, second],
      ],
      repeat,
      'repeat',
    ),
    note,
  );
}

export function renderRuleFields(form: RuleFormState): Markup {
  const { type, repeat } = form.draft;
  // Without categories there is no plan, so an alert on it would never fire.
  const offeredTypes = SELECTABLE_ALERT_TYPES.filter((one) => one !== 'plan' || one === type || areCategoriesEnabled());
  const types = renderChoiceChips(
    offeredTypes.map((one) => [one, getAlertTypeName(one)]),
    type,
    'type',
  );
  const again =
    type === 'jump'
      ? renderRepeatField(repeat, 'each', T('«Каждый раз» — не чаще, чем раз за выбранное время.'))
      : type !== 'summary' && renderRepeatField(repeat, 'daily');
  return html`${types}${FIELDS_BY_TYPE.get(type)?.(form)}${again}`;
}
