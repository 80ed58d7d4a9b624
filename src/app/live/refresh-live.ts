/** Calculates today's figures from the current prices, and updates what shows them. */
import { isOlderThan } from '../../foundation/time/age';
import { engine } from '../../diary/engine';
import type { Diary, LiveView } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { runOrLogError } from '../run-or-log-error';
import { isMoreExactMidnightRatePending, isTodayChangePending } from '../days/pending-today-change';
import { isDiaryEmptyExceptNotes } from '../is-diary-empty';
import { updateQuoteStatus } from '../frame/status';
import { updateSideBarQuotes } from '../quotes/side-bar-quotes';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';
import { views } from '../views';
import { isRunningInBackground } from './background';
import { getToday } from '../../foundation/time/days';

/** The shortest time between two writes of the diary when only current prices have changed, in milliseconds. */
const SAVE_INTERVAL = 60_000;
const SAVE_DELAY = 2000;

let savedAt = 0;

/** Records the current prices in the diary. Returns the live view, recalculated if an asset has got its first price. */
function recordLivePrices(live: LiveView): LiveView {
  if (Object.keys(state.prices).length === 0) return live;
  const isRecalculated = engine.trackLive(live, state.prices);
  if (isOlderThan(savedAt, SAVE_INTERVAL)) {
    savedAt = Date.now();
    store.save(SAVE_DELAY, true);
  }
  return isRecalculated ? engine.liveView(state.prices, live.d) : live;
}

function updatePage(live: LiveView, noView: boolean): void {
  if (QZ.term?.isOn()) state.viewStale = true;
  else if (!noView && state.view !== null) views[state.view]?.update(live);
}

/**
 * Identifies today's change as it is shown on the screen, by the portfolio, the day, the diary's revision, the currency
 * and the sources of exchange rates. Empty while "—" is shown instead.
 */
let displayedChangeKey = '';

/**
 * Returns today's figures, and whether "—" is shown in place of today's change. While the app only waits for a more
 * precise exchange rate, the figures that are already on the screen stay. If they no longer fit, for example because
 * the diary was changed, "—" is shown until the rate arrives.
 */
function selectFigures(doc: Diary, now: LiveView | null): Pick<typeof state, 'live' | 'catchingUp'> {
  const sources = engine.fiatCodes().flatMap((code) => Object.values(engine.fiatCfg(code)));
  const changeKey = [doc.pfId, now?.d, engine.rev(), getDisplayCurrency(), ...sources].join();
  const [isMissing, isBetterComing] = [isTodayChangePending(), isMoreExactMidnightRatePending()];
  const shouldStay = isBetterComing && !isMissing && changeKey === displayedChangeKey && state.live !== null;
  displayedChangeKey = isMissing || (isBetterComing && !shouldStay) ? '' : changeKey;
  return { live: shouldStay ? state.live : now, catchingUp: displayedChangeKey === '' };
}

/**
 * Recalculates today's figures from the current prices, and updates the screen. With `noView` the caller must update
 * the page.
 */
export function refreshLiveFigures({ noView = false } = {}): void {
  const doc = engine.get();
  if (!doc) return;
  const now = isDiaryEmptyExceptNotes(doc) ? null : recordLivePrices(engine.liveView(state.prices, getToday()));
  const { live } = Object.assign(state, selectFigures(doc, now));
  updateQuoteStatus();
  emit('live', live);
  if (document.hidden || isRunningInBackground()) return;
  if (live) {
    runOrLogError('update', () => updatePage(live, noView));
    runOrLogError('update', () => state.overlay?.widget?.live?.(live));
  }
  updateSideBarQuotes();
}
