import { app } from '../app/app';
import { html, type Markup } from '../foundation/text/markup';
import './head.css';

/** The logo beside the app's name and a line or two. `logo` is passed by whoever draws it again and again. */
export function renderAppHeader(name: string, lines: readonly (string | false)[], logo = app.logo()): Markup {
  const under = lines.map((line) => line && html`<small>${line}</small>`);
  return html`<div class="app-head">${logo}<div class="stretch"><b class="title">${name}</b>${under}</div></div>`;
}
