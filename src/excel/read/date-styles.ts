/**
 * Finds the cell styles that show dates. Excel usually stores a date as a number, and only the number format of the
 * cell's style shows that a date is meant.
 */
import { type ImportMemoryBudget, ITEM_MEMORY_COST } from '../zip/import-budget';
import { XmlTagReader } from './xml-tag-reader';

const BUILT_IN_DATE_FORMATS = new Set([14, 15, 16, 17, 18, 19, 20, 21, 22, 45, 46, 47]);
/** Parts of a format that don't tell its kind: quoted texts, colours and conditions in brackets, escaped characters. */
const LITERALS = /"[^"]*"|\[[^[\]]*\]|\\./g;

export function isDateFormat(formatCode: string): boolean {
  const placeholders = formatCode.replace(LITERALS, '');
  return !/^general$|[0#?]/i.test(placeholders) && /[dmyhs]/i.test(placeholders);
}

/** Returns the indexes of the cell styles that show a date or a time. */
export function findDateStyleIndexes(stylesXml: string, budget: ImportMemoryBudget): Set<number> {
  const formats = new Set(BUILT_IN_DATE_FORMATS);
  const dates = new Set<number>();
  const tags = new XmlTagReader(stylesXml);
  const readFormatId = (): number => Number(tags.getAttribute('numFmtId'));
  while (tags.next() && tags.name !== 'cellXfs') {
    if (tags.name !== 'numFmt') continue;
    budget.spend(ITEM_MEMORY_COST);
    if (isDateFormat(tags.getAttribute('formatCode') ?? '')) formats.add(readFormatId());
  }
  for (let styleIndex = 0; tags.next() && tags.name !== '/cellXfs';) {
    if (tags.name !== 'xf') continue;
    budget.spend(ITEM_MEMORY_COST);
    if (formats.has(readFormatId())) dates.add(styleIndex);
    styleIndex++;
  }
  return dates;
}
