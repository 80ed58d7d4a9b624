/**
 * The portfolios: their list, the open one, and all actions on them. The code is in `registry/` and `portfolios/` of
 * the diary, and the interface in `kit/portfolios/`.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { setDiaryPort } from '../foundation/storage/diary-port';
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
setDiaryPort(diaryForStorage);

/** Reads the list of portfolios again after another browser tab has changed it. */
on('aux:changed', (name) => {
  if (name === 'portfolios') reloadRegistry();
});
