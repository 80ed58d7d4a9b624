/** Facts side by side: the dot between two of them is there only while both are on one line. */
import { html, type Markup, type MarkupPart } from '../text/markup';
import './dot-separated.css';

const whole = (fact: MarkupPart): Markup => html`<span>${fact}</span>`;

/** Each with its sign, but the last. A text may bring several facts, with dots of its own. */
function signed(list: readonly MarkupPart[], drawn: (fact: MarkupPart) => MarkupPart): MarkupPart[] {
  return list
    .flatMap((fact): readonly MarkupPart[] => (typeof fact === 'string' ? fact.split(' · ') : [fact]))
    .filter((fact) => fact !== '' && fact != null && fact !== false)
    .map((fact, i, { length }) => [drawn(fact), i < length - 1 && html`<i class="dot"> ·</i>`]);
}

const spaced = (list: readonly MarkupPart[]): Markup =>
  html`${list.map((fact, i) => [i > 0 && html`<i class="dot-gap"> </i>`, fact])}`;

/** They flow on like a sentence. */
export function renderDotSeparatedText(list: readonly MarkupPart[]): Markup {
  return spaced(signed(list, (fact) => fact));
}

/** Short ones: each goes to the next line as a whole. */
export function renderDotSeparatedList(list: readonly MarkupPart[]): Markup {
  return html`<span class="facts">${spaced(signed(list, whole).map(whole))}</span>`;
}
