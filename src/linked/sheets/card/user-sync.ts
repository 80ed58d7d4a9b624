/** Keeps track of a sync that the user has started. The card shows its progress, and the app remains usable. */
import { getErrorMessage } from '../../../foundation/helpers';
import type { SyncResult } from '../../sync/sync';
import { redrawConnectionCards } from './connection-card';
import { toast } from '../../../foundation/ui/toasts';

export const LONG_TOAST_MS = 4200;

export function showSyncError(error: unknown): void {
  toast(getErrorMessage(error), 'err', LONG_TOAST_MS);
}

/** Whether the synced data were added to the diary and saved. Only then is a success message shown. */
export function isSyncResultSaved({ skipped, unsaved }: SyncResult): boolean {
  return !skipped && !unsaved;
}

let isRunning = false;

/**
 * Whether a sync that was passed to `trackUserStartedSync` is running. The code that started this sync shows its
 * result, so no other message is needed.
 */
export const isUserStartedSyncRunning = (): boolean => isRunning;

export function trackUserStartedSync(sync: Promise<SyncResult>): Promise<SyncResult> {
  isRunning = true;
  return sync.finally(() => {
    isRunning = false;
    redrawConnectionCards();
  });
}
