/** Entering, changing and deleting operations with the forms, on a phone and on a computer. */
import type { Locator, Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import type { OperationType } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

/** Turns off animations and effects, which have their own tests. */
const STILL = { globals: { QZ_LOW_GPU: true }, reducedMotion: true };
const SIZES = [
  { width: 390, height: 844, ...STILL },
  { width: 1440, height: 900, ...STILL },
];

/** Opens the form for the newest operation, or for a new one whose type is chosen with its tab. */
async function form(page: Page, type: OperationType | 'newest'): Promise<Locator> {
  const tab = await page.evaluate((asked) => {
    if (asked !== 'newest') {
      QZ.forms.opForm?.();
      return QZ.engine.OP_TYPES[asked];
    }
    QZ.forms.opForm?.(null, QZ.engine.get()?.ops.at(-1)?.id);
    return null;
  }, type);
  const sheet = page.getByRole('dialog', { name: tab ? 'Новая операция' : 'Операция', exact: true });
  if (tab) await sheet.getByRole('button', { name: tab, exact: true }).click();
  return sheet;
}

/**
 * Opens the form, fills its fields by their labels and double-clicks the save button. The operation must be saved only
 * once.
 */
async function send(
  page: Page,
  type: OperationType | 'newest',
  fields: Readonly<Record<string, string>>,
): Promise<void> {
  const sheet = await form(page, type);
  for (const [label, value] of Object.entries(fields)) {
    const field = sheet.getByLabel(label, { exact: true });
    if (await field.evaluate((element) => element instanceof HTMLSelectElement))
      await field.selectOption({ label: value });
    else await field.fill(value);
  }
  await sheet.getByRole('button', { name: type === 'newest' ? 'Сохранить' : 'Добавить', exact: true }).dblclick();
  await sheet.waitFor({ state: 'detached' });
}

interface Kept {
  ops: number;
  held: Record<string, number>;
}

function kept(page: Page): Promise<Kept> {
  return page.evaluate(() => ({
    ops: QZ.engine.get()?.ops.length ?? 0,
    held: Object.fromEntries(Object.entries(QZ.engine.qtyNow()).map(([id, units]) => [id, Number(units.toFixed(6))])),
  }));
}

async function addCoin(page: Page, search: string, quantity = ''): Promise<void> {
  await page.evaluate(() => QZ.forms.assetForm?.());
  const sheet = page.getByRole('dialog', { name: 'Новый актив' });
  await sheet.getByLabel('Поиск инструмента').fill(search);
  await sheet.getByRole('button', { name: `${search.toUpperCase()}USDT` }).click();
  await sheet.getByLabel('Количество').fill(quantity);
  await sheet.getByRole('button', { name: 'Добавить актив' }).dblclick();
  await sheet.waitFor({ state: 'detached' });
}

describe.each(SIZES)('on $width pixels', (size) => {
  it('a first purchase, its asset included', async () => {
    const page = await openInBrowser(size);
    await addCoin(page, 'btc', '0,5');
    await waitForToast(page, 'Актив BTC добавлен — уже в Обзоре и на графиках');
    expect(await kept(page)).toEqual({ ops: 1, held: { BTC: 0.5 } });
  });

  it('every kind of operation', async () => {
    const page = await openInBrowser(size);
    await addCoin(page, 'btc');
    await addCoin(page, 'eth');
    const steps: [type: OperationType | 'newest', fields: Record<string, string>, held: Record<string, number>][] = [
      ['deposit', { Количество: '10 000' }, { USDT: 10_000 }],
      ['buy', { Актив: 'ETH', Количество: '2', 'Цена, $': '2000,5', Комиссия: '1' }, { USDT: 5998, ETH: 2 }],
      ['buy', { Актив: 'BTC', 'Цена, $': '50000', 'Сумма, $': '500' }, { USDT: 5498, ETH: 2, BTC: 0.01 }],
      ['newest', { Количество: '0,02' }, { USDT: 4998, ETH: 2, BTC: 0.02 }],
      ['sell', { Актив: 'ETH', Количество: '1', 'Цена, $': '3000' }, { USDT: 7998, ETH: 1, BTC: 0.02 }],
      [
        'transfer',
        { Отдаю: 'BTC', Получаю: 'ETH', Списать: '0,02', Зачислить: '0,5' },
        { USDT: 7998, ETH: 1.5, BTC: 0 },
      ],
      ['income', { Актив: 'ETH', Получено: '0,1' }, { USDT: 7998, ETH: 1.6, BTC: 0 }],
      ['loss', { Актив: 'ETH', Потеряно: '0,6' }, { USDT: 7998, ETH: 1, BTC: 0 }],
      ['withdraw', { Актив: 'USDT', Количество: '998' }, { USDT: 7000, ETH: 1, BTC: 0 }],
      [
        'realloc',
        { 'Из категории': 'Валютный фонд', 'В категорию': 'Активы', 'Сумма, $': '100' },
        { USDT: 7000, ETH: 1, BTC: 0 },
      ],
      [
        'adjust',
        { Категория: 'Активы', Актив: 'ETH', 'Фактическое количество в «Активы»': '3' },
        { USDT: 7000, ETH: 3, BTC: 0 },
      ],
    ];
    let ops = 0;
    for (const [type, fields, held] of steps) {
      await send(page, type, fields);
      if (type !== 'newest') ops++;
      expect({ type, ...(await kept(page)) }).toEqual({ type, ops, held });
    }

    await (await form(page, 'newest')).getByRole('button', { name: 'Удалить' }).click();
    const question = page.getByRole('dialog', { name: 'Удалить операцию?' });
    expect(await question.textContent()).toContain('3 → 1');
    await question.getByRole('button', { name: 'Удалить' }).dblclick();
    await waitForToast(page, 'Операция удалена — всё вернулось как до неё');
    expect(await kept(page)).toEqual({ ops: ops - 1, held: { USDT: 7000, ETH: 1, BTC: 0 } });
  });

  it("what can't be meant is refused, and nothing that was typed is lost", async () => {
    const page = await openInBrowser(size);
    await addCoin(page, 'eth', '1');
    const sheet = await form(page, 'sell');
    const add = sheet.getByRole('button', { name: 'Добавить', exact: true });
    const quantity = sheet.getByLabel('Количество');

    await quantity.fill('1,2,3');
    await add.click();
    await waitForToast(page, 'Укажите количество');
    await page.waitForFunction(() => QZ.app.prices['ETH']);
    await sheet.getByRole('button', { name: 'Рынок' }).click();
    await quantity.fill('1,5');
    await sheet.getByLabel('Дата').fill('2099-01-01');
    await add.click();
    await waitForToast(page, 'Дата не может быть в будущем');
    await sheet.getByRole('button', { name: 'сейчас' }).click();
    await add.click();
    const alert = page.getByRole('dialog', { name: 'Операция недоступна' });
    expect(await alert.textContent()).toContain('нужно 1,5 ETH, а есть 1 ETH в «Активы»');
    await alert.getByRole('button', { name: 'OK' }).click();
    await alert.waitFor({ state: 'detached' });

    await sheet.getByRole('button', { name: 'Всё' }).click();
    expect(await quantity.inputValue()).toBe('1');
    await add.click();
    await sheet.waitFor({ state: 'detached' });
    expect((await kept(page)).held['ETH']).toBe(0);
  });
});

it('with the keyboard alone', async () => {
  const page = await openInBrowser(STILL);
  await page.evaluate(() => QZ.forms.assetForm?.());
  const sheet = page.getByRole('dialog', { name: 'Новый актив' });
  await page.keyboard.type('sol');
  await sheet.getByRole('button', { name: 'SOLUSDT' }).waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.type('3');
  await sheet.getByLabel('Название').focus();
  await page.keyboard.type(' for long');
  await page.keyboard.press('Enter');
  await sheet.waitFor({ state: 'detached' });
  expect((await kept(page)).held).toEqual({ SOL: 3 });
  expect(await page.evaluate(() => QZ.engine.asset('SOL')?.name)).toMatch(/ for long$/);

  await page.evaluate(() => QZ.forms.opForm?.('adjust'));
  await page.keyboard.type('7');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Операция добавлена');
  expect((await kept(page)).held).toEqual({ SOL: 7 });
});

it('a price that the quantity and the sum give stays when the instrument is found', async () => {
  const page = await openInBrowser(STILL);
  await page.evaluate(() => QZ.forms.assetForm?.());
  const sheet = page.getByRole('dialog', { name: 'Новый актив' });
  await sheet.getByLabel('Количество').fill('2');
  await sheet.getByLabel('Сумма, $').fill('100');
  await sheet.getByLabel('Поиск инструмента').fill('eth');
  await sheet.getByRole('button', { name: 'ETHUSDT' }).click();
  expect(await sheet.getByLabel('Цена покупки, $').inputValue()).toBe('50');
});

it('without categories money is paid from wherever it lies', async () => {
  const page = await openInBrowser(STILL);
  await addCoin(page, 'eth');
  await send(page, 'deposit', { Количество: '100', Категория: 'Активы' });
  await page.evaluate(() => QZ.app.setCategories(false));
  await send(page, 'buy', { Количество: '1', 'Цена, $': '60', 'Источник средств': 'Списать USDT (100,00)' });
  expect((await kept(page)).held).toEqual({ USDT: 40, ETH: 1 });
  expect(await (await form(page, 'buy')).getByLabel('Категория').count()).toBe(0);
});

it('a sum portfolio takes nothing by hand, and says why', async () => {
  const page = await openInBrowser(STILL);
  await page.evaluate(() => {
    const settings = QZ.engine.get()?.settings;
    if (settings) settings.pfKind = 'sum';
    QZ.forms.opForm?.('buy');
  });
  await waitForToast(page, 'Операции и активы добавляются в них самих');
  expect(await page.getByRole('dialog').count()).toBe(0);
});
