/** The PIN lock, and messages to the support. */
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createRandomEmail } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { getLastCode, readSentEmails } from '../sent-emails';
import { PASSWORD, clickInSheet, register, getTopSheet, waitForSheetText, fillFields } from './sign-in-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const isLocked = (page: Page): Promise<boolean> => page.evaluate(() => QZ.lock.isLocked());

test('a PIN closes the app to pointer and keys, and the account’s password removes it', async () => {
  const page = await openInBrowser({ path: '#set-security', reducedMotion: true });
  const mail = createRandomEmail();
  await page.evaluate((to) => QZ.server.mailCode(to, 'register'), mail);
  await page.evaluate((given) => QZ.server.register(...given), [
    mail,
    PASSWORD,
    getLastCode(inject('dataDir'), mail),
  ] as const);

  await page.click('[data-key="pin"] .toggle');
  for (const [asked, pin] of [
    ['Придумайте код', '1234'],
    ['Слишком простой', '2580'],
    ['Повторите код', '2580'],
  ] as const) {
    await waitForSheetText(page, asked);
    await page.keyboard.type(pin);
  }
  await waitForToast(page, 'Код для входа включён');

  await page.reload();
  await page.waitForSelector('.lock-screen');
  await page.evaluate(() => void QZ.ui.confirm('Под замком', '').then((yes) => (document.title = String(yes))));
  for (const key of ['Enter', 'Escape']) await page.keyboard.press(key);
  await page.keyboard.type('1111');
  await page.getByText('Неверный код').waitFor();
  expect(await page.locator('body > :not([inert], .lock-screen)').count()).toBe(0);
  // While the app is locked, the page and its sheets must not be printed, found by a search or read aloud.
  await page.emulateMedia({ media: 'print' });
  const drawn = await page.evaluate(() => {
    const { find } = window as unknown as { find(text: string): boolean };
    return [document.body.innerText, find('Под замком'), find('Безопасность')];
  });
  expect(drawn).toEqual([expect.stringMatching(/^Введите код[\s\d]+Неверный код[\s\d]+Забыли код\?$/), false, false]);
  await page.emulateMedia({ media: null });
  // If the user also presses Enter after the last digit, the key must not answer the question that was open under the
  // lock screen.
  await page.evaluate(() => {
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    QZ.on('lock:open', () => setTimeout(() => document.body.dispatchEvent(enter)));
  });
  await page.keyboard.type('2580');
  await expect.poll(() => isLocked(page)).toBe(false);
  expect(await page.title()).toContain('Jovimar');
  await clickInSheet(page, 'Отмена');
  // The lock screen fades out before it is removed.
  await page.waitForSelector('.lock-screen', { state: 'detached' });

  await page.evaluate(() => QZ.lock.lockNow());
  await page.getByText('Забыли код?').click();
  await getTopSheet(page).locator('input').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Код входа отключён');
  expect(await page.evaluate(() => [QZ.lock.on(), QZ.lock.isLocked(), QZ.server.signedIn()])).toEqual([
    false,
    false,
    true,
  ]);
});

test('after a sign-out from elsewhere the account’s password still removes a forgotten PIN', async () => {
  const [mail, dataDir] = [createRandomEmail(), inject('dataDir')];
  const quiet = { reducedMotion: true, expected: /status of 40[13]/ };
  const [desk, phone] = await Promise.all([openInBrowser(quiet), openInBrowser({ ...quiet, width: 390 })]);
  await register(desk, mail, dataDir);
  await phone.evaluate((given) => QZ.server.login(...given), [mail, PASSWORD] as const);
  await phone.evaluate((given) => QZ.server.login(...given), [mail, PASSWORD, getLastCode(dataDir, mail)] as const);
  await phone.evaluate(() => QZ.cloud.afterSignIn());
  await desk.evaluate(() => QZ.server.endOtherSessions());
  await waitForToast(phone, 'Дневник больше не сохраняется в аккаунт');

  await phone.evaluate(() => QZ.lock.setup());
  for (const asked of ['Придумайте код', 'Повторите код']) {
    await waitForSheetText(phone, asked);
    await phone.keyboard.type('2580');
  }
  await waitForToast(phone, 'Код для входа включён');
  await phone.evaluate(() => QZ.lock.lockNow());
  await phone.getByText('Забыли код?').click();
  await fillFields(phone, { pw: PASSWORD });
  await phone.keyboard.press('Enter');
  await waitForSheetText(phone, 'Код из письма');
  await fillFields(phone, { code: getLastCode(dataDir, mail) });
  await phone.keyboard.press('Enter');
  await waitForToast(phone, 'Код входа отключён');
  expect(await phone.evaluate(() => [QZ.lock.isLocked(), QZ.server.signedIn()])).toEqual([false, true]);
});

test('a message with a picture is sent after a lost connection and a restart', async () => {
  const page = await openInBrowser({ width: 390, path: '#set-about', reducedMotion: true, expected: /ERR_/ });
  const words = `Не открывается график ${createRandomEmail()}`;
  await page.click('[data-s="support"]');
  await getTopSheet(page).locator('textarea').fill(words);
  const dialog = await openFileDialog(page, () => clickInSheet(page, 'Добавить'));
  await dialog.setFiles({ name: 'screen.png', mimeType: 'image/png', buffer: await page.screenshot() });
  await getTopSheet(page).locator('.pic-tiles img').waitFor();

  // The connection stays lost until after the restart, because the app sends the message as soon as it can.
  await page.route('**/support/tickets', (route) => route.abort());
  await clickInSheet(page, 'Отправить');
  await waitForToast(page, 'Сообщение сохранено');
  await page.reload();
  const response = page.waitForResponse('**/support/tickets');
  await page.unroute('**/support/tickets');
  const sent = (await response).request();
  expect(sent.postDataJSON()).toMatchObject({ topic: 'question', text: words, images: [{ w: 390 }] });
  await expect.poll(() => readSentEmails(inject('dataDir')).filter(({ text }) => text.includes(words))).toHaveLength(1);
  await expect.poll(() => page.evaluate(() => QZ.store.bigNames('qz-outbox'))).toEqual([]);
});
