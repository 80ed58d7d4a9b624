/** The view kit that every screen draws with. The work is in the files beside it. */
import { QZ } from '../foundation/qz';
import { conv, dayView, money, price, sym, totalIn } from './money-shown';
import { cycleCur } from './next-currency';
import { moneyPill, pctPill } from './pills';
import { retInfo, retInfoBtn, retOf, watchRetInfo } from './returns-shown';
import { shy } from './soft-hyphens';
import { wide } from './wide';

export const vc = {
  conv, money, totalIn, price, dayView, sym,
  pctPill, moneyPill,
  retOf, retInfoBtn, retInfo,
  cycleCur, wide, shy,
};
QZ.vc = vc;

if (typeof document !== 'undefined') watchRetInfo();
