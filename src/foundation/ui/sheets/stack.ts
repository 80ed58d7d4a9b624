import { on } from '../../bus';
import type { Sheet } from './sheets';

/** The open sheets; the topmost is the last. */
const stack: Sheet[] = [];
let changed = -Infinity;

function noteChange(): void {
  changed = performance.now();
}
on('lock:open', noteChange);

/** When a sheet was last opened or closed, or the lock screen was opened, in the time of `performance.now`. */
export function changedAt(): number {
  return changed;
}

/** The topmost sheet that can be used; sheets below the lock screen are inert. */
export function getTopSheet(): Sheet | null {
  return stack.findLast((sheet) => !sheet.el.inert) ?? null;
}

export function getOpenSheets(): readonly Sheet[] {
  return stack;
}

export function enter(sheet: Sheet): void {
  stack.push(sheet);
  noteChange();
}

export function removeFromSheetStack(sheet: Sheet): void {
  const at = stack.indexOf(sheet);
  if (at >= 0) stack.splice(at, 1);
  noteChange();
}

export function sheetOpen(): boolean {
  return stack.length > 0;
}

/** Whether an open sheet dims the page below it. */
export function sheetDims(): boolean {
  return stack.some((sheet) => !sheet.live);
}

export function closeTopSheet(): boolean {
  const sheet = getTopSheet();
  sheet?.close();
  return sheet !== null;
}
