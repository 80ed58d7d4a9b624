/**
 * The combined portfolio, which adds up other portfolios. It is calculated in `diary/combined/`, and its interface is
 * in `app/kit/portfolios/`.
 */
import { QZ } from '../foundation/qz';
import { get } from '../diary/opening/open-diary';
import { build, openable } from '../diary/combined/build-portfolio';
import { listenToCombinedPortfolioCards, cardHtml, handsOffText, redraw } from './kit/portfolios/combined-card';
import { omitMemberDataIfCombined, slim } from '../diary/registry/combined-portfolio-file';
import { isCombinedPortfolio } from '../diary/registry/portfolio-kind';
import { memberIds, refresh, setMembers } from '../diary/combined/open-portfolio';
import { membersSheet, pickHtml } from './kit/portfolios/members';

export const sumpf = {
  isSum: (doc = get()) => isCombinedPortfolio(doc),
  memberIds,
  build,
  slim,
  filed: omitMemberDataIfCombined,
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

if (typeof document !== 'undefined') listenToCombinedPortfolioCards(() => void membersSheet());
