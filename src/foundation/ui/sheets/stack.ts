/**
 * Keeps track of the open sheets, which are the app's dialogs: which of them is on top, and when one was last opened or
 * closed.
 */
import { on } from '../../bus';
import type { Sheet } from './sheets';

/** The open sheets; the topmost is the last. */
const openSheets: Sheet[] = [];
let lastChangeAt = -Infinity;

function recordChange(): void {
  lastChangeAt = performance.now();
}
on('lock:open', recordChange);

/**
 * When a sheet was last opened or closed, or the app was unlocked, in the time of `performance.now`. -Infinity if none
 * of this has happened.
 */
export function getTimeOfLastSheetChange(): number {
  return lastChangeAt;
}

/** The topmost sheet that can be used; sheets below the lock screen are inert. */
export function getTopSheet(): Sheet | null {
  return openSheets.findLast((sheet) => !sheet.el.inert) ?? null;
}

export function getOpenSheets(): readonly Sheet[] {
  return openSheets;
}

export function addToSheetStack(sheet: Sheet): void {
  openSheets.push(sheet);
  recordChange();
}

export function removeFromSheetStack(sheet: Sheet): void {
  const at = openSheets.indexOf(sheet);
  if (at >= 0) openSheets.splice(at, 1);
  recordChange();
}

export function isSheetOpen(): boolean {
  return openSheets.length > 0;
}

/** Whether a sheet without the option `live` is open. Animated themes pause while there is one. */
export function isSheetPausingThemes(): boolean {
  return openSheets.some((sheet) => !sheet.live);
}

export function closeTopSheet(): boolean {
  const sheet = getTopSheet();
  sheet?.close();
  return sheet !== null;
}
