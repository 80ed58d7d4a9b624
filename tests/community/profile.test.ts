/** A member's profile as its owner and a visitor see it, with the real server. */
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { admin } from '../../server/admin/commands';
import type { Namespace } from '../../src/foundation/qz';
import { press, sheet, tells, type } from '../account/sign-in-steps';
import { newAccount } from '../accounts';
import { openInBrowser } from '../browser';
import { fileDialog } from '../file-dialog';
import { phonePhoto } from './photo';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const HOSTILE = '"><img src=x onerror=alert(1)></textarea><b>&amp;';

async function choosePhoto(page: Page): Promise<void> {
  const buffer = await phonePhoto(page);
  const dialog = await fileDialog(page, () => press(page, 'Выбрать фото'));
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
  const command = (...words: string[]) => admin({ dataDir, simulated: true }, words);
  const { token, user, key } = await newAccount({ address: inject('address'), dataDir });
  const storage = { 'qz-aux-qz-account': { token, user, key } };
  const [owner, guest] = await Promise.all([
    openInBrowser({ width: 390, reducedMotion: true, storage, path: '#settings' }),
    openInBrowser({ width: 390, reducedMotion: true }),
  ]);
  async function look(): Promise<string> {
    await guest.evaluate((id) => void QZ.profile.viewSheet(id), user.id);
    await tells(guest, 'Идей пока нет');
    return sheet(guest).innerText();
  }

  await earn(owner, 500);
  await owner.click('[data-s="account"]');
  await type(owner, { nick: 'Ida_Faces', about: HOSTILE });
  await choosePhoto(owner);
  await sheet(owner).getByRole('button', { name: 'Пузыри' }).click();
  await waitForToast(owner, 'Откроется на звании «Креветка» — ещё 30 рейтинга');
  for (const choice of ['Росток · Новичок', 'Неон', 'Добавить']) await press(owner, choice);
  await sheet(owner).locator('[data-favpick="ETH"]').click();
  await press(owner, 'Готово');
  await sheet(owner).getByRole('switch').click();
  await press(owner, 'Сохранить');
  await tells(owner, 'Имя «Ida_Faces»');
  await press(owner, 'Сохранить');
  await waitForToast(owner, 'Профиль создан: Ida_Faces');

  expect(await look()).toContain(HOSTILE);
  const card = sheet(guest);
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
  await press(owner, 'Настройки профиля');
  await press(owner, 'Обжаловать');
  await tells(owner, `навсегда: ${HOSTILE}`);
  await sheet(owner).locator('textarea').fill(HOSTILE);
  await press(owner, 'Отправить');
  await tells(owner, 'На рассмотрении');
  command('reject', 'Ida_Faces', HOSTILE);
  await press(owner, 'Закрыть');
  await press(owner, 'Обжаловать');
  await tells(owner, 'Блокировка оставлена');
  expect(await sheet(owner).locator('.pv-text').allInnerTexts()).toEqual([HOSTILE, HOSTILE]);
  await press(owner, 'Закрыть');

  await sheet(owner).getByRole('switch').click();
  await press(owner, 'Сохранить');
  await waitForToast(owner, 'Профиль сохранён');
  const last = await look();
  expect([last.includes('Размер депозита'), last.includes('запрещено писать')]).toEqual([false, true]);

  // The ban is lifted while three sheets show it. The answer to the appeal can still be read afterwards.
  await tells(owner, 'запрещено писать');
  await press(owner, 'Настройки профиля');
  await tells(owner, 'Обжаловать');
  command('accept', 'Ida_Faces', 'Мы ошиблись');
  await press(owner, 'Обжаловать');
  await tells(owner, 'Мы ошиблись');
  await press(owner, 'Закрыть');
  await press(owner, 'Ответ команды');
  await tells(owner, 'Мы ошиблись');
  await press(owner, 'Закрыть');
  await press(owner, 'Закрыть');
  await expect.poll(() => sheet(owner).innerText()).not.toContain('запрещено писать');
});
