/** How the day goes, told to somebody who hasn't asked: by an alert, by the weather of a theme. */
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/rows';
import type { LiveView } from '../../diary/types';
import { displayCur } from '../rates/display-currency';
import { moneyIn, totalIn } from './money-shown';

/** Money that the person counts in has neither risen nor fallen. A coin is on display for a look, and measures no day. */
function measure(): string {
  const shown = displayCur();
  return engine.isFiat(shown) ? shown : 'USD';
}

export function returnTold(live: LiveView): number | null {
  return engine.retIn(live, measure());
}

/** The assets, each with its day. */
export function rowsTold(live: LiveView): AssetRow[] {
  return engine.assetRows(live, measure());
}

export function worthTold(live: LiveView): string {
  return moneyIn(measure(), totalIn(live, measure()));
}

export function incomeTold(live: LiveView): string {
  return moneyIn(measure(), engine.pnlIn(live, measure()), { sign: true });
}
