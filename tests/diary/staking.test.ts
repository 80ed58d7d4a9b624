/** A stake whose coins were withdrawn: the app shows that they are missing, and the user can end the stake. */
import { expect, it } from 'vitest';
import { createDiary, createOperation } from '../../src/diary/fixture';
import type { NewOperation } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const ago = (days: number): string => addDays(getToday(), -days);

it('a stake whose coins have left says so, ends on that day, and stays ended', async () => {
  const page = await openInBrowser({
    width: 390,
    reducedMotion: true,
    globals: { QZ_NO_START: true, QZ_NO_TOUR: true },
  });
  const doc = createDiary({
    ops: [
      createOperation(ago(40), 'deposit', { asset: 'ETH', qty: 10, price: 2000 }),
      createOperation(ago(10), 'withdraw', { asset: 'ETH', qty: 10.3, price: 2000 }),
    ],
    stakes: [{ id: 's', asset: 'ETH', qty: 10, apr: 36.5, term: 0, start: ago(40), payout: 'D' }],
  });
  Object.assign(doc.settings, { setup: 'done', lang: 'ru' });
  await page.evaluate((stored) => {
    QZ.engine.set(stored);
    void QZ.app.afterDataChange();
    QZ.app.go('assets');
  }, doc);
  const held = () => page.evaluate(() => QZ.engine.qtyNow()['ETH']);
  expect(await held()).toBeCloseTo(0.1);
  const row = page.locator('.stk-card [data-stake]');
  expect(await row.innerText()).toContain('Нет в портфеле');
  await row.click();
  await page.getByRole('button', { name: 'Завершить' }).click();
  await page.locator('.confirm-sheet .btn.primary').click();
  await waitForToast(page, 'Стейкинг завершён');
  expect(await held()).toBe(0);
  // The withdrawal is deleted and entered again.
  await page.evaluate(() => {
    const { id = '', ...gone } = QZ.engine.get()?.ops[1] ?? {};
    QZ.engine.removeOp(id);
    QZ.engine.addOp(gone as NewOperation);
  });
  expect(await held()).toBe(0);
});
