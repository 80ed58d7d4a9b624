import { Workbook } from '../write/workbook';
import { assetValuesSheet } from './asset-values';
import { categoriesSheet } from './categories';
import { chartsSheet } from './charts';
import { type Journal, operationsSheet } from './operations';
import type { Period } from './period';
import { planSheet } from './plan';
import { holdingsOf, quantitiesSheet } from './quantities';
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
  operationsSheet(workbook, period, journal);
  if (charts && period.rows.length >= 2) chartsSheet(workbook, period);
  return workbook;
}
