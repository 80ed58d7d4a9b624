/**
 * The diary's ways in and out of files. The rooms behind this face:
 *
 * - `zip`, `read`, `write`: the archive, and any workbook read from it or written into it
 * - `sheets`: what the person sees of it
 */
import { QZ } from '../foundation/qz';
import { colToIdx, idxToCol, splitRef } from './read/references';
import { decodeEntities } from './read/texts';
import { readWorkbook } from './read/workbook';
import { periodPicker } from './sheets/period-picker';
import { XLSX_TYPE } from './write/package';
import { quoteSheet, ref } from './write/references';
import { Workbook } from './write/workbook';
import { crc32 } from './zip/format';
import { inflateRaw } from './zip/inflate';
import { readZip } from './zip/read';
import { canDeflate, Writer } from './zip/writer';

export const zip = {
  read: (bytes: Uint8Array) => readZip(bytes),
  inflateRaw: (bytes: Uint8Array) => inflateRaw(bytes),
  Writer,
  canDeflate,
  crc32,
};
export const xlsx = { read: (bytes: Uint8Array) => readWorkbook(bytes), decodeEntities, colToIdx, idxToCol, splitRef };
export const xlsxw = { Workbook, ref, quoteSheet, XLSX_TYPE };
export const fileForms = { periodPicker };

Object.assign(QZ, { zip, xlsx, xlsxw });
QZ.forms = Object.assign(QZ.forms ?? {}, fileForms);
