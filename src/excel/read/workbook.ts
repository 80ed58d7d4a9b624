/** The values of a workbook's cells. Formats, pictures and charts aren't read, and no formula is computed. */
import { utf8Decode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { ImportBudget, KEPT } from '../zip/import-budget';
import { readZip } from '../zip/read';
import { dateStyles } from './date-styles';
import { fillSheet, type Shared, Sheet } from './sheet';
import { Tags } from './tags';
import { cellText } from './texts';

export interface WorkbookRead {
  sheets: Sheet[];
  byName: Map<string, Sheet>;
}

/** Workbooks of old Macs count their days from 1904. */
const SHIFT_1904 = 1462;

/** A part is paid for before it is walked: by its length, and by each character that is spelt as a code. */
function textOf(bytes: Uint8Array, allowance: ImportBudget): string {
  allowance.spend(bytes.length);
  const xml = utf8Decode(bytes);
  for (const code of ['&', '_x']) {
    for (let at = xml.indexOf(code); at >= 0; at = xml.indexOf(code, at + 1)) allowance.spend(KEPT);
  }
  return xml;
}

/** What is made of each element of one name. */
function each<V>(xml: string | null, name: string, allowance: ImportBudget, make: (tags: Tags) => V): V[] {
  const tags = new Tags(xml ?? '');
  const made: V[] = [];
  while (tags.find(name)) {
    allowance.spend(KEPT);
    made.push(make(tags));
  }
  return made;
}

/** A target lies beside the workbook's own part, unless it begins at the root. */
function pathOf(target: string): string {
  if (target.startsWith('/')) return target.slice(1);
  const path = ['xl'];
  for (const step of target.split('/')) {
    if (step === '..') path.pop();
    else if (step !== '.') path.push(step);
  }
  return path.join('/');
}

function dateShift(workbook: string): number {
  const tags = new Tags(workbook);
  return tags.find('workbookPr') && ['1', 'true'].includes(tags.attribute('date1904') ?? '') ? SHIFT_1904 : 0;
}

export function readWorkbook(bytes: Uint8Array, allowance = new ImportBudget()): WorkbookRead {
  const { files } = readZip(bytes, allowance);
  const part = (path: string | undefined): string | null => {
    const entry = path ? files.get(path) : null;
    return entry ? textOf(entry.read(), allowance) : null;
  };
  const workbook = part('xl/workbook.xml');
  if (workbook === null) throw new Error(T('Это не книга Excel (.xlsx)'));

  const paths = new Map(
    each(part('xl/_rels/workbook.xml.rels'), 'Relationship', allowance, (tags) => [
      tags.attribute('Id'),
      pathOf(tags.attribute('Target') ?? ''),
    ]),
  );
  const shared: Shared = {
    strings: each(part('xl/sharedStrings.xml'), 'si', allowance, (tags) => tags.runs()),
    dateStyles: dateStyles(part('xl/styles.xml') ?? '', allowance),
    dateShift: dateShift(workbook),
    allowance,
  };
  const sheets = each(workbook, 'sheet', allowance, (tags) => {
    const xml = part(paths.get(tags.attribute('r:id') ?? tags.attribute('id')));
    if (xml === null) return [];
    const sheet = new Sheet(cellText(tags.attribute('name') ?? ''), tags.attribute('state') ?? 'visible');
    fillSheet(sheet, xml, shared);
    return [sheet];
  }).flat();
  return { sheets, byName: new Map(sheets.map((sheet) => [sheet.name, sheet])) };
}
