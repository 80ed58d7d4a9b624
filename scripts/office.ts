/**
 * `npm run office`: opens exported Excel workbooks in LibreOffice and checks that every formula gives the value that
 * the app has stored with it. `npm run office -- <folder>` also saves the workbooks in this folder, as Excel files and
 * as PDFs.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { FIRST_DAY, createLongHistory } from '../bench/long-history';
import { createEdgeCaseDiary, exportTestDiary } from '../src/excel/fixture';
import { readWorkbook } from '../src/excel/read/workbook';
import { formatCellReference } from '../src/excel/write/references';
import { Workbook } from '../src/excel/write/workbook';
import { addDays } from '../src/foundation/time/days';

/** Without this setting LibreOffice shows the stored values instead of computing the formulas. */
const ALWAYS_COMPUTE = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
  <item oor:path="/org.openoffice.Office.Calc/Formula/Load">
    <prop oor:name="OOXMLRecalcMode" oor:op="fuse"><value>0</value></prop>
  </item>
</oor:items>`;
const ONE_PAGE_PER_SHEET = 'pdf:calc_pdf_Export:{"SinglePageSheets":{"type":"boolean","value":"true"}}';

const scratch = mkdtempSync(join(tmpdir(), 'jovimar-office-'));
const folder = resolve(process.argv[2] ?? scratch);
const [profile, computed] = [join(scratch, 'profile'), join(scratch, 'computed')];

const workbooks = new Map([
  ['whole', exportTestDiary(createEdgeCaseDiary())],
  ['in-debt', exportTestDiary(createEdgeCaseDiary(), '2024-03-04', '2024-03-04')],
  ['one-row', exportTestDiary(createEdgeCaseDiary(), null, '2024-03-01')],
  ['fifty-assets', exportTestDiary(createLongHistory(), addDays(FIRST_DAY, 10), addDays(FIRST_DAY, 100))],
]);
/** A workbook with a wrong stored value. If LibreOffice returns this value, it hasn't computed the formulas. */
const control = new Workbook();
control.sheet('control').set(0, 0, 3, null, '1+1');

function convert(format: string, into: string, names: readonly string[]): void {
  const files = names.map((name) => join(folder, `${name}.xlsx`));
  const options = [`-env:UserInstallation=${pathToFileURL(profile)}`, '--headless', '--convert-to', format];
  const { status, error } = spawnSync('soffice', [...options, '--outdir', into, ...files]);
  if (status !== 0) throw new Error('LibreOffice didn’t run. On Debian: libreoffice-calc-nogui', { cause: error });
}

/**
 * Compares each formula's stored value with the one that LibreOffice has computed. Returns the number of formulas and a
 * description of each difference.
 */
function compare(name: string, workbook: Workbook): { formulas: number; faults: string[] } {
  const { byName } = readWorkbook(readFileSync(join(computed, `${name}.xlsx`)));
  const found = { formulas: 0, faults: [] as string[] };
  for (const sheet of workbook.sheets) {
    for (const [row, cells] of sheet.rows) {
      cells.forEach(({ v, f }, column) => {
        if (!f) return;
        const got = byName.get(sheet.name)?.get(row, column);
        const equal = typeof got === 'number' && Math.abs(got - Number(v)) <= 1e-9 * Math.max(1, Math.abs(got));
        found.formulas++;
        if (!equal)
          found.faults.push(`${sheet.name}!${formatCellReference(row, column)} =${f}: stored ${v}, computed ${got}`);
      });
    }
  }
  return found;
}

try {
  for (const path of [folder, join(profile, 'user')]) mkdirSync(path, { recursive: true });
  writeFileSync(join(profile, 'user', 'registrymodifications.xcu'), ALWAYS_COMPUTE);
  for (const [name, workbook] of [...workbooks, ['control', control] as const]) {
    writeFileSync(join(folder, `${name}.xlsx`), await workbook.buildAsync());
  }
  convert('xlsx', computed, [...workbooks.keys(), 'control']);
  if (compare('control', control).faults.length === 0) throw new Error('LibreOffice computed nothing anew');

  for (const [name, workbook] of workbooks) {
    const { formulas, faults } = compare(name, workbook);
    console.log([`${name}: ${formulas} formulas, ${faults.length} differ`, ...faults].join('\n  '));
    if (faults.length > 0) process.exitCode = 1;
  }
  if (folder !== scratch) convert(ONE_PAGE_PER_SHEET, folder, [...workbooks.keys()]);
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
