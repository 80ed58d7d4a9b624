/** The portfolios: which there are, which is open, and everything done with them. The work is in `registry/`, `portfolios/` and `sheets/`. */
import { QZ } from '../foundation/qz';
import { connectDiary } from '../foundation/storage/ports';
import { create, others, remove, rename, wipeAll } from './portfolios/changes';
import { createDialog } from './sheets/new-portfolio';
import { pickerSheet } from './sheets/picker';
import { count, current, entry, followRegistry, list, registry, stamp } from './registry/registry';
import { kept } from './portfolios/kept';
import { preparing, restorePrepared, restoreSet } from './portfolios/restore';
import { dropHtml, nameTaken, rowsHtml, toggleDrop } from './sheets/rows';
import { OWN } from './registry/shared-settings';
import { menu } from './sheets/menu';
import { init } from './portfolios/start';
import { open, switchTo } from './portfolios/switch';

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
  preparing,
  restorePrepared,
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
connectDiary(kept);

/** Another tab of the browser changed the list. */
QZ.on('aux:changed', (name) => {
  if (name === 'portfolios') followRegistry();
});
