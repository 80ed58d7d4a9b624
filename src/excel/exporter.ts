/** Exports the open diary as an Excel workbook. */
import { getOperationAmount } from '../app/kit/operations/amounts';
import { pf } from '../app/pf';
import { listDayViewsInRange } from '../diary/days/find-views';
import { requireComputedDiary } from '../diary/opening/open-diary';
import type { Day, LiveView } from '../diary/types';
import { QZ } from '../foundation/qz';
import type { Bytes } from '../foundation/storage/file-dialogs';
import { ex } from '../market/ex';
import { getWorkbookFileName } from './export/file-name';
import type { OperationLabels } from './export/operations';
import { collectOperations, createExportPeriod } from './export/export-period';
import { createOperationsWorkbook, createReportWorkbook } from './export/workbook';

interface ExportOptions {
  /** Today's figures, if today should be included. */
  live?: LiveView | null;
  charts?: boolean;
  /**
   * If true, `build` returns a promise of the file, which is compressed if the browser supports this. Otherwise it
   * returns an uncompressed file at once.
   */
  async?: boolean;
}

const operationLabels: OperationLabels = {
  getAmount: (op) => getOperationAmount(op)?.v,
  getExchangeName: (id) => ex.name(id),
  getPortfolioName: (id) => pf.entry(id)?.name,
};

/** Builds the workbook of a period. If `from` or `to` is null, the period is open at that end. */
function build(from: Day | null, to: Day | null, options: ExportOptions & { async: true }): Promise<Bytes>;
function build(from?: Day | null, to?: Day | null, options?: ExportOptions & { async?: false }): Bytes;
function build(from?: Day | null, to?: Day | null, options: ExportOptions = {}): Bytes | Promise<Bytes> {
  const computed = requireComputedDiary();
  const operations = collectOperations(computed, from, to);
  const isValued = listDayViewsInRange(computed, from, to, options.live).length > 0;
  const workbook =
    operations.ops.length > 0 && !isValued
      ? createOperationsWorkbook(operations, operationLabels)
      : createReportWorkbook(createExportPeriod(computed, from, to, options.live), operationLabels, options.charts);
  return options.async ? workbook.buildAsync() : workbook.build();
}

export const exporter = { build, fileName: getWorkbookFileName };
QZ.exporter = exporter;
