/** Changes as the workspace shows them: coloured by what is written, so that "0,00%" is flat. */
import { html, type Markup } from '../../foundation/text/markup';
import { shownSign, pct } from '../../foundation/text/numbers';
import { signClass } from '../../foundation/helpers';

export function isFigure(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function toneOf(text: string): string {
  return signClass(shownSign(text));
}

/** The classes of a figure in a narrow column: a long one is set closer, so that it needn't be cut. */
export function figureClass(text: string, tone = ''): string {
  return `num ${tone}${text.length > 10 ? ' tight' : ''}`;
}

/** No text while the change is unknown. */
export function changeShown(fraction: number | null | undefined): [text: string, classes: string] {
  const text = isFigure(fraction) ? pct(fraction) : '';
  return [text, `num ${text && toneOf(text)}`];
}

/** The element is there also without a text, for the figure to come into. */
export function changeMark(fraction: number | null | undefined): Markup {
  const [text, classes] = changeShown(fraction);
  return html`<small class="${classes}">${text}</small>`;
}
