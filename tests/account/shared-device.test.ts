/** A device that somebody else uses while its owner is signed out. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { randomMail } from '../accounts';
import { fileDialog } from '../file-dialog';
import { said } from '../toasts';
import { deposit, device, holds, inStep, place, signIn } from './devices';
import { press, register, tells } from './sign-in-steps';

declare const QZ: Required<Namespace>;

async function signOut(page: Page): Promise<void> {
  await page.evaluate(() => QZ.app.go('set-account'));
  await page.click('[data-acc="logout"]');
  await press(page, 'Выйти');
  await said(page, 'Вы вышли из аккаунта');
}

const fileOf = (page: Page): Promise<string> => page.evaluate(() => JSON.stringify(QZ.cloud.backupObject()));

async function restoreFile(page: Page, text: string): Promise<void> {
  const dialog = await fileDialog(page, () => page.evaluate(() => void QZ.forms.restoreBackup?.()));
  await dialog.setFiles({ name: 'copy.json', mimeType: 'application/json', buffer: Buffer.from(text) });
  await press(page, 'Восстановить');
  await said(page, 'Данные восстановлены');
}

test('what somebody deletes or restores on a signed-out device isn’t done to its owner’s account unasked', async () => {
  const mail = randomMail();
  const { dataDir } = place();
  const [tablet, phone] = await Promise.all([device(null), device(null, { width: 390 })]);
  await deposit(tablet, 'a');
  const lastMonths = await fileOf(tablet);
  await deposit(tablet, 'b');
  await register(tablet, mail, dataDir);
  expect(await signIn(phone, mail)).toBe('restored');
  await inStep(tablet, phone);

  // Entries of a signed-out time are joined.
  await signOut(tablet);
  await deposit(tablet, 'c');
  await deposit(phone, 'd');
  await inStep(phone);
  expect(await signIn(tablet, mail)).toBe('none');
  await inStep(tablet, phone);
  await holds(phone, 'a,b,c,d');

  await signOut(tablet);
  await tablet.evaluate(() => QZ.pf.create('Чужой'));
  await deposit(tablet, 'own');
  await tablet.evaluate(() => QZ.pf.menu('main'));
  await press(tablet, 'Удалить');
  await tells(tablet, 'будут удалены с этого устройства');
  await press(tablet, 'Удалить');
  await holds(tablet, 'own');
  expect(await signIn(tablet, mail)).toBe('ask');
  await press(tablet, 'Использовать данные аккаунта');
  await said(tablet, 'Данные восстановлены из аккаунта');
  await holds(tablet, 'a,b,c,d');

  await signOut(tablet);
  await restoreFile(tablet, lastMonths);
  await holds(tablet, 'a');
  expect(await signIn(tablet, mail)).toBe('ask');
  await inStep(phone);
  await holds(phone, 'a,b,c,d');
});
