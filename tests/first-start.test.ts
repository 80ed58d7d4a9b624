/** A new person begins with the empty app. */
import { expect, it } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { open } from './browser';

/**
 * Declared for the types only: the callback of `page.evaluate` runs in the browser, where the app
 * provides this global.
 */
declare const QZ: Required<Namespace>;

it('is taken through the set-up and the tour, and stakes the first money', async () => {
  const page = await open({ firstStart: true, reducedMotion: true });
  const press = (within: string, name: string) => page.locator(within).getByRole('button', { name }).click();
  for (const name of ['Начать с нуля', 'Сбалансированный', 'Далее', 'Далее']) await press('.setup', name);
  await page.locator('.setup-cash input').fill('500');
  for (const name of ['Готово', 'Открыть портфель']) await press('.setup', name);
  await press('.tour', 'Пропустить');

  await page.click('.side-nav [data-nav="assets"]');
  await press('.stk-card', 'Добавить');
  // Fills in the whole balance, which is why the stake below has the same 500 as the deposit.
  await press('.stk-form', 'Всё');
  await page.getByLabel('Процент', { exact: true }).fill('12');
  await press('.sheet-foot', 'Добавить');
  await page.click('.stk-row');
  await page.waitForSelector('.stk-head');

  const doc = await page.evaluate(() => QZ.engine.get());
  // The shares of the balanced plan chosen in the set-up; they add up to 1.
  expect(doc?.categories.map(({ plan }) => plan)).toEqual([0.4, 0.2, 0.15, 0.1, 0.15]);
  // Extra fields of the objects are ignored, but the arrays must match in length. So this also
  // checks that staking added no second operation beside the deposit.
  expect(doc).toMatchObject({
    settings: { setup: 'done', tourDone: true },
    ops: [{ type: 'deposit', asset: 'USDT', qty: 500 }],
    stakes: [{ asset: 'USDT', qty: 500, apr: 12 }],
  });
});
