/** The form with the parameters of one indicator: its markup, and reading what the user has entered. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/pictures/icon';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import { parseTypedNumber, localizeDecimalMark } from '../../../foundation/text/parse-number';
import type { SettingsRecord } from '../../model/chart-settings';
import { getParameterRules, type StudyDefinition } from '../catalogue';
import type { StudyColorRole } from '../study-palette';
import {
  findParametersInWrongOrder,
  type NumberRule,
  PARAMETER_RULES,
  type ParameterRule,
  parseStudyParameter,
  LINE_WIDTH_RULE,
} from '../parameter-rules';
import { getStudyParams } from '../study-params';
import { getStudyDescription } from './study-descriptions';

/**
 * Maps a colour role to the label of its field. Roles that are left out get no field in the form.
 */
type ColourFields = Partial<Record<StudyColorRole, string>>;

const MAIN_COLOUR_LABEL = { color: 'Основная линия' };
const LEVEL_COLOUR_LABELS = { hiColor: 'Подсветка выше верхнего уровня', loColor: 'Подсветка ниже нижнего уровня' };
const UP_DOWN_COLOUR_LABELS = { upColor: 'Рост / покупки', downColor: 'Падение / продажи' };

/**
 * The colour fields of indicators, by the indicator's id. An indicator that is missing here has a single colour field,
 * for its main line.
 */
const COLOUR_FIELDS: Readonly<Record<string, ColourFields>> = {
  rsi: { ...MAIN_COLOUR_LABEL, ...LEVEL_COLOUR_LABELS, signalColor: 'Скользящая средняя' },
  macd: { ...MAIN_COLOUR_LABEL, ...UP_DOWN_COLOUR_LABELS, signalColor: 'Сигнальная линия' },
  stoch: { ...MAIN_COLOUR_LABEL, ...LEVEL_COLOUR_LABELS, signalColor: 'Сигнальная линия' },
  volume: { color: 'Скользящая средняя', ...UP_DOWN_COLOUR_LABELS },
  bigtrades: { upColor: 'Покупки', downColor: 'Продажи' },
  liqheat: {},
  liqmap: { color: 'Цвет в списке', upColor: 'Ликвидации шортов', downColor: 'Ликвидации лонгов' },
};

/**
 * Builds the field for one parameter according to the kind of its rule. The name becomes the key
 * in the patch when the form is read, so it must be the parameter's own key.
 */
function renderControl(name: string, rule: ParameterRule, value: unknown): Markup {
  const label = T(rule.label);
  if (rule.kind === 'switch')
    return html`<label class="chk-row"><input type="checkbox" name="${name}" ${value === true && 'checked'}><span>${label}</span></label>`;
  const field = (input: Markup): Markup =>
    html`<label class="field"><span class="field-l">${label}</span><span class="in">${input}</span></label>`;
  // This is a text field, so the browser checks no range here; readAmountField does that when the
  // form is read.
  if (rule.kind === 'number' && rule.isAmount)
    return field(
      html`<input class="num" inputmode="decimal" autocomplete="off" name="${name}" value="${localizeDecimalMark(String(value))}" required>`,
    );
  // The browser checks these limits, and reading the form relies on its verdict. Steps count from
  // the minimum: with a minimum of 0.1 and a step of 0.1, the field accepts 0.2 but not 0.25,
  // although parseStudyParameter alone would accept both.
  if (rule.kind === 'number')
    return field(
      html`<input class="num" type="number" inputmode="decimal" name="${name}" min="${rule.min}" max="${rule.max}" step="${rule.step}" value="${String(value)}" required>`,
    );
  const options = rule.options.map(
    ([option, text]) => html`<option value="${option}" ${option === value && 'selected'}>${T(text)}</option>`,
  );
  return field(html`<select name="${name}">${options}</select>${icon('chevD')}`);
}

/**
 * The input's name and the button's data-theme-colour hold the same role, which lets the settings
 * sheet find the colour input that belongs to a clicked button.
 */
function renderColourField(role: string, label: string, colour: string): Markup {
  return html`<div class="cki-colour"><label><input type="color" name="${role}" value="${colour}"><span>${T(label)}</span></label>
    <button type="button" class="mini" data-theme-colour="${role}" title="${T('Использовать цвет темы')}">${T('По теме')}</button></div>`;
}

export function renderStudySettings(entry: StudyDefinition): Markup {
  const params = getStudyParams(entry.id);
  // Called twice, once for the switches and once for all other parameters, because the two groups
  // stand in separate blocks. Within each block the order of the rules is kept.
  const controls = (switches: boolean): Markup[] =>
    getParameterRules(entry)
      .filter(([, rule]) => (rule.kind === 'switch') === switches)
      .map(([key, rule]) => renderControl(key, rule, params[key]));
  // An empty entry, as for liqheat, isn't replaced by the fallback and so gives no colour fields.
  // Only an id without an entry gets the main line's field.
  const colours = Object.entries(COLOUR_FIELDS[entry.id] ?? MAIN_COLOUR_LABEL).map(([role, label]) =>
    renderColourField(role, label, params[role as StudyColorRole]),
  );
  const width = renderControl('width', LINE_WIDTH_RULE, params.width);
  return html`<form class="cki-form">
    <div class="cki-fields">${controls(false)}</div>
    <div class="cki-checks">${controls(true)}</div>
    <div class="cki-look"><div>${colours}</div>${width}</div>
    <p class="cki-about">${getStudyDescription(entry.id)}</p>
    <p class="form-error cki-error" role="alert"></p></form>`;
}

export interface StudySettingsInput {
  /** The valid parameters. Invalid ones are left out, so that their stored values stay. */
  patch: SettingsRecord;
  /**
   * True if two values that belong together are in the wrong order. Both are then missing from the
   * patch.
   */
  hasDisorderedPair: boolean;
}

/** Reads an amount. For invalid text it returns undefined and sets the field's error message to the allowed range. */
function readAmountField(field: HTMLInputElement, rule: NumberRule): unknown {
  const value = parseStudyParameter(rule, parseTypedNumber(field.value));
  const range = T('от {a} до {b}', { a: formatNumber(rule.min, 0), b: formatNumber(rule.max, 0) });
  // The empty string clears an earlier error. Without it the field would stay invalid after the
  // user has corrected the amount.
  field.setCustomValidity(value === undefined ? range : '');
  return value;
}

/** Reads the form without its colours, because only the colours that the user has changed are stored. */
export function readStudySettingsExceptColours(form: HTMLFormElement): StudySettingsInput {
  const patch: SettingsRecord = {};
  // The order of the checks matters: a number field with invalid content fails its own check and,
  // like a colour input, matches no later branch, so it adds nothing to the patch.
  for (const field of form.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')) {
    if (field instanceof HTMLSelectElement) patch[field.name] = field.value;
    else if (field.type === 'checkbox') patch[field.name] = field.checked;
    else if (field.type === 'number' && field.validity.valid) patch[field.name] = field.valueAsNumber;
    else if (field.name === 'min') {
      // The field for "min" is the one built as text, since it has the only amount rule; that is
      // why it is recognised by name and not by type.
      const sum = readAmountField(field, PARAMETER_RULES.min);
      if (sum !== undefined) patch['min'] = sum;
    }
  }
  // Equal values count as wrong too: a fast period of 26 with a slow one of 26 is reported, while
  // 12 with 26 passes.
  const pair = findParametersInWrongOrder(patch);
  // Both values go, because nothing tells which of the two the user meant to change.
  for (const key of pair) delete patch[key];
  return { patch, hasDisorderedPair: pair.length > 0 };
}
