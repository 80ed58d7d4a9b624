/** In a browser, the back button does the same as the native host's back button. */
import type { Dialog, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { sendTouches } from '../touch';

declare const QZ: Required<Namespace>;

const isApp = (page: Page): Promise<boolean> => page.evaluate(() => 'QZ' in globalThis);

it('closes what lies on top first, and leaves the app only when nothing is open', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  const sheets = page.locator('.sheet:not([inert])');
  await page.locator('.tabbar [data-nav=assets]').click();
  await page.locator('[data-newasset]').click();
  await expect.poll(() => sheets.count()).toBe(1);
  await page.goBack();
  await expect.poll(() => sheets.count()).toBe(0);
  expect(await page.evaluate(() => [QZ.app.view, location.hash])).toEqual(['assets', '#assets']);
  await page.goBack();
  await expect.poll(() => page.evaluate(() => [QZ.app.view, location.hash])).toEqual(['overview', '#overview']);

  // The back button works a second time, too.
  await page.evaluate(() => QZ.forms.opForm?.());
  await expect.poll(() => sheets.count()).toBe(1);
  await page.goBack();
  await expect.poll(() => sheets.count()).toBe(0);
  expect(await isApp(page)).toBe(true);
  await page.goBack().catch(() => null);
  await expect.poll(() => isApp(page)).toBe(false);
});

it('closes an open list first, and returns from a page that was opened by a swipe', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  await page.evaluate(() => {
    const asset = QZ.engine.ensureBuiltin('USDT')?.id;
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset, qty: 5, price: 1 });
    return QZ.app.afterDataChange();
  });
  await page.getByRole('button', { name: 'День', description: 'Период' }).click();
  await page.locator('.ui-menu').waitFor();
  await page.goBack();
  await page.locator('.ui-menu').waitFor({ state: 'detached' });

  const finger = await page.context().newCDPSession(page);
  const path = Array.from({ length: 8 }, (_, step) => [{ x: 340 - 40 * step, y: 120 }]);
  await sendTouches(finger, ...path, []);
  await expect.poll(() => page.evaluate(() => QZ.app.view)).toBe('portfolio');
  await page.goBack();
  await expect.poll(() => page.evaluate(() => QZ.app.view)).toBe('overview');
});

it('adds a history entry for each step of the set-up during its click, because browsers skip entries without one', async () => {
  const page = await openInBrowser({ width: 390, height: 844, firstStart: true, globals: { QZ_NO_START: true } });
  const setup = page.locator('.setup');
  const stands = () => page.evaluate(() => [(history.state as { 'qz-back': [number] })['qz-back'][0]]);
  // The buttons are clicked by script, because quick real clicks might count as double clicks.
  for (const name of ['Начать с нуля', /^Крипто/, 'Далее', 'Далее'])
    await setup.getByRole('button', { name, exact: true }).first().dispatchEvent('click');
  await setup.locator('[data-step=assets]').waitFor();
  await expect.poll(stands).toEqual([4]);
  // The keyboard focus stays in the set-up, although each step removes its buttons.
  expect(await setup.evaluate((layer) => layer.contains(document.activeElement))).toBe(true);
  for (const step of ['plan', 'cats', 'hello']) {
    await page.goBack();
    await setup.locator(`[data-step=${step}]`).waitFor();
  }
});

it('a form with typed text asks before a reload loses it', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  const asked: string[] = [];
  const stay = async (dialog: Dialog): Promise<void> => {
    asked.push(dialog.type());
    await dialog.dismiss();
  };
  page.on('dialog', (dialog) => void stay(dialog));
  await page.evaluate(() => QZ.forms.opForm?.());
  const quantity = page.getByLabel('Количество', { exact: true });
  await quantity.fill('12');
  await page.evaluate(() => location.reload());
  await expect.poll(() => asked).toEqual(['beforeunload']);
  expect(await quantity.inputValue()).toBe('12');

  // When the form is drawn again, the typed text moves to another field. The page must still warn before a reload.
  await page.getByRole('button', { name: 'Пополнение', exact: true }).click();
  await page.getByRole('button', { name: 'Рублями ₽' }).click();
  await page.getByLabel('Сумма, ₽').fill('900');
  await page.getByRole('button', { name: 'Монетами' }).click();
  await page.getByRole('button', { name: 'Рублями ₽' }).click();
  await page.evaluate(() => location.reload());
  await expect.poll(() => asked).toEqual(['beforeunload', 'beforeunload']);

  await page.getByRole('button', { name: 'Закрыть' }).click();
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  expect(asked).toHaveLength(2);

  // The lock screen covers the form but must not remove it, so the page must still warn before a reload.
  await page.evaluate(() => QZ.forms.opForm?.());
  await quantity.fill('12');
  await page.waitForSelector('.sheet.show');
  await page.evaluate(() => {
    QZ.store.saveAux('qz-lock', { v: 1, hash: '00', salt: '00' });
    QZ.lock.lockNow();
  });
  await page.evaluate(() => location.reload());
  await expect.poll(() => asked).toHaveLength(3);
});
