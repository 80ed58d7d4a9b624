/**
 * The combined portfolio, which adds up other portfolios. It is calculated in `diary/combined/`, and its interface is
 * in `app/kit/portfolios/`.
 */
import { QZ } from '../foundation/qz';
import { getOpenDiary } from '../diary/opening/open-diary';
import { buildCombinedPortfolio, buildPortfolioIfCombined } from '../diary/combined/build-portfolio';
import {
  listenToCombinedPortfolioCards,
  renderCombinedPortfolioCard,
  explainReadOnlyPortfolio,
  redrawCombinedPortfolioCards,
} from './kit/portfolios/combined-card';
import { omitMemberDataIfCombined, omitMemberData } from '../diary/registry/combined-portfolio-file';
import { isCombinedPortfolio } from '../diary/registry/portfolio-kind';
import {
  listMemberPortfolioIds,
  rebuildOpenCombinedPortfolio,
  changePortfoliosToCombine,
} from '../diary/combined/open-portfolio';
import { openCombinedPortfolioMembersSheet, renderPortfolioCheckboxes } from './kit/portfolios/members';

export const sumpf = {
  isSum: (doc = getOpenDiary()) => isCombinedPortfolio(doc),
  memberIds: listMemberPortfolioIds,
  build: buildCombinedPortfolio,
  slim: omitMemberData,
  filed: omitMemberDataIfCombined,
  openable: buildPortfolioIfCombined,
  refresh: rebuildOpenCombinedPortfolio,
  setMembers: changePortfoliosToCombine,
  handsOffText: explainReadOnlyPortfolio,
  cardHtml: renderCombinedPortfolioCard,
  redraw: redrawCombinedPortfolioCards,
  pickHtml: renderPortfolioCheckboxes,
  membersSheet: openCombinedPortfolioMembersSheet,
};
QZ.sumpf = sumpf;

if (typeof document !== 'undefined') listenToCombinedPortfolioCards(() => void openCombinedPortfolioMembersSheet());
