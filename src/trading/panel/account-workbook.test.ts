import { afterEach, expect, test, vi } from 'vitest';
import '../../excel/excel';
import { readWithExcelJs } from '../../excel/fixture';
import { PaperAccount } from '../account/account';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from '../account/fixture';
import { createAccountWorkbook } from './account-workbook';

afterEach(() => vi.unstubAllEnvs());

async function rowsOf(bytes: Uint8Array<ArrayBuffer>): Promise<Record<string, unknown[][]>> {
  const { worksheets } = await readWithExcelJs(bytes);
  const sheets = worksheets.map((sheet) => [
    sheet.name,
    (sheet.getSheetValues() as unknown[][]).slice(1).map((row) => row.slice(1)),
  ]);
  return Object.fromEntries(sheets);
}

test('the workbook of a replay lists trades and deposits from the oldest, in local time and valued at the replay price', async () => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  const t = Date.UTC(2024, 0, 1, 21, 30);
  const account = new PaperAccount(createFundedAccount(1000, { fee: 0.1, lev: 2 }).d, undefined, 'replay');
  placeMarketOrder(account, 'buy', 2, 100, { title: '=R&D', t });
  account.tick(INSTRUMENT_KEY, 50, 50, 50, t);
  account.setMargin(1);
  placeMarketOrder(account, 'sell', 1, 50, { type: 'limit', price: 50, t });
  for (const sum of [500, -250]) account.deposit(sum);

  const sheets = await rowsOf(createAccountWorkbook(account, () => 40));
  const shown = new Date(Date.UTC(2024, 0, 2, 0, 30));
  expect(sheets['Сделки']?.slice(1)).toEqual([
    [shown, '=R&D', 'Покупка', 'Рыночный', 100, 2, 200, 0.2, 0, '2×'],
    [shown, '=R&D', 'Ликвидация', 'Рыночный', 50, 2, 100, 0.1, -100, '2×'],
    [shown, INSTRUMENT_KEY, 'Продажа', 'Лимит', 50, 1, 50, 0.05, 0, '1×'],
  ]);
  expect(sheets['Движение средств']?.slice(1).map((row) => row.slice(1))).toEqual([
    ['Пополнение', 500],
    ['Вывод', -250],
  ]);
  expect(Object.fromEntries(sheets['Итог'] ?? [])).toMatchObject({
    Счёт: 'Симулятор торговли',
    'Депозит ($)': 1250,
    'Результат ($)': expect.closeTo(-90.35),
    'Комиссии ($)': expect.closeTo(0.35),
    Сделок: 3,
  });
});

test('a workbook without trades says so', async () => {
  expect((await rowsOf(createAccountWorkbook(createFundedAccount(1))))['Сделки']?.[1]).toEqual(['Сделок нет']);
});
