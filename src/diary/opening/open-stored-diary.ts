import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { createEmptyDiary } from '../document/document';
import { canRepairLoseData } from './document-shape';
import { copyDiaryWithoutBrokenRecords } from './broken-records';
import { setOpenDiary } from './open-diary';

/**
 * Opens the diary that is stored on the device, or a new one. A damaged file is kept as a copy and doesn't prevent the
 * start.
 */
export function openStoredDiary(): void {
  const doc = store.load();
  const isPartlyDamaged = doc !== null && canRepairLoseData(doc);
  // The user hasn't deleted what is missing now, so it must not be deleted from the account's copy.
  if (doc === null || isPartlyDamaged) QZ.cloud?.begunAnew();
  try {
    setOpenDiary(doc ?? createEmptyDiary());
  } catch (error) {
    console.error('db open', error);
    const readable = doc && copyDiaryWithoutBrokenRecords(doc);
    store.keepDamaged(readable !== null);
    QZ.cloud?.begunAnew();
    setOpenDiary(readable ?? createEmptyDiary());
    if (readable) store.save();
    return;
  }
  if (!isPartlyDamaged) return;
  store.keepDamaged(true);
  store.save();
}
