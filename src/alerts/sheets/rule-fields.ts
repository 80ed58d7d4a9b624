/** The fields of the rule form for each type of rule. */
import { describeBackgroundAlerts } from '../../app/kit/background-alerts';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { lacksQuote, livePrice } from '../../forms/draft/market-price';
import { type FormFields, options } from '../../forms/fields/fields';
import type { NumberFieldOptions, NumberField } from '../../forms/fields/number-field';
import { fmtPx } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { coin } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { move } from '../check/move';
import { findPriceEntry } from '../check/fresh-prices';
import { hasMinuteCandles } from '../check/watched-value';
import { watchOn } from '../host-job/watch';
import { getRuleAsset, indexList, isForOtherPortfolio, tickerOf } from '../rules/subjects';
import { fmtJump, indexName, JUMP_TARGETS, typeName, TYPES, windowLabel, WINDOWS } from '../rules/texts';
import { listAssetsForRuleType, isThresholdRule } from './rule-draft';
import { chips, seg } from '../../foundation/ui/choices';
import { pct } from '../../foundation/text/numbers';
import { formatUsd, formatMoney } from '../../foundation/text/money';

export interface RuleForm {
  draft: StoredAlertRule;
  /**
   * The rule as it was when the form opened. The lists offer its asset, index and window even if they are no longer
   * available.
   */
  own: StoredAlertRule | null;
  value: NumberField;
  fields: FormFields;
}

function labelled(label: string, control: MarkupPart, note?: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}</span>${control}${note && html`<p class="hint">${note}</p>`}</div>`;
}

export function numberField(field: NumberField, label: string, options: Omit<NumberFieldOptions, 'label'>): Markup {
  return html`<div class="field"><div class="field-l"><label for="${field.id}">${label}</label></div>${field.renderInput({ label, ...options })}</div>`;
}

function choice(
  { draft, fields }: RuleForm,
  key: 'cond' | 'dir',
  label: string,
  texts: Record<string, string>,
): Markup {
  const choices = Object.entries(texts).map(([value, text]) => ({ value, text }));
  return fields.select(key, label, options(choices, draft[key]), draft[key]);
}

/** When the user selects another asset, the stored details of the previous one are ignored. */
function chosen({ draft, own: storedRule }: RuleForm): StoredAlertRule {
  return draft.asset === storedRule?.asset ? draft : { ...draft, ticker: undefined };
}

function assetField(form: RuleForm): Markup {
  const { draft, own: storedRule, fields } = form;
  const choices = listAssetsForRuleType(draft.type).map(({ id, ticker }) => ({ value: id, text: ticker }));
  if (storedRule?.asset && !choices.some(({ value }) => value === storedRule.asset))
    choices.unshift({ value: storedRule.asset, text: tickerOf(storedRule) });
  const asset = getRuleAsset(chosen(form));
  return fields.select('asset', T('Актив'), options(choices, draft.asset), draft.asset, asset && coin(asset, 'sm'));
}

function indexField({ draft, own: storedRule, fields }: RuleForm): Markup {
  const choices = indexList().map((index) => ({ value: index.sym, text: `${indexName(index)} · ${index.sym}` }));
  if (storedRule?.quote && !choices.some(({ value }) => value === storedRule.quote))
    choices.unshift({ value: storedRule.quote, text: storedRule.quote });
  if (choices.length === 0)
    return html`<p class="hint">${T('В «Котировках» нет индексов TradingView — добавьте их там.')}</p>`;
  return fields.select('quote', T('Индекс'), options(choices, draft.quote), draft.quote);
}

function threshold(form: RuleForm, placeholder: string): Markup {
  const directionField = choice(form, 'dir', T('Направление'), {
    any: T('В любую сторону'),
    up: T('Рост'),
    down: T('Падение'),
  });
  return html`<div class="two alert-two">${directionField}${numberField(form.value, T('Порог, %'), { placeholder })}</div>`;
}

function valueNow(form: RuleForm): number | null {
  const rule = chosen(form);
  if (rule.type === 'value') return isForOtherPortfolio(rule) ? null : (state.live?.usd ?? null);
  const asset = getRuleAsset(rule);
  return asset && (livePrice(asset.id) ?? findPriceEntry(asset)?.p ?? null);
}

/**
 * Suggests whether the rule waits for a fall or a rise to the entered value. Undefined while the current price is
 * unknown.
 */
export function suggestCondition(form: RuleForm): StoredAlertRule['cond'] {
  const bound = form.value.value;
  if (!bound || !isThresholdRule(form.draft)) return 'below';
  const now = valueNow(form);
  return now ? (bound > now ? 'above' : 'below') : undefined;
}

function toldNow(form: RuleForm, now: number): string {
  if (form.draft.type !== 'price') return T('Сейчас: {v}', { v: formatMoney(now, 'USD') });
  const v = formatUsd(now);
  return lacksQuote(getRuleAsset(chosen(form))?.id)
    ? T('{a}: {b}', { a: T('Последняя известная цена'), b: v })
    : T('Сейчас: {v}', { v });
}

function bound(form: RuleForm): Markup {
  const now = valueNow(form) || null;
  const side = choice(form, 'cond', T('Условие'), { below: T('Ниже или равно'), above: T('Выше или равно') });
  const value = numberField(form.value, T('Значение, $'), { money: '$', placeholder: fmtPx(now) || '0' });
  const currentValue = now && toldNow(form, now);
  return html`<div><div class="two alert-two">${side}${value}</div>${currentValue && html`<p class="hint alert-now">${currentValue}</p>`}</div>`;
}

function moveNow(form: RuleForm): MarkupPart {
  const rule = chosen(form);
  const now = move(rule, state.live);
  const moveLabel = T('За {w}: рост / падение', { w: windowLabel(rule.window) });
  return (
    now &&
    html`<dl class="slip"><div><dt>${T('Сейчас')}</dt><dd class="num">${fmtJump(rule, now.cur)}</dd></div>
    <div><dt>${moveLabel}</dt><dd class="num"><span class="pos">${pct(now.up)}</span> / <span class="neg">${pct(now.down)}</span></dd></div></dl>`
  );
}

function byTheJob({ target }: StoredAlertRule): string {
  if (target === 'fx') {
    const mode = engine.get()?.settings.fxMode;
    const s = mode === 'cbr' ? T('ЦБ РФ') : mode === 'manual' ? T('свой курс — он не меняется') : 'BestChange';
    return T(
      'Курс берётся тот же, что для портфеля в рублях (сейчас — {s}). Когда приложение закрыто, курс BestChange проверяется раз в час.',
      { s },
    );
  }
  return watchOn()
    ? T(
        'Когда приложение закрыто, оно держит связь с сервером и проверяет цены криптовалют сразу, а индексы — раз в 5 минут.',
      )
    : T(
        'Когда приложение закрыто, оно проверяется каждые несколько минут (когда телефон спит — реже) — и за пропущенное время тоже.',
      );
}

function beginsNow(form: RuleForm): string | false {
  const asset = form.draft.target === 'asset' && getRuleAsset(chosen(form));
  if (!asset || engine.qtyNow()[asset.id] || hasMinuteCandles(asset)) return false;
  return T('Этого актива нет в портфеле: движение считается с момента, когда оповещение создано.');
}

function jump(form: RuleForm): MarkupPart {
  const { draft, own: storedRule } = form;
  const { target } = draft;
  const minutes = [...new Set([...WINDOWS, storedRule?.window || WINDOWS[0]])].toSorted((a, b) => a - b);
  const windows = minutes.map((window) => [window, windowLabel(window)] as const);
  const explanation = T(
    'Срабатывает, когда значение за выбранное время выросло от минимума или упало от максимума на порог и больше.',
  );
  return [
    labelled(T('Что отслеживать'), seg(JUMP_TARGETS(), target, 'target')),
    html`<div class="alert-slot">${target === 'asset' && assetField(form)}${target === 'index' && indexField(form)}</div>`,
    labelled(T('За время'), chips(windows, draft.window, 'window')),
    threshold(form, target === 'fx' ? '2' : target === 'portfolio' ? '3' : '5'),
    html`<div class="alert-slot">${moveNow(form)}</div>`,
    html`<p class="hint">${explanation} ${describeBackgroundAlerts(byTheJob(draft))} ${beginsNow(form)}</p>`,
  ];
}

const OWN_FIELDS: ReadonlyMap<string, (form: RuleForm) => MarkupPart> = new Map(
  Object.entries({
    jump,
    price: (form) => [assetField(form), bound(form)],
    assetDay: (form) => [assetField(form), threshold(form, '3')],
    value: bound,
    pnlDay: (form) => threshold(form, '3'),
    plan: ({ value }) => numberField(value, T('Порог отклонения, п.п.'), { placeholder: '5' }),
    summary: ({ fields, draft }) => fields.text('time', T('Время'), draft.time, '', html`type="time"`),
  } satisfies Record<(typeof TYPES)[number], (form: RuleForm) => MarkupPart>),
);

/** Lets the user choose between an alert that fires once and a repeating one. */
export function repeatField(
  repeat: StoredAlertRule['repeat'],
  repeatingOption: 'each' | 'daily',
  note?: MarkupPart,
): Markup {
  const second = repeatingOption === 'each' ? T('Каждый раз') : T('Раз в день');
  return labelled(
    T('Повтор'),
    seg(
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

export function ruleFields(form: RuleForm): Markup {
  const { type, repeat } = form.draft;
  const types = chips(
    TYPES.map((one) => [one, typeName(one)]),
    type,
    'type',
  );
  const again =
    type === 'jump'
      ? repeatField(repeat, 'each', T('«Каждый раз» — не чаще, чем раз за выбранное время.'))
      : type !== 'summary' && repeatField(repeat, 'daily');
  return html`${types}${OWN_FIELDS.get(type)?.(form)}${again}`;
}
