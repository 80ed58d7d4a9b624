/** Synchronisation of a diary between two browsers, through the project's own server instead of a simulated one. */
import { json } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { signInOtherDevice, createAccount, createRandomEmail } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';
import { addDeposit, disconnect, openDevice, expectNotes, waitUntilSynced, getServerPlace, signIn } from './devices';
import { PASSWORD, clickInSheet, register, getTopSheet, waitForSheetText } from './sign-in-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

/**
 * Waits until the app has closed all past days, because each closed day is a change that is uploaded. Then stops the
 * app's price requests.
 */
async function daysClosed(page: Page): Promise<void> {
  await page.waitForFunction(() => QZ.engine.missingDays().length === 0);
  await freezePrices(page);
}

test('changes of both devices are merged, whichever portfolio is open, and only deleted operations disappear', async () => {
  const account = await createAccount(getServerPlace());
  const desk = await openDevice(account);
  await addDeposit(desk, 'a');
  await waitUntilSynced(desk);
  const phone = await openDevice(await signInOtherDevice(getServerPlace(), account), { width: 390 });
  await expectNotes(phone, 'a');

  await phone.context().setOffline(true);
  await addDeposit(phone, 'b');
  await desk.evaluate(() => QZ.pf.create('Второй'));
  await addDeposit(desk, 'c');
  await desk.evaluate(() => QZ.pf.create('Общий', { sum: QZ.pf.list().map(({ id }) => id) }));
  await waitUntilSynced(desk);
  await phone.context().setOffline(false);
  for (const page of [phone, desk]) await expectNotes(page, 'a,b,c');
  await daysClosed(phone);
  await waitUntilSynced(desk, phone);
  expect(await desk.evaluate(() => [QZ.sumpf.isSum(), QZ.engine.get()?.ops.length])).toEqual([true, 3]);
  expect(await phone.evaluate(() => QZ.pf.current())).toBe('main');

  await phone.evaluate(() => QZ.app.go('set-about'));
  await phone.click('[data-s="wipe"]');
  await clickInSheet(phone, 'Удалить');
  await waitForToast(phone, 'Данные удалены');
  const reconnect = await disconnect(desk);
  await phone.reload();
  await waitForSheetText(phone, 'операций: 3 · портфелей: 3');
  await clickInSheet(phone, 'Опубликовать данные устройства');
  await waitForSheetText(phone, 'Из аккаунта и со всех ваших устройств исчезнет всё');
  await clickInSheet(phone, 'Отмена');
  await clickInSheet(phone, 'Использовать данные аккаунта');
  await waitForToast(phone, 'Данные восстановлены из аккаунта');
  await reconnect();
  for (const page of [phone, desk]) await expectNotes(page, 'a,b,c');

  await phone.evaluate(() => QZ.pf.menu(QZ.pf.list().find(({ name }) => name === 'Второй')?.id ?? ''));
  await clickInSheet(phone, 'Удалить');
  await waitForSheetText(phone, 'будут удалены из аккаунта и со всех ваших устройств');
  await clickInSheet(phone, 'Удалить');
  for (const page of [phone, desk]) await expectNotes(page, 'a,b');
});

test('the user chooses one of two different diaries; signing out leaves no unencrypted copy', async () => {
  const account = await createAccount(getServerPlace());
  const [desk, phone] = await Promise.all([
    openDevice(account),
    openInBrowser({ width: 390, path: '#settings', reducedMotion: true, expected: /status of (401|429)|ERR_/ }),
  ]);
  await addDeposit(desk, 'desk');
  await addDeposit(phone, 'phone');
  await waitUntilSynced(desk);
  const reconnect = await disconnect(desk);
  // The app asks the user no questions while the splash screen is visible, so the test waits until it is gone.
  await phone.waitForSelector('#splash', { state: 'detached' });
  const asked = await phone.evaluate(
    async ({ token, user, key }) => {
      Object.assign(QZ.server.account(), { token, user, key });
      QZ.server.saveAccount();
      return QZ.cloud.afterSignIn((await QZ.server.me()).backup);
    },
    await signInOtherDevice(getServerPlace(), account),
  );
  expect(asked).toBe('ask');

  // After closing the question, the user finds it again on the account's page, with the reason why nothing is saved.
  await waitForSheetText(phone, 'На этом устройстве');
  await phone.evaluate(() => QZ.ui.closeTopSheet());
  await phone.evaluate(() => QZ.app.go('set-account'));
  await phone.locator('.sync-line', { hasText: 'Не сохраняется: выберите, какие данные оставить' }).waitFor();
  await phone.evaluate(() => QZ.forms.dataSheet?.());
  await waitForSheetText(phone, 'Не сохраняется: выберите, какие данные оставить');
  await phone.evaluate(() => QZ.ui.closeTopSheet());
  await phone.context().setOffline(true);
  await phone.click('[data-acc="choice"]');
  await waitForSheetText(phone, 'Нет связи с сервером приложения');
  await phone.context().setOffline(false);
  await waitForSheetText(phone, 'На этом устройстве');
  await clickInSheet(phone, 'Опубликовать данные устройства');
  await waitForToast(phone, 'Данные устройства сохранены в аккаунт');
  await reconnect();
  await expectNotes(desk, 'phone');
  await desk.evaluate(() => QZ.app.go('set-account'));
  await desk.click('[data-acc="recoveries"]');
  const [file] = await Promise.all([
    desk.waitForEvent('download'),
    getTopSheet(desk).locator('[data-copy]').first().click(),
  ]);
  expect(await json(await file.createReadStream())).toMatchObject({ db: { ops: [{ note: 'desk' }] } });

  await phone.click('[data-acc="logout"]');
  await getTopSheet(phone).locator('.btn.primary').click();
  await waitForToast(phone, 'Вы вышли из аккаунта');
  const kept = await phone.evaluate(async () => {
    const names = await QZ.store.bigNames('qz-cloud-');
    return JSON.stringify(await Promise.all(names.map((name) => QZ.store.loadBig(name))));
  });
  expect([kept.includes('"data":'), kept.includes('"db":')]).toEqual([true, false]);
  await expectNotes(phone, 'phone');
});

test('a device that was signed out from elsewhere says so, and the next sign-in joins both diaries without a question', async () => {
  const mail = createRandomEmail();
  const { dataDir } = getServerPlace();
  const [desk, phone] = await Promise.all([openDevice(null), openDevice(null, { width: 390 })]);
  await addDeposit(desk, 'a');
  await register(desk, mail, dataDir);
  expect(await signIn(phone, mail)).toBe('restored');
  await waitUntilSynced(desk, phone);

  const next = `${PASSWORD}0`;
  await desk.evaluate(([current, wanted]) => QZ.server.changePassword(current, wanted), [PASSWORD, next] as const);
  await waitForToast(phone, 'Дневник больше не сохраняется в аккаунт');
  await phone.locator('[data-signedout]').waitFor();
  await addDeposit(phone, 'b');
  await addDeposit(desk, 'c');
  await waitUntilSynced(desk);
  expect(await signIn(phone, mail, next)).toBe('none');
  for (const page of [phone, desk]) await expectNotes(page, 'a,b,c');
  expect(await phone.locator('[data-signedout]').count()).toBe(0);
});

test('a copy with a damaged portfolio is never applied automatically, and restoring it by hand removes nothing from the account', async () => {
  const account = await createAccount(getServerPlace());
  const page = await openDevice(account);
  await page.evaluate(() => QZ.pf.create('Второй'));
  await addDeposit(page, 'a');
  await page.evaluate(() => QZ.pf.create('Третий'));
  await waitUntilSynced(page);
  await page.evaluate(async (key) => {
    const { obj, rev } = await QZ.cloud.download();
    const damaged = obj.portfolios?.find(({ db }) => db.ops.length > 0);
    damaged?.db.ops.push({ id: 'x', d: 'some day', t: 1, type: 'note' });
    await QZ.server.pushBackup(await QZ.server.crypto.seal(key, obj), rev);
    QZ.app.go('set-account');
  }, account.key);
  await page.getByText('Не сохранилось: Неверный формат резервной копии').waitFor();

  await page.click('[data-acc="restore"]');
  await getTopSheet(page).getByText('Последняя копия').click();
  await clickInSheet(page, 'Восстановить');
  await waitForToast(page, 'Данные восстановлены из аккаунта');
  await expectNotes(page, 'a');
  expect(await page.evaluate(() => QZ.cloud.status().conflict)).not.toBeNull();
});
