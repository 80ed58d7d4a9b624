/** What several steps of the set-up are made of. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type Part } from '../../foundation/text/markup';

export function heading(title: string, text?: string): Markup {
  return html`<h2 class="title">${title}</h2>${text && html`<p class="setup-text">${text}</p>`}`;
}

export function button(action: string, label: Part, cls = ''): Markup {
  return html`<button type="button" class="btn ${cls}" data-do="${action}">${label}</button>`;
}

export function backAndOn(on: string): Markup {
  return html`<div class="setup-ways">${button('previous', T('Назад'))}${button('next', on, 'primary')}</div>`;
}

export function wayBack(): Markup {
  return button('previous', html`${icon('back')}${T('Назад')}`);
}
