/** A sheet as XML. The order of its elements is the schema's: in any other, Excel offers a repair. */
import { ref } from './references';
import type { Cell, Sheet } from './sheet';
import { escaped, NS, rgb, Xml, xml } from './xml';

type StringIndex = (text: string) => number;

function ascending<V>(map: ReadonlyMap<number, V>): [number, V][] {
  return [...map].toSorted((a, b) => a[0] - b[0]);
}

/** Plain texts here, not the template: a long history has half a million cells. */
function cellXml(reference: string, { v, s, f }: Cell, stringIndex: StringIndex): string {
  const start = s ? `<c r="${reference}" s="${s}"` : `<c r="${reference}"`;
  const formula = f ? `<f>${escaped(f.replace(/^=/, ''))}</f>` : '';
  if (typeof v === 'number' && Number.isFinite(v)) return `${start}>${formula}<v>${v}</v></c>`;
  if (typeof v === 'boolean') return `${start} t="b">${formula}<v>${Number(v)}</v></c>`;
  if (typeof v === 'string' && f) return `${start} t="str">${formula}<v>${escaped(v)}</v></c>`;
  if (typeof v === 'string' && v) return `${start} t="s"><v>${stringIndex(v)}</v></c>`;
  return f ? `${start}>${formula}</c>` : `${start}/>`;
}

function rowsXml({ rows, heights }: Sheet, stringIndex: StringIndex): Xml[] {
  return [...new Set([...rows.keys(), ...heights.keys()])]
    .toSorted((a, b) => a - b)
    .map((row) => {
      const height = heights.has(row) && xml` ht="${heights.get(row)}" customHeight="1"`;
      const cells = ascending(rows.get(row) ?? new Map<number, Cell>()).map(([column, cell]) =>
        cellXml(ref(row, column), cell, stringIndex),
      );
      return xml`<row r="${row + 1}"${height}>${new Xml(cells.join(''))}</row>`;
    });
}

function lastCell({ rows }: Sheet): string {
  let [lastRow, lastColumn] = [0, 0];
  for (const [row, cells] of rows) {
    lastRow = Math.max(lastRow, row);
    for (const column of cells.keys()) lastColumn = Math.max(lastColumn, column);
  }
  return ref(lastRow, lastColumn);
}

function frozenPane({ freeze }: Sheet): Xml | null {
  if (!freeze?.r && !freeze?.c) return null;
  const { r, c } = freeze;
  const active = `${r > 0 ? 'bottom' : 'top'}${c > 0 ? 'Right' : 'Left'}`;
  const splits = [c > 0 && xml` xSplit="${c}"`, r > 0 && xml` ySplit="${r}"`];
  return xml`<pane${splits} topLeftCell="${ref(r, c)}" activePane="${active}" state="frozen"/>`;
}

export function sheetXml(sheet: Sheet, selected: boolean, stringIndex: StringIndex): Xml {
  const tab = rgb(sheet.tab, '');
  const shown = [sheet.noGrid && xml` showGridLines="0"`, selected && xml` tabSelected="1"`];
  const widths = ascending(sheet.cols).map(
    ([column, width]) => xml`<col min="${column + 1}" max="${column + 1}" width="${width}" customWidth="1"/>`,
  );
  const merges = sheet.merges.map((range) => xml`<mergeCell ref="${range}"/>`);
  return xml`<worksheet xmlns="${NS.sheet}" xmlns:r="${NS.links}">
    ${tab && xml`<sheetPr><tabColor rgb="FF${tab}"/></sheetPr>`}
    <dimension ref="A1:${lastCell(sheet)}"/>
    <sheetViews><sheetView${shown} workbookViewId="0">${frozenPane(sheet)}</sheetView></sheetViews>
    <sheetFormatPr defaultRowHeight="15"/>
    ${widths.length > 0 && xml`<cols>${widths}</cols>`}
    <sheetData>${rowsXml(sheet, stringIndex)}</sheetData>
    ${merges.length > 0 && xml`<mergeCells count="${merges.length}">${merges}</mergeCells>`}
    <pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>
    ${sheet.charts.length > 0 && xml`<drawing r:id="rId1"/>`}
  </worksheet>`;
}
