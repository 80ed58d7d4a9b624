/** Helpers for tests that register or sign in through the app's sheets, and a simulated sign-in provider. */
import { OAuth2Server } from 'oauth2-mock-server';
import type { Locator, Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { OAuthCredentialsByProvider } from '../../server/providers/oauth-client';
import type { Namespace } from '../../src/foundation/qz';
import { getLastCode } from '../sent-emails';

declare const QZ: Required<Namespace>;

export const PASSWORD = 'тихая гавань 7';

/**
 * Registers an account by calling the app's functions instead of filling in its form, for tests that aren't about the
 * form.
 */
export async function register(page: Page, mail: string, dataDir: string): Promise<void> {
  await page.evaluate((to) => QZ.server.mailCode(to, 'register'), mail);
  await page.evaluate((given) => QZ.server.register(...given), [mail, PASSWORD, getLastCode(dataDir, mail)] as const);
  await page.evaluate(() => QZ.cloud.afterSignIn(null));
}

export const getTopSheet = (page: Page): Locator => page.locator('.sheet.show:not([inert])').last();

export async function fillFields(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(fields)) await getTopSheet(page).locator(`[data-f="${name}"]`).fill(value);
}

export async function clickInSheet(page: Page, name: string): Promise<void> {
  await getTopSheet(page).getByRole('button', { name, exact: true }).click();
}

export const waitForSheetText = (page: Page, text: string): Promise<void> =>
  getTopSheet(page).getByText(text).first().waitFor();

/**
 * Starts a simulated sign-in provider that confirms `email` as the address of everybody who signs in. Returns the
 * settings with which a server uses this provider.
 */
export async function startSignInProvider(email: string): Promise<OAuthCredentialsByProvider> {
  const provider = new OAuth2Server();
  await provider.issuer.keys.generate('ES256');
  await provider.start(0, '127.0.0.1');
  onTestFinished(() => provider.stop());
  provider.service.on('beforeUserinfo', (answer) => Object.assign(answer.body, { email, email_verified: true }));
  const base = `http://127.0.0.1:${provider.address().port}`;
  const addresses = { authorize: `${base}/authorize`, token: `${base}/token`, profile: `${base}/userinfo` };
  return { google: { clientId: 'jovimar', clientSecret: 'secret', addresses } };
}

/**
 * Clicks the button that opens the sign-in provider in a new tab, and returns the code that this tab shows after the
 * sign-in.
 */
export async function getProviderCode(page: Page, button: string): Promise<string> {
  await page.context().route(/\/authorize\?/, (route) => route.continue());
  const [tab] = await Promise.all([page.context().waitForEvent('page'), clickInSheet(page, button)]);
  const code = await tab.locator('output').innerText();
  await tab.close();
  return code;
}

export async function signInWithProvider(page: Page): Promise<void> {
  await fillFields(page, { page: await getProviderCode(page, 'Войти через Google') });
}
