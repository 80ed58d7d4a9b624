/**
 * The server's owner changes announcements, feature access or app updates, and pages that are already open show this.
 */
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { recordHostCalls, startOwnServer } from './settings-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const SOON = { QZ_NOTICE_DELAY: 0, QZ_SVC_POLL_MS: 300, QZ_NOTICE_POLL_MS: 300 };
const HIDDEN = { show: { free: false } };

test('a banner, an announcement, a hidden page and skin, and a maintenance reach every open tab', async () => {
  const { address, edit } = await startOwnServer();
  const page = await openInBrowser({
    address,
    globals: SOON,
    storage: { 'qz-aux-qz-conditions': 'broken' },
    skin: 'football',
    expected: /503/,
  });
  const other = await page.context().newPage();
  await other.goto(address);
  await other.waitForSelector('#view[data-view]');
  await other.evaluate(() => {
    QZ.views['bot'] ??= { render() {}, update() {}, destroy() {} };
  });
  await expect.poll(() => other.evaluate(() => QZ.app.openFeature('bot'))).toBe(true);

  const events = ['Первое', 'Второе'].map((id) => ({ id, title: id, banner: true, from: 0, to: Date.now() + 1e9 }));
  edit({ events, notices: [{ id: 'n', title: 'Привет', text: '<i>Текст</i>' }] });
  await page.locator('.notice-sheet', { hasText: '<i>Текст</i>' }).locator('.btn.primary').click();
  await page.locator('[data-dismiss="Первое"]').click();
  await page.locator('[data-event="Второе"]').waitFor();

  edit({ items: { 'theme:football': HIDDEN, 'feature:bot': HIDDEN } });
  await other.waitForSelector('#view[data-view="overview"]');
  for (const tab of [page, other]) await tab.waitForSelector('html[data-skin="standard"]');
  await other.close();

  edit({ maintenance: { on: true, text: 'До обеда' } });
  await page.locator('.notice-sheet', { hasText: 'До обеда' }).locator('.btn.primary').click();
  await page.locator('[data-maintenance]', { hasText: 'Технические работы на сервере' }).waitFor();
  await page.waitForSelector('html[data-skin="football"]');
  edit({});
  await page.locator('[data-maintenance]').waitFor({ state: 'detached' });
});

const BUILD = { version: '9.1.0', code: 910, size: 2 ** 22, sha256: 'a'.repeat(64) };
const builds = {
  android: { ...BUILD, url: 'https://example.com/jovimar.apk' },
  windows: { ...BUILD, url: 'https://example.com/jovimar.exe' },
};

test.each(['android', 'windows'] as const)('the %s host tells of a build, downloads and installs it', async (host) => {
  const { address, edit } = await startOwnServer();
  const page = await openInBrowser({ address, host });
  const calls = recordHostCalls(page);
  // The build is released only now, because the app looks for one by itself soon after its start.
  edit({ builds });
  await expect.poll(() => page.evaluate(() => QZ.update.check(true))).toMatchObject({ version: BUILD.version });
  await waitForToast(page, 'Доступна версия 9.1.0');
  await page.locator('#side-menu-btn:has(.upd-dot:not([hidden]))').click();
  await page.locator('[data-menu="update"]', { hasText: 'Доступна 9.1.0' }).click();
  await page.getByRole('button', { name: 'Скачать и установить' }).click();
  await expect.poll(() => calls).toContain('installUpdate');
  expect(calls.filter((call) => /^(?:notifyKind|downloadUpdate)/.test(call))).toEqual([
    'notifyKind 4205 Вышла Jovimar 9.1.0 Нажмите, чтобы скачать и установить update',
    `downloadUpdate ${builds[host].url} ${BUILD.sha256} ${BUILD.size}`,
  ]);
});

test('a browser only opens the build’s link', async () => {
  const { address } = await startOwnServer({ builds });
  const page = await openInBrowser({ address, path: '#set-about' });
  await page.locator('[data-s="update"]').click();
  const asked = page.context().waitForEvent('request', (request) => request.url() === builds.android.url);
  await page.getByRole('button', { name: 'Скачать', exact: true }).click();
  expect((await asked).isNavigationRequest()).toBe(true);
});
