/**
 * The fields for a drawing's colour, line and opacity, used by the toolbar of the selected drawing and the settings
 * sheet.
 */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { $, $$, setText } from '../../../foundation/ui/elements';
import { DRAWING_COLORS, LINE_WIDTHS } from '../tools/drawing-style';

export type StyleOption = readonly [value: number, label: string];

export function getLineWidthOptions(): StyleOption[] {
  return LINE_WIDTHS.map((width) => [width, `${width} px`]);
}

export function getDashOptions(): StyleOption[] {
  return [T('Сплошная'), T('Штрих'), T('Точки')].map((label, dash) => [dash, label]);
}

export function renderColorPalette(fieldName: string, selectedColor: string): Markup {
  const swatch = (color: string): Markup => {
    const on = color === selectedColor.toUpperCase();
    return html`<button type="button" class="cd-swatch ${on && 'on'}" data-swatch="${color}" title="${color}" aria-pressed="${String(on)}" style="--swatch:${color}"></button>`;
  };
  return html`<div class="cd-palette">
    <div class="cd-swatches" role="group">${DRAWING_COLORS.map(swatch)}</div>
    <label class="cd-own">${T('Свой цвет')}<input type="color" name="${fieldName}" value="${selectedColor.toLowerCase()}"></label>
  </div>`;
}

export function renderOpacitySlider(opacity: number): Markup {
  const percent = Math.round(opacity * 100);
  return html`<label class="field cd-opacity">
    <span class="field-l">${T('Непрозрачность')}<output class="num">${percent}%</output></span>
    <input type="range" name="opacity" min="0" max="100" step="1" value="${percent}">
  </label>`;
}

/** Updates the display next to an input: the percentage at the opacity slider, or the mark on the selected colour. */
export function updateStyleFieldPreview(input: HTMLInputElement): void {
  const around = input.closest('.cd-palette, .cd-opacity');
  if (!around) return;
  setText($('output', around), `${input.value}%`);
  for (const swatch of $$('[data-swatch]', around)) {
    const on = swatch.dataset['swatch'] === input.value.toUpperCase();
    swatch.classList.toggle('on', on);
    swatch.setAttribute('aria-pressed', String(on));
  }
}
