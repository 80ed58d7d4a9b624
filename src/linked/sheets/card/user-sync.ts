/** A reading of the account that the person asked for. The card tells how far it is; the app stays free. */
import { errorMessage } from '../../../foundation/helpers';
import type { SyncResult } from '../../sync/sync';
import { refresh } from './link-card';
import { toast } from '../../../foundation/ui/toasts';

export const LONG_TOAST_MS = 4200;

export function showSyncError(error: unknown): void {
  toast(errorMessage(error), 'err', LONG_TOAST_MS);
}

/** Only then is a success told. */
export function isSyncSaved({ skipped, unsaved }: SyncResult): boolean {
  return !skipped && !unsaved;
}

let awaited = false;

/** Whoever asked for a reading tells its success too. */
export const isUserSyncRunning = (): boolean => awaited;

export function trackUserSync(reading: Promise<SyncResult>): Promise<SyncResult> {
  awaited = true;
  return reading.finally(() => {
    awaited = false;
    refresh();
  });
}
