/** A price to be typed, in either way of writing numbers: a browser's own number field drops the comma that it doesn't expect. */
import { html, type Markup } from '../../../foundation/text/markup';
import { localizeDecimalMark } from '../../../foundation/text/parse-number';
import { roundPrice } from '../../model/short-numbers';

export function renderPriceField(name: string, label: string, price: number): Markup {
  const digits = roundPrice(price).toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 });
  return html`<label class="field"><span class="field-l">${label}</span>
    <span class="in"><input class="num" name="${name}" inputmode="decimal" autocomplete="off" required value="${localizeDecimalMark(digits)}"></span></label>`;
}
