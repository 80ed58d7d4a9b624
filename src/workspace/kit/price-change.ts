/** Formats price changes and chooses their colour. The rounded text decides about the colour, so "0.00%" has none. */
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, pct } from '../../foundation/text/numbers';
import { signClass } from '../../foundation/helpers';

export function isFiniteValue(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function getChangeClass(changeText: string): string {
  return signClass(getFormattedNumberSign(changeText));
}

/**
 * Returns the CSS classes of a number in a narrow column. Long numbers get narrower letter spacing, so that they aren't
 * cut off.
 */
export function getNumberCellClass(numberText: string, changeClass = ''): string {
  return `num ${changeClass}${numberText.length > 10 ? ' tight' : ''}`;
}

/** Returns the text and CSS classes of a change. The text is empty while the change is unknown. */
export function formatChange(fraction: number | null | undefined): [text: string, classes: string] {
  const text = isFiniteValue(fraction) ? pct(fraction) : '';
  return [text, `num ${text && getChangeClass(text)}`];
}

/** Renders a change. The element exists even without a text, because the value is written into it later. */
export function renderChange(fraction: number | null | undefined): Markup {
  const [text, classes] = formatChange(fraction);
  return html`<small class="${classes}">${text}</small>`;
}
