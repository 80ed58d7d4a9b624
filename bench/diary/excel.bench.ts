/**
 * The time to write and read a workbook with five years of 40 assets, compared with the library ExcelJS. Also checks
 * that the time to read broken XML doesn't grow much faster than its size.
 */
import ExcelJS from 'exceljs';
import { exportTestDiary, createTestArchive, readWithExcelJs } from '../../src/excel/fixture';
import { readWorkbook } from '../../src/excel/read/workbook';
import { addDays } from '../../src/foundation/time/days';
import { FIRST_DAY, createLongHistory } from '../long-history';
import { getLastMedian, measure } from '../measure';

const ASSETS = 40;
const LAST = addDays(FIRST_DAY, 5 * 365);

const doc = createLongHistory();
doc.assets = doc.assets.slice(0, ASSETS);
const kept = (id: string | undefined): boolean => !id || doc.assets.some((asset) => asset.id === id);
doc.ops = doc.ops.filter(({ d, asset, toAsset }) => d <= LAST && kept(asset) && kept(toAsset));
doc.days = doc.days.filter(({ d }) => d <= LAST);

const exportedWorkbook = exportTestDiary(doc);
const file = await exportedWorkbook.buildAsync();

/**
 * Writes the cells of the exported workbook with ExcelJS, all in one style. These cells are already computed, while the
 * measured time of the app's own export includes computing them.
 */
function writeWithExcelJs(): Promise<unknown> {
  const workbook = new ExcelJS.Workbook();
  const style = { numFmt: '#,##0.00' };
  for (const { name, rows } of exportedWorkbook.sheets) {
    const sheet = workbook.addWorksheet(name);
    for (const [row, cells] of rows) {
      cells.forEach(({ v, f }, column) => {
        const cell = sheet.getCell(row + 1, column + 1);
        const value = Number.isNaN(v) ? null : v;
        cell.value = f ? { formula: f, result: value ?? undefined } : value;
        cell.style = style;
      });
    }
  }
  return workbook.xlsx.writeBuffer();
}

await measure('exceljs writes five years of 40 assets', writeWithExcelJs);
await measure('the export writes them', () => exportTestDiary(doc).buildAsync(), { limitHere: getLastMedian() / 2 });
await measure('exceljs reads that workbook', () => readWithExcelJs(file));
await measure('the reader reads it', () => readWorkbook(file), { limitHere: getLastMedian() });

/** Returns a workbook whose XML has unclosed cells, tags and quotes, each repeated `times` times. */
function createBrokenWorkbook(times: number): Uint8Array {
  return createTestArchive({
    'xl/workbook.xml': '<sheet name="a" r:id="1"/>',
    'xl/_rels/workbook.xml.rels': '<Relationship Id="1" Target="a.xml"/>',
    'xl/a.xml': `<sheetData>${['<c r="A1"><v>1', '<c r="', '<', '<c><is><t>'].map((piece) => piece.repeat(times)).join('')}`,
  }).finish();
}
const [short, long] = [createBrokenWorkbook(30_000), createBrokenWorkbook(300_000)];
await measure('a megabyte of broken XML is read', () => readWorkbook(short));
await measure('ten times as much of it', () => readWorkbook(long), { limitHere: 20 * getLastMedian() });
