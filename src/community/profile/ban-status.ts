/** Updates the open sheets that show a ban, because it may be lifted in the meantime. */
import { MINUTE } from '../../foundation/time/durations';
import type { Sheet } from '../../foundation/ui/sheets/sheets';

const CHECK_INTERVAL = MINUTE / 2;

const refreshBySheet = new Map<Sheet, () => Promise<unknown>>();
let timer: ReturnType<typeof setInterval> | undefined;

/**
 * Fetches the ban again for all open sheets that show it, so that they agree. Does nothing while the window is hidden.
 */
export function refetchBanStatusInOpenSheets(): void {
  for (const [sheet, refresh] of refreshBySheet) {
    if (sheet.closed) refreshBySheet.delete(sheet);
    // An error is ignored, because the request is repeated at the next interval.
    else if (!document.hidden) refresh().catch(() => {});
  }
  if (refreshBySheet.size === 0) clearInterval(timer);
}

/**
 * Calls `refresh` regularly while the sheet is open and the window is visible. `refresh` should send a request only if
 * the sheet shows a ban.
 */
export function refreshBanStatusWhileSheetIsOpen(sheet: Sheet, refresh: () => Promise<unknown>): void {
  clearInterval(timer);
  timer = setInterval(refetchBanStatusInOpenSheets, CHECK_INTERVAL);
  refreshBySheet.set(sheet, refresh);
}
