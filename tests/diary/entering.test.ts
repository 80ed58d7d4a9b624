/**
 * Special cases of entering operations, such as a second press of Enter, other number formats and archived instruments.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

const sheets = (page: Page) => page.locator('.sheet:not([inert])');

/**
 * Presses Enter twice without a pause. Each press goes to the element that has the focus at that moment. Fails unless
 * the app handles both.
 */
async function pressEnterTwice(page: Page): Promise<void> {
  const taken = await page.evaluate(() => {
    const presses = Array.from({ length: 2 }, () => {
      return new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    });
    return presses.map((event) => !document.activeElement?.dispatchEvent(event));
  });
  expect(taken).toEqual([true, true]);
}

it('a second Enter after saving opens no empty form', async () => {
  const page = await openInBrowser({ width: 1000, path: '#operations' });
  await page.evaluate(() => {
    QZ.engine.addAsset({ ticker: 'BTC', sym: 'BTCUSDT', cat: 'BTC' });
    return QZ.app.afterDataChange();
  });
  await page.locator('[data-action=deposit]').click();
  await page.getByLabel('Количество', { exact: true }).fill('5');
  await pressEnterTwice(page);
  await expect.poll(() => page.evaluate(() => QZ.engine.get()?.ops.length)).toBe(1);
  expect(await sheets(page).count()).toBe(0);
});

it('a second Enter doesn’t answer a question that has just appeared', async () => {
  const page = await openInBrowser({ width: 1000 });
  const [first] = await page.evaluate(async () => {
    const usdt = QZ.engine.ensureBuiltin('USDT')?.id;
    const btc = QZ.engine.addAsset({ ticker: 'BTC', sym: 'BTCUSDT', cat: 'BTC' }).id;
    const today = QZ.util.today();
    const early = QZ.engine.addOp({ type: 'deposit', d: QZ.util.addDays(today, -9), asset: usdt, qty: 1000, price: 1 });
    QZ.engine.addOp({ type: 'buy', d: QZ.util.addDays(today, -5), asset: btc, qty: 9, price: 100, fund: usdt });
    await QZ.app.afterDataChange();
    return [early.id];
  });
  await page.evaluate((id) => QZ.forms.opForm?.(null, id), first);
  await page.getByLabel('Количество', { exact: true }).fill('600');
  await pressEnterTwice(page);
  const question = page.getByRole('dialog', { name: 'Сохранить операцию?' });
  await question.getByRole('button', { name: 'Отмена' }).click();
  await question.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => QZ.engine.get()?.ops[0]?.qty)).toBe(1000);
});

it('a German deposit of "1.500" is fifteen hundred, and the form says so before it is saved', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  await page.evaluate(async () => {
    QZ.app.setLanguage('de');
    await QZ.i18n.load('de');
    QZ.engine.ensureBuiltin('USDT');
    await QZ.app.afterDataChange();
    QZ.forms.opForm?.('deposit');
  });
  const amount = sheets(page).locator('[data-f=qty]');
  await amount.fill('1.500');
  expect(await sheets(page).locator('[data-reading]').getAttribute('data-reading')).toBe('= 1\u00a0500,00');
  await amount.press('Enter');
  await expect.poll(() => page.evaluate(() => QZ.engine.get()?.ops[0]?.qty)).toBe(1500);
});

it('an instrument that the portfolio has is bought again, and comes back from the archive', async () => {
  const page = await openInBrowser({ width: 1000 });
  await page.evaluate(() => {
    QZ.engine.addAsset({ id: 'ether', ticker: 'ETH', sym: 'ETHUSDT', cat: 'ETH' });
    QZ.engine.addAsset({ ticker: 'SOL', sym: 'SOL-USDT', source: 'okx', cat: 'ETH' }).archived = true;
    return QZ.app.afterDataChange();
  });
  const form = sheets(page);
  const pick = async (coin: string): Promise<void> => {
    await form.getByLabel('Поиск инструмента').fill(coin);
    await form.locator('[data-pick]').first().click();
  };
  const enter = async (coin: string, qty: string): Promise<void> => {
    await page.evaluate(() => QZ.forms.assetForm?.());
    await pick(coin);
    await form.getByLabel('Количество', { exact: true }).fill(qty);
    await form.getByRole('button', { name: 'Добавить актив' }).click();
    await form.waitFor({ state: 'detached' });
  };
  await enter('ETH', '0.1');
  await enter('ETH', '0.2');
  await enter('SOL', '3');
  const { assets, held } = await page.evaluate(() => ({
    assets: QZ.engine.get()?.assets.map(({ ticker, archived }) => [ticker, archived]),
    held: QZ.engine.qtyNow(),
  }));
  expect(assets?.filter(([ticker]) => ticker !== 'USDT')).toEqual([
    ['ETH', false],
    ['SOL', false],
  ]);
  expect(held).toMatchObject({ ether: expect.closeTo(0.3, 9), SOL: 3 });

  // A field that only needs an asset selects the existing one.
  const taken = page.evaluate(
    () => new Promise((done) => QZ.forms.assetForm?.(null, ({ id }) => done(id), { noPosition: true })),
  );
  await pick('ETH');
  expect(await taken).toBe('ether');
});

it('what was bought long ago gets its day, and its gain isn’t today’s', async () => {
  const page = await openInBrowser({ width: 1000 });
  await page.evaluate(() => QZ.forms.assetForm?.());
  const form = sheets(page);
  await form.getByLabel('Поиск инструмента').fill('ETH');
  await form.locator('[data-pick]').first().click();
  await form.getByLabel('Количество', { exact: true }).fill('2');
  await form.getByLabel('Цена покупки, $').fill('15');
  await form.getByText('Купили раньше?').waitFor();
  await form.getByRole('button', { name: 'Добавить актив' }).click();
  await page.getByRole('dialog', { name: 'Куплено сегодня?' }).getByRole('button', { name: 'Отмена' }).click();
  const day = form.getByLabel('Дата');
  await expect.poll(() => day.getAttribute('aria-invalid')).toBe('true');
  await day.fill('2023-05-10');
  await form.getByRole('button', { name: 'Добавить актив' }).click();
  await form.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => QZ.engine.get()?.ops.map(({ d }) => d))).toEqual(['2023-05-10']);
});

it('money that the coins can’t pay for comes from outside', async () => {
  const page = await openInBrowser({ width: 1000 });
  await page.evaluate(async () => {
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset: 'USDT', qty: 6000 });
    await QZ.app.afterDataChange();
    QZ.forms.assetForm?.();
  });
  const form = sheets(page);
  const [quantity, source] = [form.getByLabel('Количество', { exact: true }), form.locator('[data-f=pay]')];
  await form.getByLabel('Поиск инструмента').fill('KZT');
  await form.locator('[data-pick]').first().click();
  await quantity.fill('500000');
  await expect.poll(() => source.inputValue()).toBe('p0');
  await quantity.fill('5000000');
  await expect.poll(() => source.inputValue()).toBe('ext');
  await form.getByRole('button', { name: 'Добавить актив' }).click();
  await form.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => QZ.engine.qtyNow())).toMatchObject({ USDT: 6000, KZT: 5_000_000 });
});

it('the tour ends where it began: with the total', async () => {
  const page = await openInBrowser({ width: 390, height: 844 });
  await page.evaluate(() => QZ.tour.start(true));
  const next = page.locator('.tour.placed [data-tour=next]');
  while (await page.evaluate(() => QZ.tour.isOpen())) await next.click({ timeout: 3000 }).catch(() => {});
  expect(await page.evaluate(() => document.querySelector('#view')?.scrollTop)).toBe(0);
});
