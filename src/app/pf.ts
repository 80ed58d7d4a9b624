/** The portfolios: which there are, which is open, and everything done with them. The work is in the diary's `registry/` and `portfolios/`, what people see of it in `kit/portfolios/`. */
import { QZ } from '../foundation/qz';
import { connectDiary } from '../foundation/storage/diary-port';
import { create, others, remove, rename, wipeAll } from '../diary/portfolios/edit-portfolios';
import { createDialog } from './kit/portfolios/new-portfolio';
import { pickerSheet } from './kit/portfolios/picker';
import { count, current, entry, reloadRegistry, list, registry, stamp } from '../diary/registry/portfolio-registry';
import { diaryForStorage } from '../diary/portfolios/for-storage';
import { prepareRestore, applyPreparedRestore, restoreSet } from '../diary/portfolios/restore';
import { dropHtml, nameTaken, rowsHtml, toggleDrop } from './kit/portfolios/rows';
import { OWN } from '../diary/registry/data-ownership';
import { menu } from './kit/portfolios/menu';
import { init } from '../diary/portfolios/init-portfolios';
import { open, switchTo } from '../diary/portfolios/switch-portfolio';

export const pf = {
  OWN,
  init,
  registry,
  list,
  count,
  current,
  entry,
  stamp,
  switchTo,
  open,
  create,
  rename,
  remove,
  others,
  preparing: prepareRestore,
  restorePrepared: applyPreparedRestore,
  restoreSet,
  wipeAll,
  rowsHtml,
  dropHtml,
  toggleDrop,
  nameTaken,
  createDialog,
  menu,
  pickerSheet,
};
QZ.pf = pf;
connectDiary(diaryForStorage);

/** Another tab of the browser changed the list. */
QZ.on('aux:changed', (name) => {
  if (name === 'portfolios') reloadRegistry();
});
