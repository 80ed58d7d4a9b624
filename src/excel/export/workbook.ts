import { Workbook } from '../write/workbook';
import { assetValuesSheet } from './asset-values';
import { categoriesSheet } from './categories';
import { chartsSheet } from './charts';
import { type Journal, operationsSheet } from './operations';
import type { Entered, Period } from './period';
import { planSheet } from './plan';
import { holdingsOf, quantitiesSheet } from './quantities';
import { resultsSheet } from './results';
import { totalsSheet } from './totals';

/** A period in the layout of the monthly workbooks. */
export function monthlyWorkbook(period: Period, journal: Journal, charts = true): Workbook {
  const workbook = new Workbook();
  const holdings = holdingsOf(period);
  if (holdings.assets.length > 0) {
    quantitiesSheet(workbook, holdings);
    assetValuesSheet(workbook, holdings);
  }
  categoriesSheet(workbook, period);
  totalsSheet(workbook, period);
  planSheet(workbook, period);
  resultsSheet(workbook, period);
  operationsSheet(workbook, period, journal);
  if (charts && period.rows.length >= 2) chartsSheet(workbook, period);
  return workbook;
}

/** Of days before the first that is valued there is only what was entered. */
export function journalWorkbook(entered: Entered, journal: Journal): Workbook {
  const workbook = new Workbook();
  operationsSheet(workbook, entered, journal);
  return workbook;
}
