/** Markup that several steps of the setup share. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';

export function renderHeading(title: string, text?: string): Markup {
  return html`<h2 class="title">${title}</h2>${text && html`<p class="setup-text">${text}</p>`}`;
}

export function renderStepButton(action: string, label: MarkupPart, className = ''): Markup {
  return html`<button type="button" class="btn ${className}" data-do="${action}">${label}</button>`;
}

export function renderBackAndNext(nextLabel: string): Markup {
  return html`<div class="setup-ways">${renderStepButton('previous', T('Назад'))}${renderStepButton('next', nextLabel, 'primary')}</div>`;
}

export function renderBackButton(): Markup {
  return renderStepButton('previous', html`${icon('back')}${T('Назад')}`);
}
