/*
 * Checks the import from workbook bytes to the merged result of `importFiles`. The first group
 * exports a diary, imports it again and compares each day with the figures that `computeDiaryOn`
 * gives for the same diary. The second group writes small sheets cell by cell, to pin down how
 * irregular tables are read. The third passes several files at once, to check which file provides
 * a day and how failures are reported.
 */
import { readFileSync } from 'node:fs';
import { array, assert, constantFrom, integer, property, record } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import { utf8Encode } from '../../foundation/bytes';
import { addDays } from '../../foundation/time/days';
import {
  createTestArchive,
  createEdgeCaseDiary,
  exportTestDiary,
  createWorkbookWithExcelJs,
  CATEGORY_NAMES,
  type WorksheetRows,
} from '../fixture';
import { SHEET_NAMES } from '../monthly/layout';
import { Workbook } from '../write/workbook';
import { importFiles } from './files';

const on = (day: string): Date => new Date(day);
/**
 * The start is just before a leap day, so short histories cross both 29 February and a month's
 * end: `nthDay(3)` is 2024-02-29 and `nthDay(4)` is 2024-03-01.
 */
const nthDay = (i: number): string => addDays('2024-02-26', i);
const [D1, D2] = [on('2024-07-01'), on('2024-07-02')];

/**
 * Creates the rows of a totals sheet: `days` rows with the same value in dollars, whose dates are `step` days apart.
 */
function totals(from: string, days: number, usd: number, step = 1): WorksheetRows {
  return [['Дата', '$'], ...Array.from({ length: days }, (_, i) => [on(addDays(from, i * step)), usd])];
}
const file = async (name: string, sheets: Record<string, WorksheetRows>) => ({
  name,
  bytes: await createWorkbookWithExcelJs(sheets),
});
/**
 * Categories and quantities are only kept for days that have totals, so a sheet of totals for 1
 * and 2 July is added by default. `sheets` is spread last, so a test can replace that sheet.
 */
const imported = async (sheets: Record<string, WorksheetRows>) =>
  importFiles([await file('a.xlsx', { [SHEET_NAMES.totals]: totals('2024-07-01', 2, 1), ...sheets })]);

/**
 * Imports a workbook that was exported from this diary, and checks that the imported figures equal the diary's to
 * `digits` decimals.
 */
function expectBack(doc: Diary, bytes: Uint8Array, digits = 12): void {
  const { days, errors } = importFiles([{ name: 'a.xlsx', bytes }]);
  const { views } = computeDiaryOn(doc, '2025-01-01');
  const near = (value: number): unknown => expect.closeTo(value, digits);
  // A category that is never worth more than zero isn't expected back. One that has a value on
  // some day is also expected on its days at zero.
  const everWorth = (name: string): boolean => views.some(({ cats }) => (cats?.[name] ?? 0) > 0);
  expect(errors).toEqual([]);
  // The days must match before the loop below, which pairs imported days and views by index.
  expect(days.map(({ d }) => d)).toEqual(views.map(({ d }) => d));
  for (const [i, view] of views.entries()) {
    const cats = Object.entries(view.cats ?? {}).filter(([name]) => everWorth(name));
    // Assets with a quantity of zero are left out here because the import drops them too.
    const held = Object.entries(view.a ?? {}).filter(([, { q }]) => q > 0);
    for (const key of ['usd', 'pnl', 'rub', 'btc', 'fx', 'fxBuy', 'btcPx'] as const) {
      // A missing figure becomes `Infinity` on both sides, so it only matches another missing
      // figure and never passes as zero.
      expect(days[i]?.[key] ?? Infinity).toBeCloseTo(view[key] ?? Infinity, digits);
    }
    // Maps compare a name such as `__proto__` as an ordinary key.
    expect(new Map(Object.entries(days[i]?.cats ?? {}))).toEqual(new Map(cats.map(([name, usd]) => [name, near(usd)])));
    expect(new Map(Object.entries(days[i]?.assets ?? {}))).toEqual(
      new Map(held.map(([id, { q, p }]) => [id, { q: near(q), p: near(p) }])),
    );
  }
}

describe('importing an exported workbook gives the same figures', () => {
  it('with its plan and assets, also after LibreOffice has saved the workbook', () => {
    const resaved = readFileSync(new URL('saved-by-libreoffice.xlsx', import.meta.url));
    for (const bytes of [exportTestDiary(createEdgeCaseDiary()).build(), resaved]) {
      expectBack(createEdgeCaseDiary(), bytes, 6);
      expect(importFiles([{ name: 'март.xlsx', bytes }])).toMatchObject({
        plan: { [CATEGORY_NAMES.fund]: 0.2, [CATEGORY_NAMES.flat]: 0.5, [CATEGORY_NAMES.odd]: 0.3 },
        assets: [{ id: 'BTC', cat: 'Биткоин долгосрок' }, { id: 'ETH' }, { id: 'USDT', kind: 'cash', sym: null }],
        report: [{ file: 'март.xlsx', month: '2024-03', days: 6, assets: true }],
      });
    }
  });

  it('for any random history of operations and prices', () => {
    // These names could be mistaken for something else: `__proto__` for an object's prototype, and
    // `Подытог` for a subtotal in a table.
    const cats = [CATEGORY_NAMES.flat, CATEGORY_NAMES.odd, '__proto__', 'Подытог'];
    const coins = ['BTC', '__proto__', 'A&B'];
    // Dividing by a prime gives amounts with long fractions, from about 0.001 to 1003, so rounding
    // on the way through the workbook would show.
    const amount = integer({ min: 1, max: 1e6 }).map((n) => n / 997);
    const change = record({
      d: integer({ min: 0, max: 6 }).map(nthDay),
      type: constantFrom(...(['buy', 'sell', 'deposit', 'withdraw', 'income'] as const)),
      asset: constantFrom(...coins),
      cat: constantFrom(...cats),
      fund: constantFrom('USDT', 'ext'),
      qty: amount,
      price: amount,
    });
    // Each inner array has one price for each of the three coins. At least two days are needed
    // because a column with a single date doesn't count as a column of dates.
    const prices = array(array(amount, { minLength: 3, maxLength: 3 }), { minLength: 2, maxLength: 8 });
    assert(
      property(array(change, { maxLength: 12 }), prices, (changes, closes) => {
        const doc = createDiary({
          assets: [USDT, ...coins.map((id) => createCoin(id, { cat: CATEGORY_NAMES.flat }))],
          ops: [
            createOperation(nthDay(0), 'deposit', { asset: 'USDT', qty: 10 }),
            ...changes.map((one) => createOperation(one.d, one.type, one)),
          ],
          days: closes.map((of, i) =>
            createClosedDay(nthDay(i), Object.fromEntries(coins.map((id, at) => [id, of[at] ?? 1]))),
          ),
        });
        expectBack(doc, exportTestDiary(doc).build());
      }),
    );
  });
});

describe('importing a workbook that a user keeps by hand', () => {
  it('finds the totals on any sheet, under headers of one or two rows', async () => {
    const { days } = await imported({
      [SHEET_NAMES.totals]: [['no table here']],
      Лист1: [
        [null, null, null, null, null, 'Биткоин'],
        [null, '$', 'Доллар', 'Доллар', 'Доллар'],
        [D1, 10, 90, 92, 99, 60_000],
        ['2024-07-02', 11, 'n/a'],
        ['2024-02-30', 12],
        [on('2024-07-03'), 'none', 91],
        ['Итог', 11],
      ],
    });
    // On 1 July the third `Доллар` column (99) is ignored. 2 July is a date stored as text, and
    // loses only its unreadable rate. The other rows are dropped: 30 February doesn't exist, 3
    // July has no number under `$`, and the last row has no date.
    expect(days).toEqual([
      { d: '2024-07-01', usd: 10, fx: 90, fxBuy: 92, btcPx: 60_000 },
      { d: '2024-07-02', usd: 11 },
    ]);
  });

  it('adds up categories that have several names, and stops at the next date column', async () => {
    const { days } = await imported({
      [SHEET_NAMES.categories]: [
        ['АКТИВЫ $'],
        [null, ' СПЕКУЛЯЦИИ ', 'Изменение', 'трейдинг', 'Изм. %', 'биткоин  долгосрок', 'Дата', 'Золото'],
        [D1, 1, 100, 2, 100, 5, D1, 9000],
        [D2, null, 100, null, null, null, D2, 9000],
      ],
    });
    // Two names of one category give 1 + 2 = 3, without the columns of changes. Column 6 holds two
    // dates and so starts another table, which keeps 9000 out. The second day has no values, hence
    // `undefined`.
    expect(days.map(({ cats }) => cats)).toEqual([{ Трейдинг: 3, 'Биткоин долгосрок': 5 }, undefined]);
  });

  it('reads quantities with their prices, and adds up two pairs of the same ticker', async () => {
    const { days, assets } = await imported({
      [SHEET_NAMES.quantities]: [
        ['Количество активов'],
        ['Дата', 'GOLD', 'Курс', 'XAUT', 'Курс', 'USDT', 'Курс', 'new', 'Курс', 'alone'],
        [D1, 1, 2000, 3, 2400, 50, 0.99, 0, 7, 1],
        [D2, 0, 2000],
      ],
    });
    // `GOLD` and `XAUT` are one ticker: 1 + 3 = 4 units at (1 × 2000 + 3 × 2400) / 4 = 2300. The
    // price of USDT is set to 1, and `alone` has no price column beside it. The second day has a
    // row with nothing held, so it gives an empty object, not `undefined`.
    expect(days.map((day) => day.assets)).toEqual([{ XAUT: { q: 4, p: 2300 }, USDT: { q: 50, p: 1 } }, {}]);
    // `new` is listed although its quantity is zero, because assets come from the headers.
    expect(assets).toMatchObject([{ id: 'XAUT' }, { id: 'USDT' }, { name: 'new', sym: 'NEWUSDT', cat: 'Прочее' }]);
  });

  it('reads plans and notes', async () => {
    const label = 'Соотношение (по плану)';
    const result = await imported({
      [SHEET_NAMES.plan]: [
        ['Слева', null, 'Альта', 'Подытог', 'Другое', 'Итого'],
        [0.1, label, 1, 0.2, 1.5, 1],
      ],
      [SHEET_NAMES.subPlans]: [['unread'], [null, 'BTC'], [label, 1]],
      [SHEET_NAMES.subPlansMisspelt]: [
        [null, 'Состав акций', null, null, null, 'Своё'],
        [null, 'COIN', 'MSTR', 'Итого', 'ETH', null, 'SOL'],
        [label, 0.4, 0.6, 1, 0.5, label, 2],
      ],
      [SHEET_NAMES.notes]: [[' Купил ', D1, D2, 5, 'золото'], [D2, 7], [D1, 'Купил золото'], ['без даты']],
    });
    // 0.1 is left of the label, 1.5 is too high for a share, and `Итого` is a total.
    expect(result.plan).toEqual({ Альта: 1, Подытог: 0.2 });
    // `Итого` ends the first group before `ETH`. Weights within a category have no upper limit, so
    // 2 is kept.
    expect(result.subPlans).toEqual({ 'Токены акций': { COINon: 0.4, MSTRon: 0.6 }, Своё: { SOL: 2 } });
    // The first and third rows give the same day and text, so they become one note.
    expect(result.notes).toEqual([{ d: '2024-07-01', text: 'Купил золото' }]);
  });

  it('is fast even when a sheet has a cell in its last row and column', () => {
    const workbook = new Workbook();
    for (const name of Object.values(SHEET_NAMES)) {
      // The far cell is in the last row and column that a sheet can have. Looping over the whole
      // range instead of the stored cells would take billions of steps.
      const sheet = workbook.sheet(name).set(1, 1, '$').set(1_048_575, 16_383, '2024-07-09');
      for (const row of [2, 3]) sheet.set(row, 0, `2024-07-0${row}`).set(row, 1, 1);
    }
    expect(importFiles([{ name: 'a', bytes: workbook.build() }]).days).toHaveLength(2);
  });
});

describe('importing several files', async () => {
  // Runs from 30 June to 2 August, so it overlaps the August file, which starts on 31 July.
  const july = await file('july.xlsx', { [SHEET_NAMES.totals]: totals('2024-06-30', 34, 7) });
  const august = await file('august.xlsx', { [SHEET_NAMES.totals]: totals('2024-07-31', 32, 8) });
  const year = await file('year.xlsx', { [SHEET_NAMES.totals]: totals('2024-01-01', 12, 99, 30) });

  it('takes each day from the workbook of its month, and from the last such file when there are several', async () => {
    const again = await file('again.xlsx', { [SHEET_NAMES.totals]: totals('2024-08-02', 2, 9) });
    const { days, report } = importFiles([august, again, july, year]);
    const worth = (day: string): number | undefined => days.find(({ d }) => d === `2024-${day}`)?.usd;
    // 31 July stays with the July file, while 1 August passes from July (7) to August (8). Both
    // August files have 2 August, and the one selected later wins (9). The yearly summary provides
    // no days.
    expect(['01-01', '06-30', '07-31', '08-01', '08-02'].map(worth)).toEqual([undefined, 7, 7, 8, 9]);
    expect(report.map((line) => Object.values(line).join())).toEqual([
      'year.xlsx,,0,false,true',
      'july.xlsx,2024-07,31,false',
      'august.xlsx,2024-08,31,false',
      'again.xlsx,2024-08,2,false',
    ]);
  });

  it('accepts files in an archive, and reports a bad file without stopping the others', async () => {
    const zipped = createTestArchive({
      '2024/july.XLSX': july.bytes,
      '2024/~$july.xlsx': '',
      '__MACOSX/july.xlsx': '',
      'a.txt': '',
    });
    const { report, errors } = importFiles([
      { name: 'packed.xlsx', bytes: utf8Encode('Rar!…') },
      { name: 'all.ZIP', bytes: zipped.finish() },
      await file('blank.xlsx', {
        [SHEET_NAMES.totals]: [['', '$'], [D1], [D2]],
        [SHEET_NAMES.assetValues]: totals('2024-07-01', 2, 1),
      }),
    ]);
    // Only the real workbook is taken from the archive, without its folder and despite its
    // upper-case extension.
    expect(report.map((line) => line.file)).toEqual(['july.XLSX']);
    // The RAR file is recognised by its first bytes, not its name. Its error comes first because
    // RAR files are collected before any workbook is read.
    expect(errors).toEqual([
      { file: 'packed.xlsx', error: expect.stringContaining('Архив RAR не поддерживается') },
      { file: 'blank.xlsx', error: 'В файле «blank.xlsx» не найден лист с динамикой портфеля ($, Руб, BTC)' },
    ]);
  });

  // A bad workbook is reported after its file name. A bad ZIP archive stops the whole import, even
  // beside a good report, and its message has no file name, which `^` checks.
  it.each([
    [[], 'Нет файлов .xlsx'],
    [[year, year], 'Это сводные файлы по месяцам'],
    [[{ name: 'a.doc', bytes: utf8Encode('text') }], 'a.doc: Файл не является ZIP/XLSX архивом'],
    [[july, { name: 'b.zip', bytes: utf8Encode('text') }], /^Файл не является ZIP/],
  ])('fails with a reason when there is nothing to import: %#', (files, message) =>
    expect(() => importFiles(files)).toThrow(message),
  );
});
