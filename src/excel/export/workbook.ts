import { Workbook } from '../write/workbook';
import { writeAssetValuesSheet } from './asset-values';
import { writeCategoriesSheet } from './categories';
import { writeChartsSheet } from './charts';
import { type OperationLabels, writeOperationsSheet } from './operations';
import type { ExportedOperations, ExportPeriod } from './export-period';
import { writePlannedAllocationSheet } from './plan';
import { collectHoldings, writeQuantitiesSheet } from './quantities';
import { writeResultsSheet } from './results';
import { writeTotalsSheet } from './totals';

/** Creates a workbook in the layout of the user's monthly reports. */
export function createReportWorkbook(period: ExportPeriod, labels: OperationLabels, hasCharts = true): Workbook {
  const workbook = new Workbook();
  const holdings = collectHoldings(period);
  if (holdings.assets.length > 0) {
    writeQuantitiesSheet(workbook, holdings);
    writeAssetValuesSheet(workbook, holdings);
  }
  writeCategoriesSheet(workbook, period);
  writeTotalsSheet(workbook, period);
  writePlannedAllocationSheet(workbook, period);
  writeResultsSheet(workbook, period);
  writeOperationsSheet(workbook, period, labels);
  if (hasCharts && period.rows.length >= 2) writeChartsSheet(workbook, period);
  return workbook;
}

/** Creates a workbook with operations only, for a period in which no day has a value. */
export function createOperationsWorkbook(operations: ExportedOperations, labels: OperationLabels): Workbook {
  const workbook = new Workbook();
  writeOperationsSheet(workbook, operations, labels);
  return workbook;
}
