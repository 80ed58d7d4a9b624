import { app } from '../app/app';
import { html, type Markup } from '../foundation/text/markup';
import './app-header.css';

/**
 * Renders the app's logo and name with a few lines of text. Callers that redraw often pass the same `logo` each time,
 * because `app.logo()` returns different markup at every call and the page would have to replace the picture.
 */
export function renderAppLogoAndName(title: string, lines: readonly (string | false)[], logo = app.logo()): Markup {
  const under = lines.map((line) => line && html`<small>${line}</small>`);
  return html`<div class="app-head">${logo}<div class="stretch"><b class="title">${title}</b>${under}</div></div>`;
}
