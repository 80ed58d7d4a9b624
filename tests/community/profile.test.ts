/** A member's profile as its owner and a visitor see it, with the real server. */
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { runAdminCommand } from '../../server/admin/commands';
import type { Namespace } from '../../src/foundation/qz';
import { clickInSheet, getTopSheet, waitForSheetText, fillFields } from '../account/sign-in-steps';
import { createAccount } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { createPhonePhoto } from './phone-photo';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const HOSTILE = '"><img src=x onerror=alert(1)></textarea><b>&amp;';

async function choosePhoto(page: Page): Promise<void> {
  const buffer = await createPhonePhoto(page);
  const dialog = await openFileDialog(page, () => clickInSheet(page, 'Выбрать фото'));
  await dialog.setFiles({ name: 'me.jpg', mimeType: 'image/jpeg', buffer });
  await waitForToast(page, 'Фото обновлено');
}

function earn(page: Page, qty: number): Promise<unknown> {
  return page.evaluate((dollars) => {
    const asset = QZ.engine.ensureBuiltin('USDT')?.id;
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset, qty: dollars, price: 1 });
    return QZ.app.afterDataChange();
  }, qty);
}

test('a member chooses name, photo and look, shows and hides the deposit, and appeals a ban', async () => {
  const dataDir = inject('dataDir');
  const command = (...words: string[]) => runAdminCommand({ dataDir, simulated: true }, words);
  const { token, user, key } = await createAccount({ address: inject('address'), dataDir });
  const storage = { 'qz-aux-qz-account': { token, user, key } };
  const [owner, guest] = await Promise.all([
    openInBrowser({ width: 390, reducedMotion: true, storage, path: '#settings' }),
    openInBrowser({ width: 390, reducedMotion: true }),
  ]);
  async function look(): Promise<string> {
    await guest.evaluate((id) => void QZ.profile.viewSheet(id), user.id);
    await waitForSheetText(guest, 'Идей пока нет');
    return getTopSheet(guest).innerText();
  }

  await earn(owner, 500);
  await owner.click('[data-s="account"]');
  await fillFields(owner, { nick: 'Ida_Faces', about: HOSTILE });
  await choosePhoto(owner);
  await getTopSheet(owner).getByRole('button', { name: 'Пузыри' }).click();
  await waitForToast(owner, 'Откроется на звании «Креветка» — ещё 30 рейтинга');
  for (const choice of ['Росток · Новичок', 'Неон', 'Добавить']) await clickInSheet(owner, choice);
  await getTopSheet(owner).locator('[data-favpick="ETH"]').click();
  await clickInSheet(owner, 'Готово');
  await getTopSheet(owner).getByRole('switch').click();
  await clickInSheet(owner, 'Сохранить');
  await waitForSheetText(owner, 'Имя «Ida_Faces»');
  await clickInSheet(owner, 'Сохранить');
  await waitForToast(owner, 'Профиль создан: Ida_Faces');

  expect(await look()).toContain(HOSTILE);
  const card = getTopSheet(guest);
  expect(await card.locator('.pv-name .nm-anim, .fav-chip b, .pv-deposit b').allInnerTexts()).toEqual([
    'Ida_Faces',
    '500\u00a0$',
    'ETH',
  ]);
  expect(await card.locator('.fx-sprout').count()).toBe(1);
  const photo = card.locator('.av-ring img');
  await expect
    .poll(() => photo.evaluate((img: HTMLImageElement) => [img.naturalWidth, img.naturalHeight]))
    .toEqual([40, 40]);

  await Promise.all([owner.waitForResponse('**/v1/profile'), earn(owner, 250)]);
  expect(await look()).toContain('750\u00a0$');

  command('ban', 'Ida_Faces', 'forever', HOSTILE);
  await clickInSheet(owner, 'Настройки профиля');
  await clickInSheet(owner, 'Обжаловать');
  await waitForSheetText(owner, `навсегда: ${HOSTILE}`);
  await getTopSheet(owner).locator('textarea').fill(HOSTILE);
  await clickInSheet(owner, 'Отправить');
  await waitForSheetText(owner, 'На рассмотрении');
  command('reject', 'Ida_Faces', HOSTILE);
  await clickInSheet(owner, 'Закрыть');
  await clickInSheet(owner, 'Обжаловать');
  await waitForSheetText(owner, 'Блокировка оставлена');
  expect(await getTopSheet(owner).locator('.pv-text').allInnerTexts()).toEqual([HOSTILE, HOSTILE]);
  await clickInSheet(owner, 'Закрыть');

  await getTopSheet(owner).getByRole('switch').click();
  await clickInSheet(owner, 'Сохранить');
  await waitForToast(owner, 'Профиль сохранён');
  const last = await look();
  expect([last.includes('Размер депозита'), last.includes('запрещено писать')]).toEqual([false, true]);

  // The ban is lifted while three sheets show it. The answer to the appeal can still be read afterwards.
  await waitForSheetText(owner, 'запрещено писать');
  await clickInSheet(owner, 'Настройки профиля');
  await waitForSheetText(owner, 'Обжаловать');
  command('accept', 'Ida_Faces', 'Мы ошиблись');
  await clickInSheet(owner, 'Обжаловать');
  await waitForSheetText(owner, 'Мы ошиблись');
  await clickInSheet(owner, 'Закрыть');
  await clickInSheet(owner, 'Ответ команды');
  await waitForSheetText(owner, 'Мы ошиблись');
  await clickInSheet(owner, 'Закрыть');
  await clickInSheet(owner, 'Закрыть');
  await expect.poll(() => getTopSheet(owner).innerText()).not.toContain('запрещено писать');
});
