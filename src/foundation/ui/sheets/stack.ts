import { on } from '../../bus';
import type { Sheet } from './sheets';

/** The open sheets, the oldest first. */
const stack: Sheet[] = [];
let changed = -Infinity;

function noteChange(): void {
  changed = performance.now();
}
on('lock:open', noteChange);

/** When a sheet last came or went, or the lock screen did, on the clock of events. */
export function changedAt(): number {
  return changed;
}

/** What lies under the lock screen is inert, and no key reaches it. */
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

/** Whether an open sheet dims what lies under it. */
export function sheetDims(): boolean {
  return stack.some((sheet) => !sheet.live);
}

export function closeTopSheet(): boolean {
  const sheet = getTopSheet();
  sheet?.close();
  return sheet !== null;
}
