/**
 * The import and export of files.
 *
 * - `zip`, `read`, `write`: ZIP archives and Excel workbooks of any kind
 * - `monthly`: the layout of the user's monthly report, which `import` reads and `export` writes
 * - `backup`: saves and restores the whole diary as one JSON file
 * - `sheets`: the dialogs for export and import
 */
import { KNOWN_COINS } from '../forms/asset/known-coins';
import { QZ } from '../foundation/qz';
import { applyBackup } from './backup/apply';
import { restoreBackup } from './backup/restore';
import { saveBackupFile } from './backup/save';
import { importFiles } from './import/files';
import { mergeWorkbooks } from './import/merge-workbooks';
import { parseWorkbook } from './import/workbook';
import { MANUAL_CATEGORIES, normalizeCategoryName, normalizeTicker } from './monthly/names';
import { parseColumnLetters, getColumnLetters, parseCellReference } from './read/references';
import { decodeEntities } from './read/decode-text';
import { readWorkbook } from './read/workbook';
import { openDataSheet } from './sheets/data-sheet';
import { openExportSheet } from './sheets/export-sheet';
import { openPeriodPicker } from './sheets/period-picker';
import { XLSX_TYPE } from './write/package-parts';
import { quoteSheetName, formatCellReference } from './write/references';
import { Workbook } from './write/workbook';
import { crc32 } from './zip/format';
import { inflateRaw } from './zip/inflate';
import { listZipEntries } from './zip/read';
import { canDeflate, ZipWriter } from './zip/writer';

export const zip = {
  read: (bytes: Uint8Array) => listZipEntries(bytes),
  inflateRaw: (bytes: Uint8Array) => inflateRaw(bytes),
  Writer: ZipWriter,
  canDeflate,
  crc32,
};
export const xlsx = {
  read: (bytes: Uint8Array) => readWorkbook(bytes),
  decodeEntities,
  colToIdx: parseColumnLetters,
  idxToCol: getColumnLetters,
  splitRef: parseCellReference,
};
/** Writes Excel workbooks. */
export const xlsxw = { Workbook, ref: formatCellReference, quoteSheet: quoteSheetName, XLSX_TYPE };
/** Imports the user's monthly reports. */
export const importer = {
  importFiles,
  parseWorkbook,
  merge: mergeWorkbooks,
  normCat: normalizeCategoryName,
  normTicker: normalizeTicker,
  KNOWN: KNOWN_COINS,
  MANUAL_CATS: MANUAL_CATEGORIES,
};
export const fileForms = {
  dataSheet: openDataSheet,
  exportExcel: openExportSheet,
  periodPicker: openPeriodPicker,
  backup: saveBackupFile,
  restoreBackup,
  applyBackup,
};

Object.assign(QZ, { zip, xlsx, xlsxw, importer });
QZ.forms = Object.assign(QZ.forms ?? {}, fileForms);
