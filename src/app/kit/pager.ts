/** Renders the buttons with which the user changes the page of a long list. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

/**
 * The page numbers to show, counted from 0: the first, the last if it is known, and the current one with its
 * neighbours. Null stands for a gap.
 */
function listPageNumbers(current: number, count: number, isLastPageUnknown: boolean): (number | null)[] {
  const from = Math.max(0, current - 1);
  const to = Math.min(count - 1, current + 1);
  const before = from === 0 ? [] : from === 1 ? [0] : [0, null];
  const end = to === count - 2 ? [count - 1] : [null, count - 1];
  const after = to === count - 1 ? [] : isLastPageUnknown ? [null] : end;
  return [...before, ...Array.from({ length: to - from + 1 }, (_, i) => from + i), ...after];
}

/**
 * Buttons for the pages of a list, which are counted from 0. Each button has its page in the data attribute with the
 * given name. `endless`: the last page isn't known.
 */
export function renderPageButtons(
  pageIndex: number,
  pageCount: number,
  dataAttribute: string,
  { next = T('Дальше'), endless: isLastPageUnknown = false } = {},
): Markup {
  const step = (to: number, name: string, label: string): Markup =>
    html`<button type="button" data-${dataAttribute}="${to}" aria-label="${label}" ${(to < 0 || to >= pageCount) && html`disabled`}>${icon(name)}</button>`;
  const numbers = listPageNumbers(pageIndex, pageCount, isLastPageUnknown).map((i) =>
    i === null
      ? html`<span>…</span>`
      : html`<button type="button" data-${dataAttribute}="${i}" ${i === pageIndex && html`class="on" aria-current="page"`}>${i + 1}</button>`,
  );
  return html`<nav class="pager">${step(pageIndex - 1, 'chevL', T('Назад'))}${numbers}${step(pageIndex + 1, 'chevR', next)}</nav>`;
}

/** Page buttons with the text "1–20 of 95" below them; empty for a single page. */
export function renderPagination(page: number, pages: number, items: number, perPage: number, attr = 'page'): Markup {
  if (pages <= 1) return html``;
  const a = page * perPage + 1;
  const b = Math.min(items, page * perPage + perPage);
  return html`<div class="pages">${renderPageButtons(page, pages, attr)}
    <p class="hint num">${T('{a}–{b} из {n}', { a, b, n: items })}</p></div>`;
}
