/** Headings and buttons that several steps of the setup have in common. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';

export function renderSetupStepHeading(title: string, text?: string): Markup {
  return html`<h2 class="title">${title}</h2>${text && html`<p class="setup-text">${text}</p>`}`;
}

export function renderSetupStepButton(action: string, label: MarkupPart, className = ''): Markup {
  return html`<button type="button" class="btn ${className}" data-do="${action}">${label}</button>`;
}

export function renderBackAndNextButtons(nextLabel: string): Markup {
  return html`<div class="setup-ways">${renderSetupStepButton('previous', T('Назад'))}${renderSetupStepButton('next', nextLabel, 'primary')}</div>`;
}

export function renderBackButton(): Markup {
  return renderSetupStepButton('previous', html`${icon('back')}${T('Назад')}`);
}
