/**
 * Builds the XML of a sheet. Its elements are in the order that the standard requires. Otherwise Excel reports a
 * damaged file.
 */
import { utf8Encode } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { isFiniteNumber } from '../../foundation/type-guards';
import { getColumnLetters } from '../read/references';
import { concatenateBytes } from '../zip/format';
import { formatCellReference } from './references';
import type { ExportedCell, ExportedSheet } from './sheet';
import { escapeAndTruncateXml, XML_NAMESPACES, serializeXmlFile, ensureHexColor, type XmlFragment, xml } from './xml';

type GetStringIndex = (text: string) => number;

function sortAscending(places: Iterable<number>): number[] {
  const listed = [...places];
  // Most rows are written from left to right and needn't be sorted.
  return listed.every((place, i) => i === 0 || place > (listed[i - 1] ?? 0))
    ? listed
    : listed.toSorted((a, b) => a - b);
}

/**
 * Builds the XML of a cell. A long history has half a million cells, so this concatenates strings, which is faster than
 * the XML template.
 */
function buildCellXml(reference: string, { v, s, f }: ExportedCell, getStringIndex: GetStringIndex): string {
  const start = s ? `<c r="${reference}" s="${s}"` : `<c r="${reference}"`;
  const formula = f ? `<f>${escapeAndTruncateXml(f.replace(/^=/, ''))}</f>` : '';
  if (isFiniteNumber(v)) return `${start}>${formula}<v>${v}</v></c>`;
  if (typeof v === 'boolean') return `${start} t="b">${formula}<v>${Number(v)}</v></c>`;
  if (typeof v === 'string' && f) return `${start} t="str">${formula}<v>${escapeAndTruncateXml(v)}</v></c>`;
  if (typeof v === 'string' && v) return `${start} t="s"><v>${getStringIndex(v)}</v></c>`;
  return f ? `${start}>${formula}</c>` : `${start}/>`;
}

function buildRowXml({ rows, heights }: ExportedSheet, row: number, getStringIndex: GetStringIndex): string {
  const number = String(row + 1);
  const pieces = [xml`<row r="${number}"${heights.has(row) && xml` ht="${heights.get(row)}" customHeight="1"`}>`.text];
  // `forEach` skips the columns without a cell.
  rows.get(row)?.forEach((cell, column) => {
    pieces.push(buildCellXml(getColumnLetters(column) + number, cell, getStringIndex));
  });
  return `${pieces.join('')}</row>`;
}

function findLastCell({ rows }: ExportedSheet): string {
  let lastRow = 0;
  let lastColumn = 0;
  for (const [row, cells] of rows) {
    lastRow = Math.max(lastRow, row);
    lastColumn = Math.max(lastColumn, cells.length - 1);
  }
  return formatCellReference(lastRow, lastColumn);
}

function buildPaneXml({ freeze }: ExportedSheet): XmlFragment | null {
  if (!freeze?.r && !freeze?.c) return null;
  const { r, c } = freeze;
  const active = `${r > 0 ? 'bottom' : 'top'}${c > 0 ? 'Right' : 'Left'}`;
  const splits = [c > 0 && xml` xSplit="${c}"`, r > 0 && xml` ySplit="${r}"`];
  return xml`<pane${splits} topLeftCell="${formatCellReference(r, c)}" activePane="${active}" state="frozen"/>`;
}

/**
 * The maximum width of a printed page in characters. A wider sheet is printed on several pages side by side, so that
 * its text stays readable.
 */
const PAGE_WIDTH = 280;

/** The number of printed pages side by side that the sheet's columns need. */
export function countPrintedPagesAcross({ cols }: ExportedSheet): number {
  return Math.max(1, Math.ceil([...cols.values()].reduce((all, width) => all + width, 0) / PAGE_WIDTH));
}

const ROWS_PER_PIECE = 50;

/**
 * Returns the XML file of a sheet. Only a few rows are encoded at a time, because a long sheet as a single text would
 * take several times its size in memory.
 */
export function encodeSheetXml(sheet: ExportedSheet, isSelected: boolean, getStringIndex: GetStringIndex): Bytes {
  const tab = ensureHexColor(sheet.tab, '');
  const shown = [sheet.noGrid && xml` showGridLines="0"`, isSelected && xml` tabSelected="1"`];
  const widths = sortAscending(sheet.cols.keys()).map(
    (column) => xml`<col min="${column + 1}" max="${column + 1}" width="${sheet.cols.get(column)}" customWidth="1"/>`,
  );
  const merges = sheet.merges.map((range) => xml`<mergeCell ref="${range}"/>`);
  const head = xml`<worksheet xmlns="${XML_NAMESPACES.sheet}" xmlns:r="${XML_NAMESPACES.links}">
    <sheetPr>${tab && xml`<tabColor rgb="FF${tab}"/>`}<pageSetUpPr fitToPage="1"/></sheetPr>
    <dimension ref="A1:${findLastCell(sheet)}"/>
    <sheetViews><sheetView${shown} workbookViewId="0">${buildPaneXml(sheet)}</sheetView></sheetViews>
    <sheetFormatPr defaultRowHeight="15"/>
    ${widths.length > 0 && xml`<cols>${widths}</cols>`}
    <sheetData>`;
  const foot = xml`</sheetData>
    ${merges.length > 0 && xml`<mergeCells count="${merges.length}">${merges}</mergeCells>`}
    <pageMargins left="0.4" right="0.4" top="0.5" bottom="0.5" header="0.3" footer="0.3"/>
    <pageSetup paperSize="9" orientation="landscape" fitToWidth="${countPrintedPagesAcross(sheet)}" fitToHeight="${sheet.charts.length > 0 ? 1 : 0}"/>
    ${sheet.charts.length > 0 && xml`<drawing r:id="rId1"/>`}
  </worksheet>`;
  const rows = sortAscending(new Set([...sheet.rows.keys(), ...sheet.heights.keys()]));
  const pieces = [utf8Encode(serializeXmlFile(head))];
  for (let from = 0; from < rows.length; from += ROWS_PER_PIECE) {
    const some = rows.slice(from, from + ROWS_PER_PIECE).map((row) => buildRowXml(sheet, row, getStringIndex));
    pieces.push(utf8Encode(some.join('')));
  }
  return concatenateBytes([...pieces, utf8Encode(foot.text)]);
}
