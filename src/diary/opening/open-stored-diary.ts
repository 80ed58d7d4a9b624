import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { newDb } from '../document/document';
import { canRepairLoseData } from './document-shape';
import { withoutBrokenRecords } from './broken-records';
import { set } from './open-diary';

/** Opens the diary that the device holds, or a new one. Nothing of a damaged file is lost, and none stops the start. */
export function openStoredDiary(): void {
  const doc = store.load();
  const partly = doc !== null && canRepairLoseData(doc);
  // What is missing now wasn't deleted: the account's copy must keep it.
  if (doc === null || partly) QZ.cloud?.begunAnew();
  try {
    set(doc ?? newDb());
  } catch (error) {
    console.error('db open', error);
    const rest = doc && withoutBrokenRecords(doc);
    store.keepDamaged(rest !== null);
    QZ.cloud?.begunAnew();
    set(rest ?? newDb());
    if (rest) store.save();
    return;
  }
  if (!partly) return;
  store.keepDamaged(true);
  store.save();
}
