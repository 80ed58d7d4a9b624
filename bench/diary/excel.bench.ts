/** The time to write and read a workbook with five years of 40 assets, compared with the library ExcelJS. */
import ExcelJS from 'exceljs';
import { exportTestDiary, createTestArchive, readWithOtherProgram } from '../../src/excel/fixture';
import { readWorkbook } from '../../src/excel/read/workbook';
import { addDays } from '../../src/foundation/time/days';
import { FIRST, longHistory } from '../history';
import { lastMedian, measure } from '../measure';

const ASSETS = 40;
const LAST = addDays(FIRST, 5 * 365);

const doc = longHistory();
doc.assets = doc.assets.slice(0, ASSETS);
const kept = (id: string | undefined): boolean => !id || doc.assets.some((asset) => asset.id === id);
doc.ops = doc.ops.filter(({ d, asset, toAsset }) => d <= LAST && kept(asset) && kept(toAsset));
doc.days = doc.days.filter(({ d }) => d <= LAST);

const ours = exportTestDiary(doc);
const file = await ours.buildAsync();

/**
 * Only writes cells that are already computed, with one style. The time of the app's own export includes computing
 * them.
 */
function writeForeign(): Promise<unknown> {
  const workbook = new ExcelJS.Workbook();
  const style = { numFmt: '#,##0.00' };
  for (const { name, rows } of ours.sheets) {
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

await measure('exceljs writes five years of 40 assets', writeForeign);
await measure('the export writes them', () => exportTestDiary(doc).buildAsync(), { limitHere: lastMedian() / 2 });
await measure('exceljs reads that workbook', () => readWithOtherProgram(file));
await measure('the reader reads it', () => readWorkbook(file), { limitHere: lastMedian() });

/** XML with unclosed cells, tags and quotes, repeated `times` times. */
function broken(times: number): Uint8Array {
  return createTestArchive({
    'xl/workbook.xml': '<sheet name="a" r:id="1"/>',
    'xl/_rels/workbook.xml.rels': '<Relationship Id="1" Target="a.xml"/>',
    'xl/a.xml': `<sheetData>${['<c r="A1"><v>1', '<c r="', '<', '<c><is><t>'].map((piece) => piece.repeat(times)).join('')}`,
  }).finish();
}
const [short, long] = [broken(30_000), broken(300_000)];
await measure('a megabyte of broken XML is read', () => readWorkbook(short));
await measure('ten times as much of it', () => readWorkbook(long), { limitHere: 20 * lastMedian() });
