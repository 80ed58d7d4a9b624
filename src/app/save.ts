/** Saves the open diary, either shortly after a change or at once. */
import { engine } from '../diary/engine';
import { store } from '../foundation/store';
import { toast } from '../foundation/ui/toasts';

/**
 * Saves the diary a moment later. This is for changes that needn't be confirmed to the user, such as display settings
 * and changes that the app makes by itself.
 */
export function save(): void {
  engine.touch();
  store.save();
}

/**
 * Saves a change by the user at once. Returns whether the change is on the disk. Only then is `successMessage` shown as
 * a toast. Callers needn't report a failure, because the user has already seen an error message. After a failure the
 * change stays in the open diary and is saved with the next write.
 *
 * This is for changes that don't affect the portfolio's figures, such as a setting or an alert. After other changes,
 * `afterDataChange` saves the diary with this function and also updates the figures.
 */
export async function saveDiaryNow(successMessage?: string): Promise<boolean> {
  save();
  const isWritten = await store.written();
  if (isWritten && successMessage) toast(successMessage, 'ok');
  return isWritten;
}
