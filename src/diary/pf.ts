/** The portfolios: which there are, which is open, and everything done with them. The work is in the `portfolio-…` files beside this one. */
import { QZ } from '../foundation/qz';
import { create, others, remove, rename, wipeAll } from './portfolio-changes';
import { createDialog } from './portfolio-new';
import { pickerSheet } from './portfolio-picker';
import { count, current, entry, followRegistry, list, registry, stamp } from './portfolio-registry';
import { restoreSet } from './portfolio-restore';
import { dropHtml, nameTaken, rowsHtml, toggleDrop } from './portfolio-rows';
import { OWN } from './portfolio-settings';
import { menu } from './portfolio-sheet';
import { init } from './portfolio-start';
import { open, switchTo } from './portfolio-switch';

export const pf = {
  OWN,
  init, registry, list, count, current, entry, stamp,
  switchTo, open, create, rename, remove, others, restoreSet, wipeAll,
  rowsHtml, dropHtml, toggleDrop, nameTaken, createDialog, menu, pickerSheet,
};
QZ.pf = pf;

/** Another tab of the browser changed the list. */
QZ.on('aux:changed', (name) => {
  if (name === 'portfolios') followRegistry();
});
