/** Open sheets that tell of a ban. It may be lifted while they stand there. */
import { MINUTE } from '../../foundation/time/durations';
import type { Sheet } from '../../foundation/ui/sheets/sheets';

const EVERY = MINUTE / 2;

const sheets = new Map<Sheet, () => Promise<unknown>>();
let timer: ReturnType<typeof setInterval> | undefined;

/** What one sheet has heard, the others hear at once. */
export function refreshBanStatus(): void {
  for (const [sheet, look] of sheets) {
    if (sheet.closed) sheets.delete(sheet);
    // Without a connection the next look tells.
    else if (!document.hidden) look().catch(() => {});
  }
  if (sheets.size === 0) clearInterval(timer);
}

/** `look` asks only while the sheet shows a ban. */
export function watchBanStatus(sheet: Sheet, look: () => Promise<unknown>): void {
  clearInterval(timer);
  timer = setInterval(refreshBanStatus, EVERY);
  sheets.set(sheet, look);
}
