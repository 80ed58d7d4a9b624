/** The exchangers' last word of a day that is over. */
import { engine } from '../../diary/engine';
import { save } from '../save';

/** Mostly that day is closed by then, and both go up to the account in one copy. */
const CLOSED_BY = 15_000;

/** To be called before newer rates come, and before days are closed. */
export function keepHeard(): void {
  if (!engine.keepHeard()) return;
  if (engine.missingDays().length > 0) setTimeout(save, CLOSED_BY);
  else save();
}
