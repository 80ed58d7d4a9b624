/*
 * Checks written workbooks from the outside. Values, styles and layout are read back with ExcelJS,
 * so that an error shared by this program's writer and reader can't hide. Difficult texts go
 * through the program's own reader, and the numbering of charts is checked in the XML of the
 * single files.
 */
import { expect, it } from 'vitest';
import { utf8Decode } from '../../foundation/bytes';
import { readWithExcelJs } from '../fixture';
import { readWorkbook } from '../read/workbook';
import { listZipEntries } from '../zip/read';
import type { WorkbookChart } from './chart';
import { quoteSheetName, formatCellReference } from './references';
import { Workbook } from './workbook';

/**
 * Builds the workbook once and returns a function that reads its files as text. A path that
 * doesn't exist gives an empty text, so the expectation fails instead of the reading.
 */
function partsOf(workbook: Workbook): (path: string) => string {
  const { files } = listZipEntries(workbook.build());
  return (path) => utf8Decode(files.get(path)?.read() ?? new Uint8Array());
}

it('another library reads the values, styles and layout of a written workbook', async () => {
  const workbook = new Workbook();
  // The name has 46 characters and is cut to 31: the 6 of "A & B " and 25 of the 40 "x".
  const sheet = workbook.sheet(`A & B ${'x'.repeat(40)}`);
  const style = { fmt: '0.0 "₽"', bold: true, color: 'FF0000', fill: '00FF00', align: 'right', border: true };
  // The cells are set out of order and one is set twice. The last value counts, NaN leaves B1
  // empty but styled, and "=1+1" without a formula argument stays a text.
  sheet.set(1, 1, 'replaced').set(1, 1, 1e-7, style).set(0, 2, true).set(0, 0, '=1+1').set(0, 1, NaN, style);
  // Neither colour is a hex number, so A3 must get no fill and the default font colour. The
  // formulas are given with and without "=", and both are read back without it.
  sheet.set(2, 0, 3, { fill: '"/><x', color: 'red' }, '=1+2').set(2, 1, 'ab', null, '"a"&"b"');
  sheet.width(1, 20).merge(3, 0, 3, 2).heights.set(1, 30);
  Object.assign(sheet, { freeze: { r: 1, c: 0 }, tab: '123456', noGrid: true });
  // The width of 300 exceeds the 280 characters of a page, so two pages side by side are needed
  // and the frozen column is repeated in print.
  Object.assign(workbook.sheet('empty').width(0, 300), { freeze: { r: 2, c: 1 } });

  const [read, empty] = (await readWithExcelJs(await workbook.buildAsync())).worksheets;
  expect([read?.name, empty?.rowCount]).toEqual([`A & B ${'x'.repeat(25)}`, 0]);
  expect(['A1', 'B1', 'C1', 'B2', 'A3', 'B3'].map((place) => read?.getCell(place).value)).toEqual([
    '=1+1',
    null,
    true,
    1e-7,
    { formula: '1+2', result: 3 },
    { formula: '"a"&"b"', result: 'ab' },
  ]);
  expect(read?.getCell('B1').style).toMatchObject({
    numFmt: '0.0 "₽"',
    font: { bold: true, size: 11, color: { argb: 'FFFF0000' } },
    fill: { fgColor: { argb: 'FF00FF00' } },
    border: { top: { style: 'thin', color: { argb: 'FFC9D3E6' } } },
    alignment: { horizontal: 'right', vertical: 'middle' },
  });
  expect(read?.getCell('A3').style).toMatchObject({ font: { color: { argb: 'FF1B2A41' } }, fill: { pattern: 'none' } });
  expect(read?.views).toMatchObject([{ state: 'frozen', xSplit: 0, ySplit: 1, showGridLines: false }]);
  expect([read?.getColumn(2).width, read?.getRow(2).height, read?.getCell('C4').isMerged]).toEqual([20, 30, true]);
  expect(read?.properties.tabColor).toEqual({ argb: 'FF123456' });
  const paper = { orientation: 'landscape', fitToPage: true, fitToHeight: 0 };
  expect(read?.pageSetup).toMatchObject({ ...paper, fitToWidth: 1, printTitlesRow: '1:1' });
  expect(empty?.pageSetup).toMatchObject({ ...paper, fitToWidth: 2, printTitlesRow: '1:2', printTitlesColumn: 'A:A' });
});

// Each row has a label, the text that is set and the text expected back. Joined after the control
// character is removed, "_x00" and "41_" look like the code for "A", but must stay text. In the
// last row the emoji takes two UTF-16 units, which makes 32,768, one more than a cell can hold. It
// is dropped whole, not cut in half.
it.each([
  ['signs of XML', ' <a href="x">&amp;</a> ', ' <a href="x">&amp;</a> '],
  ['what XML forbids', 'a\u0000b\u000bc\ufffe\ud800d😀\n', 'abcd😀\n'],
  ['what looks like a code', '_x0041_x0042_ _x00\u000141_', '_x0041_x0042_ _x0041_'],
  ['too long a text', `${'a'.repeat(32_766)}😀`, 'a'.repeat(32_766)],
])('a text is written to a cell and read back: %s', (_, typed, back) => {
  const workbook = new Workbook();
  workbook.sheet('a').set(0, 0, typed);
  expect(readWorkbook(workbook.build()).sheets[0]?.cell('A1')).toBe(back);
});

it('charts are numbered across the whole workbook, and store their values with gaps for missing ones', () => {
  const range = `${quoteSheetName("R&D's")}!${formatCellReference(2, 1, true, true)}`;
  const chart: WorkbookChart = {
    title: 'a < b',
    anchor: { c1: 1, r1: 2, c2: 3, r2: 4 },
    cat: { ref: range, vals: [1, 2, 3] },
    series: [{ name: 'x', ref: range, vals: [0, null, 7], color: '#123456' }],
  };
  const workbook = new Workbook();
  // The sheets have one, no and two charts. The third sheet therefore gets the second drawing,
  // with charts 2 and 3, while its relationship ids start again at "rId1".
  for (const [i, charts] of [[chart], [], [chart, chart]].entries()) workbook.sheet(`s${i}`).charts = charts;
  const part = partsOf(workbook);

  expect(part('xl/worksheets/_rels/sheet3.xml.rels')).toContain('Target="../drawings/drawing2.xml"');
  expect(part('xl/drawings/_rels/drawing2.xml.rels').match(/rId\d|chart\d/g)).toEqual([
    'rId1',
    'chart2',
    'rId2',
    'chart3',
  ]);
  expect(part('[Content_Types].xml')).toContain('"/xl/charts/chart3.xml"');
  const drawn = part('xl/charts/chart3.xml');
  expect(drawn).toContain("<c:f>'R&amp;D''s'!$B$3</c:f>");
  // The missing value still counts in `ptCount`, but index 1 has no point.
  expect(drawn).toContain('<c:ptCount val="3"/><c:pt idx="0"><c:v>0</c:v></c:pt><c:pt idx="2"><c:v>7</c:v></c:pt>');
  // The series' colour starts with "#", and a default colour is expected in its place.
  expect(drawn).toContain('"2F80FF"');
});
