/** Updates the open sheets that show a ban, because it may be lifted in the meantime. */
import { MINUTE } from '../../foundation/time/durations';
import type { Sheet } from '../../foundation/ui/sheets/sheets';

const EVERY = MINUTE / 2;

const sheets = new Map<Sheet, () => Promise<unknown>>();
let timer: ReturnType<typeof setInterval> | undefined;

/** Updates all these sheets at once, so that they show the same. */
export function refreshBanStatus(): void {
  for (const [sheet, refresh] of sheets) {
    if (sheet.closed) sheets.delete(sheet);
    // A failed request is repeated at the next interval.
    else if (!document.hidden) refresh().catch(() => {});
  }
  if (sheets.size === 0) clearInterval(timer);
}

/** `refresh` should send a request only if the sheet shows a ban. */
export function watchBanStatus(sheet: Sheet, refresh: () => Promise<unknown>): void {
  clearInterval(timer);
  timer = setInterval(refreshBanStatus, EVERY);
  sheets.set(sheet, refresh);
}
