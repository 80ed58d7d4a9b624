/**
 * The cells of all sheets in a workbook. Images and charts aren't read, formulas aren't calculated, and cell styles
 * only serve to recognize dates.
 */
import { utf8Decode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { ImportMemoryBudget, ITEM_MEMORY_COST } from '../zip/import-budget';
import { listZipEntries } from '../zip/read';
import { findDateStyleIndexes } from './date-styles';
import { readSheetCells, type SharedWorkbookData, ImportedSheet } from './sheet';
import { XmlTagReader } from './xml-tag-reader';
import { decodeExcelEscapes } from './decode-text';

export interface WorkbookContent {
  sheets: ImportedSheet[];
  byName: Map<string, ImportedSheet>;
}

/** The difference in days between the two date systems of Excel. Some workbooks made on a Mac count dates from 1904. */
const SHIFT_1904 = 1462;

/**
 * Decodes a file of the workbook to text. The length of the file and each escaped character, such as "&amp;", count
 * against the memory budget.
 */
function decodePart(bytes: Uint8Array, budget: ImportMemoryBudget): string {
  budget.spend(bytes.length);
  const xml = utf8Decode(bytes);
  for (const code of ['&', '_x']) {
    for (let at = xml.indexOf(code); at >= 0; at = xml.indexOf(code, at + 1)) budget.spend(ITEM_MEMORY_COST);
  }
  return xml;
}

/** Calls `convert` for each XML element with this name, and returns the results. */
function mapElements<V>(
  xml: string | null,
  name: string,
  budget: ImportMemoryBudget,
  convert: (tags: XmlTagReader) => V,
): V[] {
  const tags = new XmlTagReader(xml ?? '');
  const converted: V[] = [];
  while (tags.findTag(name)) {
    budget.spend(ITEM_MEMORY_COST);
    converted.push(convert(tags));
  }
  return converted;
}

/**
 * Returns the path of a relationship's target. Targets are relative to the folder `xl`, unless they begin with a slash.
 */
function resolvePartPath(target: string): string {
  if (target.startsWith('/')) return target.slice(1);
  const path = ['xl'];
  for (const step of target.split('/')) {
    if (step === '..') path.pop();
    else if (step !== '.') path.push(step);
  }
  return path.join('/');
}

function readDateShift(workbook: string): number {
  const tags = new XmlTagReader(workbook);
  return tags.findTag('workbookPr') && ['1', 'true'].includes(tags.getAttribute('date1904') ?? '') ? SHIFT_1904 : 0;
}

export function readWorkbook(bytes: Uint8Array, budget = new ImportMemoryBudget()): WorkbookContent {
  const { files } = listZipEntries(bytes, budget);
  const readPart = (path: string | undefined): string | null => {
    const entry = path ? files.get(path) : null;
    return entry ? decodePart(entry.read(), budget) : null;
  };
  const workbook = readPart('xl/workbook.xml');
  if (workbook === null) throw new Error(T('Это не книга Excel (.xlsx)'));

  const paths = new Map(
    mapElements(readPart('xl/_rels/workbook.xml.rels'), 'Relationship', budget, (tags) => [
      tags.getAttribute('Id'),
      resolvePartPath(tags.getAttribute('Target') ?? ''),
    ]),
  );
  const shared: SharedWorkbookData = {
    strings: mapElements(readPart('xl/sharedStrings.xml'), 'si', budget, (tags) => tags.readRichText()),
    dateStyles: findDateStyleIndexes(readPart('xl/styles.xml') ?? '', budget),
    dateShift: readDateShift(workbook),
    budget,
  };
  const sheets = mapElements(workbook, 'sheet', budget, (tags) => {
    const xml = readPart(paths.get(tags.getAttribute('r:id') ?? tags.getAttribute('id')));
    if (xml === null) return [];
    const sheet = new ImportedSheet(
      decodeExcelEscapes(tags.getAttribute('name') ?? ''),
      tags.getAttribute('state') ?? 'visible',
    );
    readSheetCells(sheet, xml, shared);
    return [sheet];
  }).flat();
  return { sheets, byName: new Map(sheets.map((sheet) => [sheet.name, sheet])) };
}
