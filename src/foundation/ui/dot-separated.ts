/** Lists of short texts with a dot between them, which disappears where the line breaks. */
import { html, type Markup, type MarkupPart } from '../text/markup';
import './dot-separated.css';

const whole = (fact: MarkupPart): Markup => html`<span>${fact}</span>`;

/** Adds a separator to every item but the last. Texts that contain " · " are split into several items. */
function signed(list: readonly MarkupPart[], drawn: (fact: MarkupPart) => MarkupPart): MarkupPart[] {
  return list
    .flatMap((fact): readonly MarkupPart[] => (typeof fact === 'string' ? fact.split(' · ') : [fact]))
    .filter((fact) => fact !== '' && fact != null && fact !== false)
    .map((fact, i, { length }) => [drawn(fact), i < length - 1 && html`<i class="dot"> ·</i>`]);
}

const spaced = (list: readonly MarkupPart[]): Markup =>
  html`${list.map((fact, i) => [i > 0 && html`<i class="dot-gap"> </i>`, fact])}`;

/** Renders the items as continuous text, which may break anywhere. */
export function renderDotSeparatedText(list: readonly MarkupPart[]): Markup {
  return spaced(signed(list, (fact) => fact));
}

/** Renders short items, which wrap to the next line as a whole. */
export function renderDotSeparatedList(list: readonly MarkupPart[]): Markup {
  return html`<span class="facts">${spaced(signed(list, whole).map(whole))}</span>`;
}
