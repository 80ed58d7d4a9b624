/** The view kit: the functions with which all screens show money, assets, operations and quotes. */
import { QZ } from '../foundation/qz';
import { assetListItem } from './kit/assets/rows';
import {
  assetRowsSorted,
  bindSort,
  centerSort,
  getAssetSort,
  getAssetRowsIncludingSoldToday,
  sortBar,
  sorts,
} from './kit/assets/sort';
import { assetTable, assetTotals, openTableRowsOnEnter } from './kit/assets/table';
import { assetsBlock, renderGroupedAssets } from './kit/assets/block';
import { depCurOf, depCurs, rubDeposits } from './kit/fiat-deposits';
import { helpBtn, helpSheet } from './kit/help-sheet';
import { recentOps } from './kit/operations/journal';
import { conv, dayView, money, price, sym, totalIn } from './kit/format-money';
import { opAmount } from './kit/operations/amounts';
import { TYPE_FILTER, typeMatch, typeOptions } from './kit/operations/filter';
import { opRow } from './kit/operations/rows';
import { OP_AUTUMN, OP_STYLE, opColor, opIcon } from './kit/operations/styles';
import { opDetails, opTitle } from './kit/operations/texts';
import { pagerHtml } from './kit/pager';
import { moneyPill, pctPill } from './kit/pills';
import { retInfo, retInfoBtn, retOf, openReturnInfoOnClick } from './kit/period-return';
import { shy } from './kit/soft-hyphens';
import { StructDonut } from './kit/allocation/donut';
import { exOptions } from './quotes/exchange-options';
import { quoteKit } from './quotes/quote-kit';
import { cycleCur } from './rates/next-currency';
import { wide } from './wide';

export const vc = {
  conv,
  money,
  totalIn,
  price,
  dayView,
  sym,
  pctPill,
  moneyPill,
  retOf,
  retInfoBtn,
  retInfo,
  cycleCur,
  wide,
  shy,
  helpBtn,
  helpSheet,
  currentSort: getAssetSort,
  sorts,
  sortBar,
  centerSort,
  bindSort,
  rowsOfDay: getAssetRowsIncludingSoldToday,
  assetRowsSorted,
  assetListItem,
  assetTable,
  assetTotals,
  assetsBlock,
  groupedBlock: renderGroupedAssets,
  exOptions,
  OP_STYLE,
  OP_AUTUMN,
  TYPE_FILTER,
  opColor,
  opIcon,
  opTitle,
  opDetails,
  opAmount,
  opRow,
  typeMatch,
  typeOptions,
  pagerHtml,
  recentOps,
  depCurOf,
  depCurs,
  rubDeposits,
  StructDonut,
  ...quoteKit,
};
QZ.vc = vc;

if (typeof document !== 'undefined') {
  openReturnInfoOnClick();
  openTableRowsOnEnter();
}
