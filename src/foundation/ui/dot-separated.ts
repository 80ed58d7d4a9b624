/** Lists of short texts with a dot between them, which disappears where the line breaks. */
import { html, type Markup, type MarkupPart } from '../text/markup';
import './dot-separated.css';

const wrapItem = (item: MarkupPart): Markup => html`<span>${item}</span>`;

/** Adds a separator to every item but the last. Texts that contain " · " are split into several items. */
function addSeparators(items: readonly MarkupPart[], render: (item: MarkupPart) => MarkupPart): MarkupPart[] {
  return items
    .flatMap((item): readonly MarkupPart[] => (typeof item === 'string' ? item.split(' · ') : [item]))
    .filter((item) => item !== '' && item != null && item !== false)
    .map((item, i, { length }) => [render(item), i < length - 1 && html`<i class="dot"> ·</i>`]);
}

const addSpaces = (items: readonly MarkupPart[]): Markup =>
  html`${items.map((item, i) => [i > 0 && html`<i class="dot-gap"> </i>`, item])}`;

/** Renders the items with dots between them, as continuous text in which a line may also break inside an item. */
export function renderDotSeparatedText(items: readonly MarkupPart[]): Markup {
  return addSpaces(addSeparators(items, (item) => item));
}

/** Renders short items as a list in which lines break only between items. */
export function renderDotSeparatedUnbreakableItems(items: readonly MarkupPart[]): Markup {
  return html`<span class="facts">${addSpaces(addSeparators(items, wrapItem).map(wrapItem))}</span>`;
}
