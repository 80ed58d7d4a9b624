import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { realColor } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';

/** The palette, and after it a colour of the record's own. Each button carries `data-color`. */
export function colorField(chosen: string | undefined, own?: string): Markup {
  const swatches = [...new Set<string>([...engine.PALETTE, ...(own ? [own] : [])])].map(
    (color) =>
      html`<button type="button" style="--c:${realColor(color)}" data-color="${color}" aria-label="${color}" aria-pressed="${String(color === chosen)}"></button>`,
  );
  return html`<div class="field"><div class="field-l">${T('Цвет')}</div><div class="colors" role="group" aria-label="${T('Цвет')}">${swatches}</div></div>`;
}
