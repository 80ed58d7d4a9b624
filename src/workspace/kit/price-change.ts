/** Formats price changes and chooses their colour. The rounded text decides about the colour, so "0.00%" has none. */
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, formatPercent } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';
import { isFiniteNumber } from '../../foundation/type-guards';

export function getChangeCssClass(changeText: string): string {
  return getSignClass(getFormattedNumberSign(changeText));
}

/**
 * Returns the CSS classes of a number in a narrow column. Long numbers get narrower letter spacing, so that they aren't
 * cut off.
 */
export function getNumberCellCssClass(numberText: string, changeClass = ''): string {
  return `num ${changeClass}${numberText.length > 10 ? ' tight' : ''}`;
}

/** Returns the text and CSS classes of a change. The text is empty while the change is unknown. */
export function formatPercentChange(fraction: number | null | undefined): [text: string, classes: string] {
  const text = isFiniteNumber(fraction) ? formatPercent(fraction) : '';
  return [text, `num ${text && getChangeCssClass(text)}`];
}

/** Renders a price change in percent. If the change is unknown, the element is empty. */
export function renderPercentChange(fraction: number | null | undefined): Markup {
  const [text, classes] = formatPercentChange(fraction);
  return html`<small class="${classes}">${text}</small>`;
}
