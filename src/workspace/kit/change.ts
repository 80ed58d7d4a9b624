/** Changes as the workspace shows them: coloured by what is written, so that "0,00%" is flat. */
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, pct } from '../../foundation/text/numbers';
import { signClass } from '../../foundation/helpers';

export function isFiniteValue(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function getChangeClass(text: string): string {
  return signClass(getFormattedNumberSign(text));
}

/** The classes of a figure in a narrow column: a long one is set closer, so that it needn't be cut. */
export function getFigureClass(text: string, tone = ''): string {
  return `num ${tone}${text.length > 10 ? ' tight' : ''}`;
}

/** No text while the change is unknown. */
export function formatChange(fraction: number | null | undefined): [text: string, classes: string] {
  const text = isFiniteValue(fraction) ? pct(fraction) : '';
  return [text, `num ${text && getChangeClass(text)}`];
}

/** The element is there also without a text, for the figure to come into. */
export function renderChange(fraction: number | null | undefined): Markup {
  const [text, classes] = formatChange(fraction);
  return html`<small class="${classes}">${text}</small>`;
}
