/** Placeholders for a list or chart that has no data or is still loading. */
import { icon } from '../pictures/icon';
import { html, type Markup, type MarkupPart } from '../text/markup';
import './empty-state.css';

interface EmptyStateContent {
  title?: string;
  text?: string | false;
  /** Content below the text, such as a button or an explanation. */
  more?: MarkupPart;
}

export function renderEmptyState(iconName: string, { title, text, more }: EmptyStateContent): Markup {
  return html`<div class="empty">${icon(iconName)}${title && html`<h3>${title}</h3>`}${text && html`<p>${text}</p>`}${more}</div>`;
}

export function renderLoadingState(text: string): Markup {
  return html`<div class="empty"><i class="spinner"></i><p>${text}</p></div>`;
}
