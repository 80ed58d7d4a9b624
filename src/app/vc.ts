/** The view kit that every screen draws with. The work is in the files beside it. */
import { QZ } from '../foundation/qz';
import { assetListItem } from './asset-rows';
import { assetRowsSorted, bindSort, centerSort, currentSort, sortBar, sorts } from './asset-sort';
import { assetTable, assetTotals, watchTableKeys } from './asset-table';
import { assetsBlock, groupedBlock } from './assets-block';
import { depCurOf, depCurs, rubDeposits } from './country-deposits';
import { exOptions } from './exchange-options';
import { recentOps } from './journal';
import { conv, dayView, money, price, sym, totalIn } from './money-shown';
import { cycleCur } from './next-currency';
import { opAmount } from './operation-amounts';
import { TYPE_FILTER, typeMatch, typeOptions } from './operation-filter';
import { opRow } from './operation-rows';
import { OP_AUTUMN, OP_STYLE, opColor, opIcon } from './operation-styles';
import { opDetails, opTitle } from './operation-texts';
import { pagerHtml } from './pager';
import { moneyPill, pctPill } from './pills';
import { quoteKit } from './quote-kit';
import { retInfo, retInfoBtn, retOf, watchRetInfo } from './returns-shown';
import { shy } from './soft-hyphens';
import { StructDonut } from './structure-ring';
import { wide } from './wide';

export const vc = {
  conv, money, totalIn, price, dayView, sym,
  pctPill, moneyPill, retOf, retInfoBtn, retInfo,
  cycleCur, wide, shy,
  currentSort, sorts, sortBar, centerSort, bindSort,
  assetRowsSorted, assetListItem, assetTable, assetTotals, assetsBlock, groupedBlock, exOptions,
  OP_STYLE, OP_AUTUMN, TYPE_FILTER,
  opColor, opIcon, opTitle, opDetails, opAmount, opRow,
  typeMatch, typeOptions, pagerHtml, recentOps,
  depCurOf, depCurs, rubDeposits,
  StructDonut,
  ...quoteKit,
};
QZ.vc = vc;

if (typeof document !== 'undefined') {
  watchRetInfo();
  watchTableKeys();
}
