/** The services whose accounts can be used to sign in, such as Google, and the buttons for them. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { OAuthProviders } from '../client/server-features';

// Not translated: a Cyrillic letter used as a logo.
const YANDEX_MARK = 'Я';

export const OAUTH_PROVIDERS: readonly (readonly [id: string, name: string, mark: string])[] = [
  ['google', 'Google', 'G'],
  ['yandex', 'Яндекс ID', YANDEX_MARK],
  ['mailru', 'Mail.ru', '@'],
];

export function getOAuthProviderName(provider: string): string {
  const name = OAUTH_PROVIDERS.find(([id]) => id === provider)?.[1];
  return name ? T(name) : provider;
}

export function renderOAuthButtons(providers: OAuthProviders | null | undefined): Markup {
  const buttons = OAUTH_PROVIDERS.filter(([id]) => providers?.[id]).map(
    ([id, name, mark]) =>
      html`<button type="button" class="btn" data-au="provider" data-provider="${id}" aria-label="${T('Войти через {p}', { p: T(name) })}"><i>${mark}</i><span class="ell">${T(name)}</span></button>`,
  );
  if (buttons.length === 0) return html``;
  return html`<div class="field"><span class="field-l">${T('Быстрый вход')}</span><div class="au-quick">${buttons}</div></div>
    <p class="au-or hint">${T('или по почте и паролю')}</p>`;
}
