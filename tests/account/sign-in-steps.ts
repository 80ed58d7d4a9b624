/** Steps of a user in the sheets for the account. */
import { OAuth2Server } from 'oauth2-mock-server';
import type { Locator, Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { OAuthCredentialsByProvider } from '../../server/providers/oauth-client';
import type { Namespace } from '../../src/foundation/qz';
import { lastCode } from '../letters';

declare const QZ: Required<Namespace>;

export const PASSWORD = 'тихая гавань 7';

/** Registers without the sheets, for tests that aren't about them. */
export async function register(page: Page, mail: string, dataDir: string): Promise<void> {
  await page.evaluate((to) => QZ.server.mailCode(to, 'register'), mail);
  await page.evaluate((given) => QZ.server.register(...given), [mail, PASSWORD, lastCode(dataDir, mail)] as const);
  await page.evaluate(() => QZ.cloud.afterSignIn(null));
}

/** The topmost open sheet. */
export const sheet = (page: Page): Locator => page.locator('.sheet.show:not([inert])').last();

export async function type(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(fields)) await sheet(page).locator(`[data-f="${name}"]`).fill(value);
}

export async function press(page: Page, name: string): Promise<void> {
  await sheet(page).getByRole('button', { name, exact: true }).click();
}

export const tells = (page: Page, text: string): Promise<void> => sheet(page).getByText(text).first().waitFor();

/** A sign-in provider that confirms this e-mail address for everybody. */
export async function providerOf(email: string): Promise<OAuthCredentialsByProvider> {
  const provider = new OAuth2Server();
  await provider.issuer.keys.generate('ES256');
  await provider.start(0, '127.0.0.1');
  onTestFinished(() => provider.stop());
  provider.service.on('beforeUserinfo', (answer) => Object.assign(answer.body, { email, email_verified: true }));
  const base = `http://127.0.0.1:${provider.address().port}`;
  const addresses = { authorize: `${base}/authorize`, token: `${base}/token`, profile: `${base}/userinfo` };
  return { google: { clientId: 'jovimar', clientSecret: 'secret', addresses } };
}

/** Clicks the button, confirms in the provider's tab and returns the code that is shown there. */
export async function providersCode(page: Page, button: string): Promise<string> {
  await page.context().route(/\/authorize\?/, (route) => route.continue());
  const [tab] = await Promise.all([page.context().waitForEvent('page'), press(page, button)]);
  const code = await tab.locator('output').innerText();
  await tab.close();
  return code;
}

export async function throughProvider(page: Page): Promise<void> {
  await type(page, { page: await providersCode(page, 'Войти через Google') });
}
