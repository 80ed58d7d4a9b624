/** Saves the open diary, either shortly after a change or at once. */
import { engine } from '../diary/engine';
import { store } from '../foundation/store';
import { toast } from '../foundation/ui/toasts';

/**
 * Saves the diary a moment later. This is for changes that needn't be confirmed to the user, such as display settings
 * and changes that the app makes by itself.
 */
export function saveDiaryLater(): void {
  engine.touch();
  store.save();
}

/**
 * Saves the diary immediately after a change by the user. Returns whether the change is on the disk, and shows
 * `successMessage` as a toast if it is. After a failure, the user has already seen an error message, and the change is
 * saved with the next write. Use this function for changes that don't affect the portfolio's figures, such as a setting
 * or an alert. After other changes, call `saveAndRefreshDiary`, which also updates the figures.
 */
export async function saveDiaryNow(successMessage?: string): Promise<boolean> {
  saveDiaryLater();
  const isWritten = await store.written();
  if (isWritten && successMessage) toast(successMessage, 'ok');
  return isWritten;
}
