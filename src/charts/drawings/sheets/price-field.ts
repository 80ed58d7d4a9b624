/** A price to be typed, in either way of writing numbers: a browser's own number field drops the comma that it doesn't expect. */
import { html, type Markup } from '../../../foundation/text/markup';
import { withOwnMark } from '../../../foundation/text/typed-numbers';
import { roundPrice } from '../../model/short-numbers';

export function priceField(name: string, label: string, price: number): Markup {
  const digits = roundPrice(price).toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 });
  return html`<label class="field"><span class="field-l">${label}</span>
    <span class="in"><input class="num" name="${name}" inputmode="decimal" autocomplete="off" required value="${withOwnMark(digits)}"></span></label>`;
}
