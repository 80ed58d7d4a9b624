/** Imports the user's monthly reports, from single workbooks or from ZIP archives. */
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { readWorkbook } from '../read/workbook';
import { ImportMemoryBudget } from '../zip/import-budget';
import { listZipEntries } from '../zip/read';
import { mergeWorkbooks, type MergedImport } from './merge-workbooks';
import { type ParsedWorkbook, parseWorkbook } from './workbook';

interface SelectedFile {
  name: string;
  bytes: Uint8Array;
}

interface FileError {
  file: string;
  error: string;
}

// Not translated: these texts are Russian in every language.
const ERROR_TEXTS = {
  rar: 'Архив RAR не поддерживается: распакуйте его и выберите файлы .xlsx (можно все сразу) или упакуйте их в ZIP',
  none: 'Нет файлов .xlsx',
};

function isRar({ name, bytes }: SelectedFile): boolean {
  return /\.rar$/i.test(name) || String.fromCharCode(...bytes.subarray(0, 4)) === 'Rar!';
}

/**
 * Whether a file in an archive is a workbook to import. Returns false for the lock files of open workbooks and for the
 * extra files that macOS adds to archives.
 */
function isWorkbook(path: string): boolean {
  return /\.xlsx$/i.test(path) && !/(?:^|\/)~\$|__MACOSX/.test(path);
}

function extractWorkbooks(file: SelectedFile, budget: ImportMemoryBudget): SelectedFile[] {
  if (!/\.zip$/i.test(file.name)) return [file];
  return [...listZipEntries(file.bytes, budget).files.values()]
    .filter(({ name }) => isWorkbook(name))
    .map(({ name, read }) => ({ name: name.slice(name.lastIndexOf('/') + 1), bytes: read() }));
}

/**
 * Imports the monthly reports and leaves out summaries of a year. Files that can't be read are listed in `errors`.
 * Throws if a ZIP archive can't be unpacked, or if there is no monthly report to import.
 */
export function importFiles(files: readonly SelectedFile[]): MergedImport & { errors: FileError[] } {
  const budget = new ImportMemoryBudget();
  const errors: FileError[] = files.filter(isRar).map(({ name }) => ({ file: name, error: ERROR_TEXTS.rar }));
  const parsed: ParsedWorkbook[] = [];
  for (const { name, bytes } of files.flatMap((file) => (isRar(file) ? [] : extractWorkbooks(file, budget)))) {
    try {
      parsed.push(parseWorkbook(readWorkbook(bytes, budget), name));
    } catch (error) {
      errors.push({ file: name, error: getErrorMessage(error) });
    }
  }
  if (parsed.length === 0) {
    const lines = errors.map(({ file, error }) => T('{a}: {b}', { a: file, b: error }));
    throw Object.assign(new Error(lines.join('\n') || ERROR_TEXTS.none), { details: errors });
  }
  if (parsed.every(({ summary }) => summary)) {
    throw new Error(T('Это сводные файлы по месяцам, а не дневная динамика. Выберите месячные отчёты.'));
  }
  return { ...mergeWorkbooks(parsed), errors };
}
