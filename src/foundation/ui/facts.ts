/** Short facts side by side: the dot between two of them is there only while both are on one line. */
import { html, type Markup, type Part } from '../text/markup';
import './facts.css';

export function facts(list: readonly Part[]): Markup {
  const told = list.filter((fact) => fact !== '' && fact != null && fact !== false);
  return html`<span class="facts">${told.map((fact, i) => html`${i > 0 && ' '}<span>${i > 0 && html`<i>· </i>`}${fact}</span>`)}</span>`;
}
