/**
 * The portfolios: their list, the open one, and all actions on them. The code is in `registry/` and `portfolios/` of
 * the diary, and the interface in `kit/portfolios/`.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { provideDiaryToStorage } from '../foundation/storage/diary-port';
import {
  createAndOpenPortfolio,
  readOtherPortfolios,
  removePortfolio,
  renamePortfolio,
  deleteAllOtherPortfolios,
} from '../diary/portfolios/edit-portfolios';
import { openNewPortfolioSheet } from './kit/portfolios/new-portfolio';
import { openPortfolioPicker } from './kit/portfolios/picker';
import {
  countPortfolios,
  getCurrentPortfolioId,
  findPortfolioEntry,
  reloadRegistry,
  listPortfolios,
  getPortfolioRegistry,
  writePortfolioId,
} from '../diary/registry/portfolio-registry';
import { diaryForStorage } from '../diary/portfolios/for-storage';
import { prepareRestore, applyPreparedRestore, restorePortfolios } from '../diary/portfolios/restore';
import {
  renderPortfolioDropdown,
  isPortfolioNameTaken,
  renderPortfolioRows,
  togglePortfolioDropdown,
} from './kit/portfolios/rows';
import { PORTFOLIO_SETTINGS } from '../diary/registry/data-ownership';
import { openPortfolioMenu } from './kit/portfolios/menu';
import { initPortfolios } from '../diary/portfolios/init-portfolios';
import { openChosenPortfolio, switchPortfolio } from '../diary/portfolios/switch-portfolio';

export const pf = {
  OWN: PORTFOLIO_SETTINGS,
  init: initPortfolios,
  registry: getPortfolioRegistry,
  list: listPortfolios,
  count: countPortfolios,
  current: getCurrentPortfolioId,
  entry: findPortfolioEntry,
  stamp: writePortfolioId,
  switchTo: switchPortfolio,
  open: openChosenPortfolio,
  create: createAndOpenPortfolio,
  rename: renamePortfolio,
  remove: removePortfolio,
  others: readOtherPortfolios,
  preparing: prepareRestore,
  restorePrepared: applyPreparedRestore,
  restoreSet: restorePortfolios,
  wipeAll: deleteAllOtherPortfolios,
  rowsHtml: renderPortfolioRows,
  dropHtml: renderPortfolioDropdown,
  toggleDrop: togglePortfolioDropdown,
  nameTaken: isPortfolioNameTaken,
  createDialog: openNewPortfolioSheet,
  menu: openPortfolioMenu,
  pickerSheet: openPortfolioPicker,
};
QZ.pf = pf;
provideDiaryToStorage(diaryForStorage);

/** Reads the list of portfolios again after another browser tab has changed it. */
on('aux:changed', (name) => {
  if (name === 'portfolios') reloadRegistry();
});
