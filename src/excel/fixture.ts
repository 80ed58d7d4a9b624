/** Diaries and workbooks for tests and benchmarks. */
import ExcelJS from 'exceljs';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation, USDT } from '../diary/fixture';
import type { Day, Diary } from '../diary/types';
import { createExportPeriod } from './export/export-period';
import { createReportWorkbook } from './export/workbook';
import type { Workbook } from './write/workbook';
import { ZipWriter } from './zip/writer';

// Not translated: category names as users enter them.
export const CATEGORY_NAMES = { fund: 'Валютный фонд', flat: 'Измайлово', odd: `R&D <"it's">` };

/**
 * A diary of six days in March with cases that are difficult to export: coins bought in the middle of the period, a
 * coin in two categories, a cash fund with a negative value on the 4th, and all money withdrawn on the 6th.
 */
export function createEdgeCaseDiary(): Diary {
  const { fund, flat, odd } = CATEGORY_NAMES;
  return createDiary({
    categories: [
      { name: fund, plan: 0.2, color: '#26A17B', fund: true },
      { name: flat, plan: 0.5, color: '#F7931A' },
      { name: odd, plan: 0.3, color: 'red' },
    ],
    assets: [USDT, createCoin('BTC', { cat: flat }), createCoin('ETH', { cat: odd })],
    ops: [
      createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1000, price: 1 }),
      createOperation('2024-03-02', 'buy', {
        asset: 'BTC',
        qty: 0.01,
        price: 50_000,
        fund: 'USDT',
        ex: 'okx',
        time: '09:30',
      }),
      createOperation('2024-03-02', 'note', { note: '=1+1', time: '08:00' }),
      createOperation('2024-03-03', 'buy', { asset: 'BTC', qty: 0.002, price: 52_000, fund: 'ext', cat: odd }),
      createOperation('2024-03-04', 'buy', { asset: 'ETH', qty: 0.25, price: 3000, fund: 'USDT', fee: 2 }),
      createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 252, price: 1 }),
      createOperation('2024-03-06', 'withdraw', { asset: 'BTC', qty: 0.012, price: 55_000 }),
      createOperation('2024-03-06', 'withdraw', { asset: 'ETH', qty: 0.25, price: 3200 }),
    ],
    days: [50_000, 51_000, 52_000, 54_000, 55_000, 55_000].map((BTC, i) =>
      createClosedDay(`2024-03-0${i + 1}`, { BTC, ETH: i < 4 ? 3000 : 3200 }, { fx: i < 4 ? 90 + i : 95, fxBuy: 96 }),
    ),
  });
}

export function exportTestDiary(doc: Diary, from: Day | null = null, to: Day | null = null): Workbook {
  const period = createExportPeriod(computeDiaryOn(doc, '2025-01-01'), from, to);
  return createReportWorkbook(period, {
    getAmount: ({ qty = NaN, price = NaN }) => qty * price,
    getExchangeName: (id) => id.toUpperCase(),
    getPortfolioName: (id) => `№ ${id}`,
  });
}

export function createTestArchive(parts: Readonly<Record<string, string | Uint8Array<ArrayBuffer>>>): ZipWriter {
  const archive = new ZipWriter();
  for (const [name, data] of Object.entries(parts)) archive.add(name, data);
  return archive;
}

export type WorksheetRows = readonly (readonly (string | number | Date | null)[])[];

/**
 * Creates an Excel file with the ExcelJS library instead of the app's own code. `sheets` contains the rows of each
 * sheet by the sheet's name.
 */
export async function createWorkbookWithExcelJs(
  sheets: Readonly<Record<string, WorksheetRows>>,
): Promise<Uint8Array<ArrayBuffer>> {
  const workbook = new ExcelJS.Workbook();
  for (const [name, rows] of Object.entries(sheets)) workbook.addWorksheet(name).addRows(rows.map((row) => [...row]));
  return new Uint8Array(await workbook.xlsx.writeBuffer());
}

/**
 * Reads an Excel file that the app has written. Uses the ExcelJS library, to check that other programs can read the
 * file, too.
 */
export function readWithExcelJs(bytes: Uint8Array<ArrayBuffer>): Promise<ExcelJS.Workbook> {
  return new ExcelJS.Workbook().xlsx.load(bytes.buffer);
}
