/** A reading of the account that the person asked for. The card tells how far it is; the app stays free. */
import { errorMessage } from '../../../foundation/helpers';
import type { Synced } from '../../sync/sync';
import { refresh } from './card';
import { toast } from '../../../foundation/ui/toasts';

export const LONG_TOAST_MS = 4200;

export function tellFailure(error: unknown): void {
  toast(errorMessage(error), 'err', LONG_TOAST_MS);
}

/** Only then is a success told. */
export function isWritten({ skipped, unsaved }: Synced): boolean {
  return !skipped && !unsaved;
}

let awaited = false;

/** Whoever asked for a reading tells its success too. */
export const isAwaited = (): boolean => awaited;

export function awaiting(reading: Promise<Synced>): Promise<Synced> {
  awaited = true;
  return reading.finally(() => {
    awaited = false;
    refresh();
  });
}
