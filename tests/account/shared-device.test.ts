/** A device that somebody else uses while its owner is signed out. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createRandomEmail } from '../test-accounts';
import { openFileDialog } from '../file-dialog';
import { waitForToast } from '../toasts';
import { addDeposit, disconnect, openDevice, expectNotes, waitUntilSynced, getServerPlace, signIn } from './devices';
import { clickInSheet, register, getTopSheet, waitForSheetText } from './sign-in-steps';

declare const QZ: Required<Namespace>;

/**
 * Signs out on the account page. `lacking` is the text expected in the confirmation, and `failed` the expected end of
 * the message after the sign-out.
 */
async function signOut(page: Page, lacking = /Войти снова можно по почте и паролю\./, failed = ''): Promise<void> {
  await page.evaluate(() => QZ.app.go('set-account'));
  await page.click('[data-acc="logout"]');
  await expect.poll(() => getTopSheet(page).locator('.sub').innerText()).toMatch(lacking);
  await clickInSheet(page, 'Выйти');
  await page.waitForFunction(() => !QZ.server.signedIn());
  await waitForToast(page, new RegExp(`^Вы вышли из аккаунта${failed}$`));
}

const fileOf = (page: Page): Promise<string> => page.evaluate(() => JSON.stringify(QZ.cloud.backupObject()));

async function restoreFile(page: Page, text: string): Promise<void> {
  const dialog = await openFileDialog(page, () => page.evaluate(() => void QZ.forms.restoreBackup?.()));
  await dialog.setFiles({ name: 'copy.json', mimeType: 'application/json', buffer: Buffer.from(text) });
  await clickInSheet(page, 'Восстановить');
  await waitForToast(page, 'Данные восстановлены');
}

test('what somebody deletes or restores on a signed-out device isn’t done to its owner’s account unasked', async () => {
  const mail = createRandomEmail();
  const { dataDir } = getServerPlace();
  const [tablet, phone] = await Promise.all([openDevice(null), openDevice(null, { width: 390 })]);
  await addDeposit(tablet, 'a');
  const lastMonths = await fileOf(tablet);
  await addDeposit(tablet, 'b');
  await register(tablet, mail, dataDir);
  expect(await signIn(phone, mail)).toBe('restored');
  await waitUntilSynced(tablet, phone);

  // Deposits made before and after the sign-out are merged with the account's at the next sign-in. Deleting a combined
  // portfolio or one that was created after the sign-out removes none of them.
  await tablet.context().setOffline(true);
  await addDeposit(tablet, 'c');
  await signOut(tablet, /есть новые изменения$/, ' · Не сохранилось: Нет связи с сервером приложения');
  await tablet.context().setOffline(false);
  await addDeposit(tablet, 'd');
  await tablet.evaluate(() => QZ.pf.remove(QZ.pf.create('Общий', { sum: ['main'] }) ?? ''));
  await tablet.evaluate(() => QZ.pf.remove(QZ.pf.create('Проба') ?? ''));
  await addDeposit(phone, 'e');
  await waitUntilSynced(phone);
  expect(await signIn(tablet, mail)).toBe('none');
  await waitUntilSynced(tablet, phone);
  await expectNotes(phone, 'a,b,c,d,e');

  // A deposit that was made right before the sign-out is still uploaded to the account.
  await addDeposit(tablet, 'f');
  await signOut(tablet);
  await tablet.evaluate(() => QZ.pf.create('Чужой'));
  await addDeposit(tablet, 'own');
  await tablet.evaluate(() => QZ.pf.menu('main'));
  await clickInSheet(tablet, 'Удалить');
  await waitForSheetText(tablet, 'будут удалены с этого устройства');
  await clickInSheet(tablet, 'Удалить');
  await expectNotes(tablet, 'own');
  const reconnect = await disconnect(phone);
  expect(await signIn(tablet, mail)).toBe('ask');
  await clickInSheet(tablet, 'Использовать данные аккаунта');
  await waitForToast(tablet, 'Данные восстановлены из аккаунта');
  await reconnect();
  await expectNotes(tablet, 'a,b,c,d,e,f');

  await signOut(tablet);
  await restoreFile(tablet, lastMonths);
  await expectNotes(tablet, 'a');
  expect(await signIn(tablet, mail)).toBe('ask');
  await waitUntilSynced(phone);
  await expectNotes(phone, 'a,b,c,d,e,f');
});

const alerts = (page: Page): Promise<unknown> => page.evaluate(() => QZ.alerts.rules().map(({ value }) => value));

function setAlert(page: Page, value: number): Promise<void> {
  return page.evaluate(async (price) => {
    QZ.alerts.saveRule(null, { type: 'price', asset: 'BTC', cond: 'above', value: price, repeat: 'once' });
    await QZ.store.written();
  }, value);
}

test('alerts that somebody has left on a device without a diary don’t come into another one’s account', async () => {
  const [hers, his] = [createRandomEmail(), createRandomEmail()];
  const { dataDir } = getServerPlace();
  const [tablet, phone] = await Promise.all([openDevice(null), openDevice(null, { width: 390 })]);
  await setAlert(tablet, 1);
  await register(tablet, hers, dataDir);
  await setAlert(tablet, 2);
  await waitUntilSynced(tablet);
  await signOut(tablet);

  await setAlert(tablet, 3);
  await register(tablet, his, dataDir);
  expect(await alerts(tablet)).toEqual([3]);
  await setAlert(tablet, 4);
  await waitUntilSynced(tablet);
  expect(await signIn(phone, his)).toBe('restored');
  expect(await alerts(phone)).toEqual([3, 4]);
  // A setting changes while the device is signing out.
  await tablet.route(/auth\/signout/, async (route) => {
    await tablet.evaluate(() => {
      Object.assign(QZ.engine.get()?.settings ?? {}, { keepScreenOn: true });
      return QZ.app.afterDataChange();
    });
    await route.continue();
  });
  await signOut(tablet);
  await tablet.unroute(/auth\/signout/);

  expect(await signIn(tablet, hers)).toBe('restored');
  expect(await alerts(tablet)).toEqual([1, 2]);
  await addDeposit(tablet, 'a');
  await waitUntilSynced(tablet);
  await signOut(tablet);
  await tablet.evaluate(() => QZ.pf.create('Чужой') && QZ.pf.remove('main'));
  await setAlert(tablet, 5);
  expect(await signIn(tablet, his)).toBe('restored');
  await waitUntilSynced(tablet, phone);
  expect(await alerts(phone)).toEqual([3, 4, 5]);
});

test('alerts that no account holds yet stay on the device, whoever signs in', async () => {
  const tablet = await openDevice(null);
  await setAlert(tablet, 1);
  await register(tablet, createRandomEmail(), getServerPlace().dataDir);
  await signOut(tablet);
  await register(tablet, createRandomEmail(), getServerPlace().dataDir);
  expect(await alerts(tablet)).toEqual([1]);
});
