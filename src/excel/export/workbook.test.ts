import { afterEach, describe, expect, it, vi } from 'vitest';
import { createLiveView } from '../../diary/days/live-view';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../diary/rates/market-snapshot';
import { i18n } from '../../foundation/i18n';
import { createEdgeCaseDiary, exportTestDiary, readWithExcelJs, CATEGORY_NAMES } from '../fixture';
import { SHEET_NAMES } from '../monthly/layout';
import { parseColumnLetters, parseCellReference } from '../read/references';
import type { ExportedCell } from '../write/sheet';
import type { Workbook } from '../write/workbook';
import { getWorkbookFileName } from './file-name';
import { createExportPeriod } from './export-period';
import { createReportWorkbook } from './workbook';

const whole = exportTestDiary(createEdgeCaseDiary());
const names = ({ sheets }: Workbook): string[] => sheets.map(({ name }) => name);
const report = (d: string, usd: number) => ({ d, usd, rub: usd * 90, btc: usd / 1000, cats: { Старая: usd } });

function cell(workbook: Workbook, sheet: keyof typeof SHEET_NAMES, place: string): ExportedCell | undefined {
  const { r = 0, c = 0 } = parseCellReference(place) ?? {};
  return workbook.sheets.find(({ name }) => name === SHEET_NAMES[sheet])?.rows.get(r)?.[c];
}

describe('the exported workbook of a period', () => {
  it('can be read by another library, and a note that looks like a formula stays text', async () => {
    const read = await readWithExcelJs(await whole.buildAsync());
    const row = (sheet: string, number: number): unknown => read.getWorksheet(sheet)?.getRow(number).values;
    const text = (sheet: string, number: number): string => Object.values(row(sheet, number) ?? {}).join('|');
    const second = new Date('2024-03-02');
    expect(read.worksheets.map(({ name }) => name)).toEqual(names(whole));
    expect(text(SHEET_NAMES.quantities, 2)).toBe('Дата|BTC|Курс|ETH|Курс|USDT|Курс');
    expect(text(SHEET_NAMES.plan, 3)).toBe(`${Object.values(CATEGORY_NAMES).join('|')}|Итог`);
    expect(Object.values(row(SHEET_NAMES.operations, 3) ?? {})).toEqual([second, '08:00', 'Заметка', '=1+1']);
    expect(Object.values(row(SHEET_NAMES.operations, 4) ?? {})).toEqual(
      [
        [second, '09:30', 'Покупка', 'BTC'],
        [0.01, 50_000, 500],
        ['USDT', 'OKX'],
      ].flat(),
    );
    expect(whole.sheets.at(-1)?.charts.map(({ series }) => series.length)).toEqual([1, 1, 3, 1]);
  });

  it.each<[string, keyof typeof SHEET_NAMES, string, number | null, string | null]>([
    ['a column without gaps finds its last cell', 'totals', 'F9', 0, 'INDEX(F$3:F$8,COUNTA(F$3:F$8))'],
    ['a coin bought in mid-period stands alone', 'quantities', 'B8', 0.012, null],
    ['a value is its quantity times its price', 'assetValues', 'C4', 510, 'Активы!B4*Активы!C4'],
    ['changes add up without the opening row', 'assetValues', 'D8', 46, 'SUM(D4:D7)'],
    ['a category changes by the units that it held', 'categories', 'F6', 20, null],
    ['a category also changes by its units of a coin that belongs to another one', 'categories', 'I6', 4, null],
    ['taking everything out is no loss in rubles', 'totals', 'G8', 0, null],
    ['taking everything out is no loss in bitcoin', 'totals', 'J8', 0, null],
    ['money put in is no gain in rubles', 'totals', 'G5', 1020 * 92 - 1010 * 91, null],
    ['the plan adds up', 'plan', 'F4', 1, 'SUM(C4:E4)'],
  ])('%s', (_, sheet, place, value, formula) => {
    expect(cell(whole, sheet, place)).toMatchObject({ v: expect.closeTo(value ?? NaN, 6), f: formula });
  });

  it('gives a note a row that is high enough for all its lines, up to the highest that Excel allows', () => {
    const notes = ['one line', 'three\n\nlines', 'x'.repeat(2000)];
    const doc = createDiary({
      ops: [
        createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 }),
        ...notes.map((note) => createOperation('2024-03-02', 'note', { note })),
      ],
      days: [createClosedDay('2024-03-02', {})],
    });
    const sheet = exportTestDiary(doc).sheets.find(({ name }) => name === SHEET_NAMES.operations);
    expect([...(sheet?.heights ?? [])]).toEqual([
      [3, 45],
      [4, 409],
    ]);
  });

  it('shows no price change caused by a share split on the day of the split', () => {
    const doc = createDiary({
      ops: [
        createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 5, price: 1000, cat: 'BTC' }),
        createOperation('2024-03-02', 'adjust', { asset: 'BTC', value: 50, times: 10, time: '00:00' }),
      ],
      days: [createClosedDay('2024-03-01', { BTC: 1000 }), createClosedDay('2024-03-02', { BTC: 101 })],
    });
    const split = exportTestDiary(doc);
    const changes = [
      cell(split, 'assetValues', 'D4'),
      cell(split, 'assetValues', 'E5'),
      cell(split, 'categories', 'C4'),
    ];
    expect(changes.map((one) => one?.v)).toEqual([50, 0.01, 50].map((change) => expect.closeTo(change, 9)));
  });

  it('computes the total as a sum of the categories only where they add up to it', () => {
    expect(cell(whole, 'totals', 'C6')?.f).toBe(
      ['B6', 'E6', 'H6'].map((at) => `'${SHEET_NAMES.categories}'!${at}`).join('+'),
    );
    const doc = createDiary({
      ops: [createOperation('2024-03-01', 'buy', { asset: 'BTC', qty: 1, price: 1000, fund: 'USDT' })],
      days: [createClosedDay('2024-03-01', { BTC: 1100 })],
    });
    const oneRow = exportTestDiary(doc);
    expect(cell(oneRow, 'totals', 'C3')).toMatchObject({ v: 100, f: null });
    expect(cell(oneRow, 'totals', 'D4')).toMatchObject({ v: 0, f: null });
    expect(names(oneRow)).not.toContain(SHEET_NAMES.charts);
  });

  it('widens a column only when its figures would not fit', () => {
    const { cols } = whole.sheets.find(({ name }) => name === SHEET_NAMES.totals) ?? {};
    expect(['F', 'G', 'J'].map((column) => cols?.get(parseColumnLetters(column)))).toEqual([
      13,
      10,
      '-0.00019608 '.length,
    ]);
  });

  it('has no sheets of assets when the reports have no quantities, and shows no change across missing days', () => {
    const workbook = exportTestDiary(createDiary({ days: [report('2024-01-01', 100), report('2024-06-01', 900)] }));
    expect(names(workbook)).toEqual(
      ['categories', 'totals', 'plan', 'results', 'operations', 'charts'].map((key) => Reflect.get(SHEET_NAMES, key)),
    );
    expect(['D4', 'G4', 'J4', 'M4'].map((place) => cell(workbook, 'totals', place)?.v)).toEqual([0, 0, 0, 90]);
    expect(cell(workbook, 'categories', 'C4')?.v).toBe(800);
    expect(cell(workbook, 'operations', 'A2')?.v).toBe('За период операций нет');
  });
});

it('a period starts with the day before it, and includes today only when it extends to today', () => {
  const book = computeDiaryOn(createEdgeCaseDiary(), '2024-03-07');
  const live = createLiveView(book, {}, '2024-03-07', NO_BITCOIN_AND_USDC_PRICES);
  const days = (from: string, to: string, today = live): string =>
    createExportPeriod(book, from, to, today).rows.reduce((all, { d }) => all + d.at(-1), '');
  expect([days('', '2024-03-02'), days('2024-03-04', '2024-03-05'), days('2024-03-07', '')]).toEqual([
    '12',
    '345',
    '67',
  ]);
  expect(createExportPeriod(book, '2024-03-04', '2024-03-05').ops.map(({ d }) => d)).toEqual([
    '2024-03-04',
    '2024-03-05',
  ]);
  expect(() => createExportPeriod(book, '2024-03-07', null)).toThrow('Нет данных за выбранный период');
});

it('the results sheet shows the gain of each year and month, and has a chart of the months for a longer period', () => {
  const days = ['2023-11-30', '2023-12-30', '2023-12-31', '2024-01-01', '2024-02-10'];
  const prices = [100, 120, 110, 99, 132];
  const doc = createDiary({
    ops: [
      createOperation('2023-11-30', 'deposit', { asset: 'BTC', qty: 1, price: 100 }),
      createOperation('2024-01-01', 'deposit', { asset: 'USDT', qty: 50 }),
    ],
    days: days.map((d, i) => createClosedDay(d, { BTC: prices[i] ?? 0 })),
  });
  const workbook = exportTestDiary(doc);
  const row = (number: number) => ['B', 'C', 'D', 'E'].map((at) => cell(workbook, 'results', at + number)?.v);
  expect([3, 4, 8, 9, 10, 11].map(row)).toEqual(
    [
      [100, 10, 0.1, 110],
      [50, 22, (149 / 160) * (182 / 149) - 1, 182],
      [100, 0, 0, 100],
      [0, 10, 0.1, 110],
      [50, -11, 149 / 160 - 1, 149],
      [0, 33, 182 / 149 - 1, 182],
    ].map((figures) => figures.map((figure) => expect.closeTo(figure, 9))),
  );
  expect(workbook.sheets.at(-1)?.charts.at(-1)).toMatchObject({
    bars: true,
    series: [{ ref: "'Итоги'!$C$8:$C$11", vals: [0, 10, -11, 33] }],
  });
  expect(names(exportTestDiary(doc, '2024-01-01', '2024-01-31'))).not.toContain(SHEET_NAMES.results);
});

it('a month with a loss has a negative return, even if the portfolio had grown while it was small', () => {
  const prices = { '2024-01-01': 100, '2024-01-10': 150, '2024-01-31': 120, '2024-02-01': 120 };
  const doc = createDiary({
    ops: [
      createOperation('2024-01-01', 'deposit', { asset: 'BTC', qty: 1, price: 100 }),
      createOperation('2024-01-10', 'deposit', { asset: 'BTC', qty: 99, price: 150 }),
    ],
    days: Object.entries(prices).map(([d, price]) => createClosedDay(d, { BTC: price })),
  });
  const workbook = exportTestDiary(doc);
  expect(cell(workbook, 'results', 'C7')?.v).toBe(50 - 3000);
  expect(cell(workbook, 'results', 'D7')?.v).toBeLessThan(0);
});

it('an export of all time includes operations from before and after the valued days, and what each conversion gave', () => {
  const doc = createEdgeCaseDiary();
  doc.ops.unshift(createOperation('2020-05-01', 'transfer', { asset: 'USDT', qty: 0, toAsset: 'ETH', toQty: 1234.5 }));
  doc.days = doc.days.slice(3, 5);
  const workbook = exportTestDiary(doc);
  expect(cell(workbook, 'operations', 'I2')?.v).toMatch(/^1\s234,5 ETH$/);
  expect(workbook.sheets.find(({ name }) => name === SHEET_NAMES.operations)?.rows.size).toBe(1 + doc.ops.length);
  expect(cell(workbook, 'totals', 'C6')?.v).toMatch(/с 4 марта 2024.+с 1 мая 2020/);
});

it.each(['en', 'de'])('the workbook is in Russian also when the app’s language is "%s"', (lang) => {
  i18n.set(lang);
  const { sheets } = exportTestDiary(createEdgeCaseDiary());
  i18n.set('ru');
  for (const [i, { rows, charts }] of sheets.entries()) {
    expect(rows).toEqual(whole.sheets[i]?.rows);
    expect(charts).toEqual(whole.sheets[i]?.charts);
  }
});

it('the operations sheet shows what a correction changed, and in a combined portfolio which portfolio an operation belongs to', () => {
  const doc = createEdgeCaseDiary();
  doc.ops.push(createOperation('2024-03-01', 'adjust', { asset: 'USDT', value: 900, pf: '7', time: '13:00' }));
  const workbook = exportTestDiary(doc);
  const row = ['D3', 'E3', 'I3', 'K3'].map((place) => cell(workbook, 'operations', place)?.v);
  expect(row).toEqual(['USDT', -100, 'стало 900 USDT', '№ 7']);
  expect(cell(whole, 'operations', 'K1')?.v).toBe('Комментарий');
});

it('the operations sheet names the categories between which dollars were moved, and those whose units were set', () => {
  const doc = createEdgeCaseDiary();
  const { fund, flat } = CATEGORY_NAMES;
  doc.ops.push(
    createOperation('2024-03-01', 'realloc', { fromCat: fund, toCat: flat, value: 100, time: '13:00' }),
    createOperation('2024-03-01', 'compose', { cat: flat, parts: { USDT: 100 }, time: '14:00' }),
  );
  const workbook = createReportWorkbook(createExportPeriod(computeDiaryOn(doc, '2025-01-01')), {
    getAmount: () => undefined,
    getExchangeName: String,
    getPortfolioName: String,
  });
  const cells = ['C3', 'E3', 'H3', 'I3', 'C4', 'I4'].map((place) => cell(workbook, 'operations', place)?.v);
  expect(cells).toEqual(['Перераспределение', NaN, 100, `${fund} → ${flat}`, 'Состав', flat]);
});

it('without a planned weight, the composition has no deviations from a plan', () => {
  const doc = createEdgeCaseDiary();
  for (const category of doc.categories) category.plan = 0;
  const lines = [whole, exportTestDiary(doc)].map((workbook) =>
    ['B4', 'B5', 'B6', 'B7', 'B8', 'B9'].filter((place) => cell(workbook, 'plan', place)),
  );
  expect(lines.map(({ length }) => length)).toEqual([6, 4]);
});

it.each([
  [[0.5, 0.29, 0.21], '0%'],
  [[0.5, 0.375, 0.125], '0.0%'],
])('the planned weights %j have decimals only if they need them', async (weights, format) => {
  const doc = createEdgeCaseDiary();
  for (const [i, category] of doc.categories.entries()) category.plan = weights[i] ?? 0;
  const read = await readWithExcelJs(await exportTestDiary(doc).buildAsync());
  expect(read.getWorksheet(SHEET_NAMES.plan)?.getCell('C4').numFmt).toBe(format);
});

it('a withdrawal changes no return, neither in dollars nor in rubles', () => {
  const doc = createDiary({
    ops: [
      createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 2, price: 100 }),
      createOperation('2024-03-02', 'withdraw', { asset: 'BTC', qty: 1, price: 110 }),
    ],
    days: [100, 110].map((BTC, i) => createClosedDay(`2024-03-0${i + 1}`, { BTC }, { fx: 90 })),
  });
  const workbook = exportTestDiary(doc);
  expect(['E4', 'H4', 'K4'].map((place) => cell(workbook, 'totals', place)?.v)).toEqual([0.1, 0.1, 0]);
});

describe('the file name of an export', () => {
  afterEach(() => vi.useRealTimers());
  it.each([
    ['2024-02-01', '2024-02-29', '2.Инвестиции (февраль 2024).xlsx'],
    ['2024-03-01', '2024-03-07', '3.Инвестиции (март 2024).xlsx'],
    ['2024-02-02', '2024-02-29', 'Инвестиции (02.02.24 — 29.02.24).xlsx'],
    ['2024-01-01', '2024-02-29', 'Инвестиции (01.01.24 — 29.02.24).xlsx'],
    ['', '2024-02-29', 'Инвестиции.xlsx'],
  ])('of the period from %s to %s', (from, to, name) => {
    vi.setSystemTime(new Date(2024, 2, 7, 12));
    expect(getWorkbookFileName(from, to)).toBe(name);
  });
});
