/** A reading of the account that the person asked for, and waits for. */
import { reasonOf } from '../../../foundation/helpers';
import type { Synced } from '../../sync/sync';
import { refresh } from './card';
import { loading } from '../../../foundation/ui/loading';
import { toast } from '../../../foundation/ui/toasts';

export const LONG_TOAST_MS = 4200;

export function tellFailure(error: unknown): void {
  toast(reasonOf(error), 'err', LONG_TOAST_MS);
}

/** Only then is a success told. */
export function isWritten({ skipped, unsaved }: Synced): boolean {
  return !skipped && !unsaved;
}

let covering = false;

/** Who covered the app for a reading tells its success too. */
export const isCovered = (): boolean => covering;

/** Covers the app until the reading has ended. */
export function covered(text: string, reading: Promise<Synced>): Promise<Synced> {
  covering = true;
  loading(true, text);
  return reading.finally(() => {
    covering = false;
    loading(false);
    refresh();
  });
}
