/** The page that the browser shows after the user has returned from the provider. */
import { html } from '../../src/foundation/text/markup';
import type { Language } from '../requests/kit/client-info';
import type { OAuthFailureCode, OAuthFlow } from './oauth-flow-store';

/**
 * The failure codes are keys here, so an outcome's `failure` selects its text directly. A new
 * failure code doesn't compile until each language has a text for it.
 */
type Texts = Record<OAuthFailureCode | 'expired' | 'title' | 'enter' | 'warning' | 'open', string>;

const TEXTS: Record<Language, Texts> = {
  ru: {
    title: 'Вход в Jovimar',
    enter: 'Вернитесь в приложение и введите этот код:',
    warning: 'Никому его не сообщайте. Если вход начали не вы, просто закройте страницу.',
    open: 'Открыть Jovimar',
    expired: 'Вход устарел — начните его заново в приложении.',
    oauth_denied: 'Вход отменён.',
    oauth_provider: 'Сервис входа не подтвердил вход — попробуйте ещё раз.',
    no_email: 'Сервис входа не передал подтверждённую почту. Войдите по почте и паролю.',
  },
  en: {
    title: 'Sign in to Jovimar',
    enter: 'Go back to the app and enter this code:',
    warning: "Don't share it with anyone. If you didn't begin this sign-in, just close the page.",
    open: 'Open Jovimar',
    expired: 'This sign-in has expired. Begin it again in the app.',
    oauth_denied: 'The sign-in was cancelled.',
    oauth_provider: "The provider didn't confirm the sign-in. Please try again.",
    no_email: 'The provider gave no verified e-mail address. Sign in with your e-mail and password.',
  },
  zh: {
    title: '登录 Jovimar',
    enter: '请返回应用并输入此验证码：',
    warning: '请勿告诉任何人。如果不是您本人发起的登录，请直接关闭此页面。',
    open: '打开 Jovimar',
    expired: '登录已过期，请在应用中重新开始。',
    oauth_denied: '登录已取消。',
    oauth_provider: '登录服务未确认此次登录，请重试。',
    no_email: '登录服务未提供已验证的邮箱。请使用邮箱和密码登录。',
  },
};

/**
 * The policy forbids everything that the page doesn't use, scripts included. Inline styles are
 * needed for `STYLE`, and `data:` images for the empty icon. `no-referrer` keeps the page's
 * address, which contains the provider's code and the state, out of later requests.
 */
export const RETURN_PAGE_HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; img-src data:; style-src 'unsafe-inline'; frame-ancestors 'none'",
  'Referrer-Policy': 'no-referrer',
};

/**
 * `user-select: all` selects the whole code with one click. `CanvasText` and `Canvas` are system
 * colours, so the button follows the light or dark scheme.
 */
const STYLE = html`<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; text-align: center; }
  main { max-width: 24rem; padding: 1.5rem; }
  h1 { font-size: 1.4rem; }
  output { display: block; margin: 1.25rem 0; font: 600 2.5rem ui-monospace, monospace; user-select: all; }
  a { display: block; margin: 1.25rem 0; padding: 0.75rem; border-radius: 0.75rem; text-decoration: none;
      background: CanvasText; color: Canvas; font-weight: 600; }
  small { opacity: 0.7; }
</style>`;

/**
 * Returns the parts of the page that depend on the digits. If the sign-in began in an app, the
 * refresh in `head` opens that app at once, and the button offers the same link in case this
 * doesn't happen. For the web, both are null and the user types the code.
 */
function renderDigits(texts: Texts, flow: OAuthFlow, digits: string) {
  // The link only opens the Android or Windows app. In any other case the browser would show an error instead of the
  // code.
  const link = flow.clientInfo.platform === 'web' ? null : `jovimar://oauth?flow=${flow.id}&code=${digits}`;
  // Grouped for reading, so `12345678` is shown as `1234 5678`. The link above carries the digits
  // without the space, as the server compares them.
  const formattedDigits = `${digits.slice(0, 4)} ${digits.slice(4)}`;
  const button = link && html`<a href="${link}">${texts.open}</a>`;
  return {
    head: link && html`<meta http-equiv="refresh" content="0; url=${link}" />`,
    body: html`<p>${texts.enter}</p><output>${formattedDigits}</output>${button}<small>${texts.warning}</small>`,
  };
}

/**
 * Shows either the digits or a failure text. The caller puts the outcome of the current request
 * into the flow, so a reloaded page can show a failure although the stored flow still holds its
 * digits.
 */
export function renderOAuthReturnPage(language: Language, flow: OAuthFlow | undefined): string {
  const texts = TEXTS[language];
  // An unknown flow and a flow without an outcome are both shown as expired. This value exists
  // only for the page and is never stored as an outcome.
  const outcome = flow?.outcome ?? ({ failure: 'expired' } as const);
  const failure = 'failure' in outcome ? texts[outcome.failure] : null;
  const digitsContent = flow && 'digits' in outcome ? renderDigits(texts, flow, outcome.digits) : null;
  // The failure text is used only when there are no digits. In that case `failure` is set, because
  // an outcome has one or the other.
  const body = digitsContent?.body ?? html`<p>${failure}</p>`;
  return String(html`<!doctype html>
    <html lang="${language}">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <link rel="icon" href="data:," />
      <title>${texts.title}</title>
      ${digitsContent?.head}${STYLE}
      <main><h1>${texts.title}</h1>${body}</main>
    </html>`);
}
