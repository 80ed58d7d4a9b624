/** The portfolio that adds others up. The work is in the diary's `sum/`, what people see of it in `kit/portfolios/`. */
import { QZ } from '../foundation/qz';
import { get } from '../diary/opening/open';
import { build, openable } from '../diary/sum/build';
import { answerCards, cardHtml, handsOffText, redraw } from './kit/portfolios/sum-card';
import { withoutDerivedData, isCombinedPortfolio, slim } from '../diary/registry/filed-sum';
import { memberIds, refresh, setMembers } from '../diary/sum/open';
import { membersSheet, pickHtml } from './kit/portfolios/members';

export const sumpf = {
  isSum: (doc = get()) => isCombinedPortfolio(doc),
  memberIds,
  build,
  slim,
  filed: withoutDerivedData,
  openable,
  refresh,
  setMembers,
  handsOffText,
  cardHtml,
  redraw,
  pickHtml,
  membersSheet,
};
QZ.sumpf = sumpf;

if (typeof document !== 'undefined') answerCards(() => void membersSheet());
