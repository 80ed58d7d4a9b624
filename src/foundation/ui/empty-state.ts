/** What stands where there is nothing to show yet. */
import { icon } from '../pictures/icon';
import { html, type Markup, type MarkupPart } from '../text/markup';
import './empty-state.css';

interface Words {
  title?: string;
  text?: string | false;
  /** Under the words: usually the button that would fill the place. */
  more?: MarkupPart;
}

export function emptyState(sign: string, { title, text, more }: Words): Markup {
  return html`<div class="empty">${icon(sign)}${title && html`<h3>${title}</h3>`}${text && html`<p>${text}</p>`}${more}</div>`;
}

/** The same place, while its content is on the way. */
export function loadingState(text: string): Markup {
  return html`<div class="empty"><i class="spinner"></i><p>${text}</p></div>`;
}
