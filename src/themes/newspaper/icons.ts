/** The icon of a mood: a folded newspaper with the mood's sign on its front page. */
import { html, type Markup } from '../../foundation/text/markup';

const SIGNS = new Map([
  ['gold', html`<path fill="currentColor" stroke-width="1" d="M7 13V8.5l2 2 1.5-3 1.5 3 2-2V13z"/><path d="M7 16h7"/>`],
  ['sun', html`<path d="M10.5 16V8m-3 3 3-3 3 3"/>`],
  ['rain', html`<path d="M10.5 8v8m-3-3 3 3 3-3"/>`],
  ['storm', html`<path d="M10.5 7.5V13m0 3.2v.1"/>`],
]);
const LINES = html`<path d="M7 8.5h7M7 12h7m-7 3.5h4"/>`;

export function renderNewspaperIcon(mood: string): Markup {
  return html`<svg class="wx-ic ws-ic ${mood}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
    <path d="M19 20H5.5a2 2 0 0 1-2-2V4h14v14.5a1.5 1.5 0 0 0 3 0V8h-3"/>${SIGNS.get(mood) ?? LINES}</svg>`;
}
