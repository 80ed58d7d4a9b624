/** The view kit: the functions with which all screens show money, assets, operations and quotes. */
import { QZ } from '../foundation/qz';
import { renderAssetListItem } from './kit/assets/rows';
import {
  listSortedAssetRows,
  handleAssetSortClicks,
  scrollToChosenSort,
  getAssetSort,
  getAssetRowsIncludingSoldToday,
  renderAssetSortBar,
  listAssetSortOptions,
} from './kit/assets/sort';
import { renderAssetTable, calculateAssetTotals, openTableRowsOnEnter } from './kit/assets/table';
import { renderAssetTableOrList, renderGroupedAssets } from './kit/assets/block';
import { getDepositCurrency, listDepositCurrencies, getFiatDeposits } from './kit/fiat-deposits';
import { renderHelpButton, openHelpSheet } from './kit/help-sheet';
import { listRecentOperations } from './kit/operations/journal';
import {
  convertDollars,
  getRatesOfPastDay,
  formatConvertedDollars,
  formatUnitPrice,
  getDisplayCurrencySign,
  getPortfolioTotalInCurrency,
} from './kit/format-money';
import { getOperationAmount } from './kit/operations/amounts';
import { TYPE_FILTER, isRecordOfSelectedType, renderTypeFilterOptions } from './kit/operations/filter';
import { renderOperationRow } from './kit/operations/rows';
import {
  AUTUMN_OPERATION_COLORS,
  OPERATION_STYLES,
  getOperationColor,
  renderOperationIcon,
} from './kit/operations/styles';
import { getOperationDetails, getOperationTitle } from './kit/operations/texts';
import { renderPagination } from './kit/pager';
import { renderMoneyPill, renderPercentPill } from './kit/pills';
import { openReturnInfo, renderReturnInfoButton, getPeriodReturn, openReturnInfoOnClick } from './kit/period-return';
import { addSoftHyphens } from './kit/soft-hyphens';
import { createAllocationDonut } from './kit/allocation/donut';
import { renderExchangeOptions } from './quotes/exchange-options';
import { quoteKit } from './quotes/quote-kit';
import { switchToNextCurrency } from './rates/next-currency';
import { isWideScreen } from './wide';

export const vc = {
  conv: convertDollars,
  money: formatConvertedDollars,
  totalIn: getPortfolioTotalInCurrency,
  price: formatUnitPrice,
  dayView: getRatesOfPastDay,
  sym: getDisplayCurrencySign,
  pctPill: renderPercentPill,
  moneyPill: renderMoneyPill,
  retOf: getPeriodReturn,
  retInfoBtn: renderReturnInfoButton,
  retInfo: openReturnInfo,
  cycleCur: switchToNextCurrency,
  wide: isWideScreen,
  shy: addSoftHyphens,
  helpBtn: renderHelpButton,
  helpSheet: openHelpSheet,
  currentSort: getAssetSort,
  sorts: listAssetSortOptions,
  sortBar: renderAssetSortBar,
  centerSort: scrollToChosenSort,
  bindSort: handleAssetSortClicks,
  rowsOfDay: getAssetRowsIncludingSoldToday,
  assetRowsSorted: listSortedAssetRows,
  assetListItem: renderAssetListItem,
  assetTable: renderAssetTable,
  assetTotals: calculateAssetTotals,
  assetsBlock: renderAssetTableOrList,
  groupedBlock: renderGroupedAssets,
  exOptions: renderExchangeOptions,
  OP_STYLE: OPERATION_STYLES,
  OP_AUTUMN: AUTUMN_OPERATION_COLORS,
  TYPE_FILTER,
  opColor: getOperationColor,
  opIcon: renderOperationIcon,
  opTitle: getOperationTitle,
  opDetails: getOperationDetails,
  opAmount: getOperationAmount,
  opRow: renderOperationRow,
  typeMatch: isRecordOfSelectedType,
  typeOptions: renderTypeFilterOptions,
  pagerHtml: renderPagination,
  recentOps: listRecentOperations,
  depCurOf: getDepositCurrency,
  depCurs: listDepositCurrencies,
  rubDeposits: getFiatDeposits,
  StructDonut: createAllocationDonut,
  ...quoteKit,
};
QZ.vc = vc;

if (typeof document !== 'undefined') {
  openReturnInfoOnClick();
  openTableRowsOnEnter();
}
