/**
 * Account features of the Android app: the link back from a sign-in provider, background alerts and the fingerprint.
 */
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createAccount } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { startOwnServer } from '../settings/settings-steps';
import { startSignInProvider, waitForSheetText } from './sign-in-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

test('a provider’s link starts the app and signs in, alerts reach the server and the host, and the fingerprint unlocks', async () => {
  const mail = 'ida@mail.example';
  const place = await startOwnServer({}, { providers: await startSignInProvider(mail) });
  await createAccount(place, mail);
  const look = { host: 'android', width: 390, reducedMotion: true, path: '#set-security' } as const;
  // The browser may log an error 401, because a request that was sent just before the sign-out is refused afterwards.
  const page = await openInBrowser({ ...place, ...look, expected: /status of 401/ });
  const url = await page.evaluate(async () => {
    const asset = QZ.engine.addAsset({ ticker: 'BTC', sym: 'BTCUSDT', kind: 'market' })?.id;
    QZ.alerts.saveRule('high', { type: 'price', asset, cond: 'above', value: 9e9, repeat: 'once' });
    QZ.alerts.saveRule('jump', { type: 'jump', target: 'asset', asset, window: 1440, value: 50, repeat: 'each' });
    await QZ.app.afterDataChange();
    return (await QZ.server.oauthBegin('google')).url;
  });
  const link = /href="(jovimar:[^"]+)"/.exec(await (await fetch(url)).text())?.[1]?.replace('&amp;', '&');

  await page.addInitScript((taken) => {
    let bridge: object;
    const takeLink = () => taken;
    const set = (host: { syncAlerts?(job: string): unknown }) => {
      const { syncAlerts } = host;
      // The job's data is stored in a global variable and not logged in the console, because it contains the session's
      // token.
      const hear = (job: string): unknown => {
        Object.assign(globalThis, { job });
        return syncAlerts?.call(host, job);
      };
      bridge = Object.assign(host, { takeLink, syncAlerts: hear });
    };
    Object.defineProperty(globalThis, 'QZAndroid', { set, get: () => bridge });
  }, link);
  const sent = page.waitForResponse('**/v1/alerts');
  await page.reload();
  await waitForToast(page, `Вы вошли: ${mail}`);
  const answer = await sent;
  expect([answer.status(), answer.request().postDataJSON().rules]).toMatchObject([
    200,
    [{ id: 'high' }, { id: 'jump' }],
  ]);
  const job = (): Promise<string> => page.evaluate(() => String(Reflect.get(globalThis, 'job')));
  await expect.poll(job).toContain(await page.evaluate(() => QZ.server.account().token));
  await page.evaluate(() => QZ.server.logout());
  await expect.poll(job).toContain('"token":null');

  await page.click('[data-secpin]');
  for (const asked of ['Придумайте код', 'Повторите код']) {
    await waitForSheetText(page, asked);
    await page.keyboard.type('2580');
  }
  await page.click('[data-secbio]:not(.on)');
  await page.locator('[data-secbio].on').waitFor();
});
