/**
 * The markup of a drawing's settings with its four tabs. Most fields have the name of the property that they change.
 * The time and the price of the first point are named "t0" and "v0", those of the second "t1" and "v1".
 */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/pictures/icon';
import { html, type Markup } from '../../../foundation/text/markup';
import { DAY, HOUR, MINUTE, WEEK } from '../../../foundation/time/durations';
import { renderToggleSwitch } from '../../../foundation/ui/choices';
import type { TimePricePoint } from '../geometry/coordinates';
import { MONTH_TIMEFRAME } from '../store/drawing-store';
import { type Drawing, getDrawingEnds, MAX_DRAWING_TEXT_LENGTH, getChannelPriceOffset } from '../tools/drawing';
import { getDrawingStyle, TEXT_SIZE_RANGE } from '../tools/drawing-style';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import {
  getDashOptions,
  renderOpacitySlider,
  type StyleOption,
  renderColorPalette,
  getLineWidthOptions,
} from './style-fields';
import { renderPriceField } from './price-field';

/** The timeframes that the user can choose as limits of a drawing's visibility. */
const TIMEFRAME_OPTIONS: readonly StyleOption[] = [
  [MINUTE, '1m'],
  [5 * MINUTE, '5m'],
  [15 * MINUTE, '15m'],
  [30 * MINUTE, '30m'],
  [HOUR, '1h'],
  [4 * HOUR, '4h'],
  [DAY, '1D'],
  [WEEK, '1W'],
  [MONTH_TIMEFRAME, '1M'],
];

/** Returns the points whose times and prices can be edited, in the order of their fields. */
export function getEditablePoints(drawing: Drawing): TimePricePoint[] {
  const { pts } = DRAWING_TOOLS[drawing.type];
  return pts === 'path' ? (drawing.pts ?? []) : getDrawingEnds(drawing).slice(0, pts);
}

function renderSelect(
  name: string,
  label: string,
  options: readonly StyleOption[],
  selected: number | undefined,
): Markup {
  const items = options.map(
    ([value, text]) => html`<option value="${value}" ${value === selected && 'selected'}>${text}</option>`,
  );
  return html`<label class="field"><span class="field-l">${label}</span>
    <span class="in"><select name="${name}">${items}</select>${icon('chevD')}</span></label>`;
}

function renderSwitch(name: string, label: string, isOn: boolean): Markup {
  return html`<label class="set"><span>${label}</span>${renderToggleSwitch(isOn, `cd-${name}`, label)}</label>`;
}

function renderStylePanel(drawing: Drawing): Markup {
  const { color, opacity, w, dash } = getDrawingStyle(drawing);
  return html`<div class="field"><span class="field-l">${T('Цвет')}</span>${renderColorPalette('color', color)}</div>
    ${renderOpacitySlider(opacity)}
    <div class="cd-pair">
      ${renderSelect('w', T('Толщина линии'), getLineWidthOptions(), w)}
      ${renderSelect('dash', T('Вид линии'), getDashOptions(), dash)}
    </div>`;
}

function renderTextPanel(drawing: Drawing): Markup {
  const { textColor, textSize } = getDrawingStyle(drawing);
  const { least, most } = TEXT_SIZE_RANGE;
  return html`<label class="field"><span class="field-l">${T('Подпись')}</span>
      <span class="in"><input name="text" autocomplete="off" maxlength="${MAX_DRAWING_TEXT_LENGTH}" ${drawing.type === 'text' && 'required'} value="${drawing.text}"></span></label>
    <div class="field"><span class="field-l">${T('Цвет текста')}</span>${renderColorPalette('textColor', textColor)}</div>
    <label class="field"><span class="field-l">${T('Размер текста')}</span>
      <span class="in"><input class="num" type="number" name="textSize" required min="${least}" max="${most}" step="1" value="${Math.round(textSize)}"><span class="unit">px</span></span></label>`;
}

function renderTimeField(name: string, t: number): Markup {
  return html`<label class="field"><span class="field-l">${T('Время (UTC)')}</span>
    <span class="in"><input type="datetime-local" name="${name}" step="1" required max="9999-12-31T23:59:59" value="${new Date(t).toISOString().slice(0, 19)}">${icon('calendar')}</span></label>`;
}

function renderPointsPanel(drawing: Drawing, isLocked: boolean): Markup {
  const { ignoredCoordinate, pts } = DRAWING_TOOLS[drawing.type];
  const group = ({ t, v }: TimePricePoint, at: number): Markup =>
    html`<div class="cd-point" role="group" aria-label="#${at + 1}"><b class="num">#${at + 1}</b>
      ${ignoredCoordinate !== 'v' && renderPriceField(`v${at}`, T('Цена'), v)}${ignoredCoordinate !== 't' && renderTimeField(`t${at}`, t)}</div>`;
  return html`${isLocked && html`<p class="warnbox">${icon('lock')}${T('Разблокируйте рисунок, чтобы изменить координаты')}</p>`}
    <fieldset ${isLocked && 'disabled'}>
      ${getEditablePoints(drawing).map(group)}
      ${pts === 3 && renderPriceField('off', T('Ширина канала (цена)'), getChannelPriceOffset(drawing))}
    </fieldset>`;
}

function renderVisibilityPanel({ minTf, maxTf, showText }: Drawing): Markup {
  const bounds: StyleOption[] = [[0, T('Без ограничения')], ...TIMEFRAME_OPTIONS];
  return html`<p class="sub">${T('Показывать на таймфреймах')}</p>
    <div class="cd-pair">${renderSelect('minTf', T('От'), bounds, minTf)}${renderSelect('maxTf', T('До'), bounds, maxTf)}</div>
    ${renderSwitch('show-text', T('Показывать подпись'), showText !== false)}`;
}

/** Renders the settings of a drawing. `hasAlert` is null for a drawing that can't have an alert. */
export function renderDrawingSettings(drawing: Drawing, isLocked: boolean, hasAlert: boolean | null): Markup {
  const tabs = [
    [T('Стиль'), renderStylePanel(drawing)],
    [T('Текст'), renderTextPanel(drawing)],
    [T('Координаты'), renderPointsPanel(drawing, isLocked)],
    [T('Видимость'), renderVisibilityPanel(drawing)],
  ] as const;
  const heads = tabs.map(([name]) => html`<button type="button" role="tab">${name}</button>`);
  const panels = tabs.map(
    ([name, body]) => html`<div class="cd-panel" role="tabpanel" aria-label="${name}">${body}</div>`,
  );
  return html`<div class="seg full" role="tablist">${heads}</div>
    <div class="cd-panels">${panels}</div>
    ${hasAlert !== null && renderSwitch('alert', T('Оповещение при пересечении цены'), hasAlert)}
    <p class="form-error cd-error" role="alert" hidden></p>`;
}
