/** Changes as the workspace shows them: coloured by what is written, so that "0,00%" is flat. */
import { html, type Markup } from '../../foundation/text/markup';
import { shownSign } from '../../foundation/text/numbers';
import { util } from '../../foundation/util';

export function isFigure(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function toneOf(text: string): string {
  return util.signClass(shownSign(text));
}

/** The classes of a figure in a narrow column: a long one is set closer, so that it needn't be cut. */
export function figureClass(text: string, tone = ''): string {
  return `num ${tone}${text.length > 10 ? ' tight' : ''}`;
}

/** An empty mark while the change is unknown: the element is there for the figure to come into. */
export function changeMark(fraction: number | null | undefined): Markup {
  const text = isFigure(fraction) ? util.pct(fraction) : '';
  return html`<small class="num ${text && toneOf(text)}">${text}</small>`;
}
