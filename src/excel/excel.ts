/**
 * The import and export of files.
 *
 * - `zip`, `read`, `write`: ZIP archives and Excel workbooks of any kind
 * - `monthly`: the layout of the user's monthly report, which `import` reads and `export` writes
 * - `backup`: saves and restores the whole diary as one JSON file
 * - `sheets`: the dialogs for export and import
 */
import { KNOWN } from '../forms/asset/known-coins';
import { QZ } from '../foundation/qz';
import { applyBackup } from './backup/apply';
import { restoreBackup } from './backup/restore';
import { backup } from './backup/save';
import { importFiles } from './import/files';
import { merge } from './import/merge-workbooks';
import { parseWorkbook } from './import/workbook';
import { MANUAL_CATS, normCat, normTicker } from './monthly/names';
import { colToIdx, idxToCol, splitRef } from './read/references';
import { decodeEntities } from './read/decode-text';
import { readWorkbook } from './read/workbook';
import { dataSheet } from './sheets/data-sheet';
import { exportExcel } from './sheets/export-sheet';
import { periodPicker } from './sheets/period-picker';
import { XLSX_TYPE } from './write/package-parts';
import { quoteSheet, ref } from './write/references';
import { Workbook } from './write/workbook';
import { crc32 } from './zip/format';
import { inflateRaw } from './zip/inflate';
import { listZipEntries } from './zip/read';
import { canDeflate, Writer } from './zip/writer';

export const zip = {
  read: (bytes: Uint8Array) => listZipEntries(bytes),
  inflateRaw: (bytes: Uint8Array) => inflateRaw(bytes),
  Writer,
  canDeflate,
  crc32,
};
export const xlsx = { read: (bytes: Uint8Array) => readWorkbook(bytes), decodeEntities, colToIdx, idxToCol, splitRef };
/** Writes Excel workbooks. */
export const xlsxw = { Workbook, ref, quoteSheet, XLSX_TYPE };
/** Imports the user's monthly reports. */
export const importer = { importFiles, parseWorkbook, merge, normCat, normTicker, KNOWN, MANUAL_CATS };
export const fileForms = { dataSheet, exportExcel, periodPicker, backup, restoreBackup, applyBackup };

Object.assign(QZ, { zip, xlsx, xlsxw, importer });
QZ.forms = Object.assign(QZ.forms ?? {}, fileForms);
