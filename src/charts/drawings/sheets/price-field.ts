/**
 * Renders a text field for a price, which accepts a decimal comma and a decimal point. A browser's number field would
 * reject one of them.
 */
import { html, type Markup } from '../../../foundation/text/markup';
import { localizeDecimalMark } from '../../../foundation/text/parse-number';
import { roundPrice } from '../../model/short-numbers';

export function renderPriceField(fieldName: string, label: string, price: number): Markup {
  const digits = roundPrice(price).toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 });
  return html`<label class="field"><span class="field-l">${label}</span>
    <span class="in"><input class="num" name="${fieldName}" inputmode="decimal" autocomplete="off" required value="${localizeDecimalMark(digits)}"></span></label>`;
}
