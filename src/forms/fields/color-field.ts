import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { sanitizeColor } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';

/** The names of the colours for screen readers. */
const COLOR_NAMES: Readonly<Record<(typeof engine.PALETTE)[number], string>> = {
  '#2F80FF': 'Синий',
  '#F7931A': 'Оранжевый',
  '#7B61FF': 'Фиолетовый',
  '#26A17B': 'Зелёный',
  '#D4AF37': 'Золотистый',
  '#E2462B': 'Красный',
  '#00C2FF': 'Голубой',
  '#A66CFF': 'Сиреневый',
  '#FF5FA2': 'Розовый',
  '#5AD8A6': 'Мятный',
  '#F6BD16': 'Жёлтый',
  '#9AA9C7': 'Серый',
};
const nameByColor = new Map<string, string>(Object.entries(COLOR_NAMES));

/**
 * Renders a button for each colour of the palette, and one for `customColor`. Each button has the attribute
 * `data-color`.
 */
export function renderColorField(selectedColor: string | undefined, customColor?: string): Markup {
  const swatches = [...new Set<string>([...engine.PALETTE, ...(customColor ? [customColor] : [])])].map(
    (color) =>
      html`<button type="button" style="--c:${sanitizeColor(color)}" data-color="${color}" aria-label="${T(nameByColor.get(color) ?? 'Свой цвет')}" aria-pressed="${String(color === selectedColor)}"></button>`,
  );
  return html`<div class="field"><div class="field-l">${T('Цвет')}</div><div class="colors" role="group" aria-label="${T('Цвет')}">${swatches}</div></div>`;
}
