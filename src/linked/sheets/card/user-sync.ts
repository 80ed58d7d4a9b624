/** Keeps track of a sync that the user has started. The card shows its progress, and the app remains usable. */
import { getErrorMessage } from '../../../foundation/helpers';
import type { SyncResult } from '../../sync/sync';
import { refresh } from './link-card';
import { toast } from '../../../foundation/ui/toasts';

export const LONG_TOAST_MS = 4200;

export function showSyncError(error: unknown): void {
  toast(getErrorMessage(error), 'err', LONG_TOAST_MS);
}

/** Whether a success message can be shown. */
export function isSyncSaved({ skipped, unsaved }: SyncResult): boolean {
  return !skipped && !unsaved;
}

let isRunning = false;

/** If the user has started the sync, the function that started it shows the result. */
export const isUserSyncRunning = (): boolean => isRunning;

export function trackUserSync(sync: Promise<SyncResult>): Promise<SyncResult> {
  isRunning = true;
  return sync.finally(() => {
    isRunning = false;
    refresh();
  });
}
