/** Today's figures from the prices of now, and what shows them. */
import { isOlderThan } from '../../foundation/time/age';
import { engine } from '../../diary/engine';
import type { Diary, LiveView } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { attempt } from '../attempt';
import { hasPendingRateUpdate, isTodayChangePending } from '../days/pending-today-change';
import { isEmpty } from '../empty';
import { updateStatus } from '../frame/status';
import { updateSideQuotes } from '../quotes/side-quotes';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import { views } from '../views';
import { background } from './background';
import { dayNow } from '../../foundation/time/days';

/** Live values alone are written so often at most. */
const SAVE_EVERY = 60_000;
const SAVE_IN = 2000;

let savedAt = 0;

/** Answers the view that holds. */
function tracked(live: LiveView): LiveView {
  if (Object.keys(state.prices).length === 0) return live;
  const anew = engine.trackLive(live, state.prices);
  if (isOlderThan(savedAt, SAVE_EVERY)) {
    savedAt = Date.now();
    store.save(SAVE_IN, true);
  }
  return anew ? engine.liveView(state.prices, live.d) : live;
}

function show(live: LiveView, noView: boolean): void {
  if (QZ.term?.isOn()) state.viewStale = true;
  else if (!noView && state.view !== null) views[state.view]?.update(live);
}

/** Of which portfolio, day, entries and money the change tells that stands there, and by whose rates; empty while none does. */
let standing = '';

/** Today's figures, and whether "—" stands over their change. Those that stand there stay until better ones have come. */
function figures(doc: Diary, now: LiveView | null): Pick<typeof state, 'live' | 'catchingUp'> {
  const sources = engine.fiatCodes().flatMap((code) => Object.values(engine.fiatCfg(code)));
  const told = [doc.pfId, now?.d, engine.rev(), displayCur(), ...sources].join();
  const [isMissing, isBetterComing] = [isTodayChangePending(), hasPendingRateUpdate()];
  const stays = isBetterComing && !isMissing && told === standing && state.live !== null;
  standing = isMissing || (isBetterComing && !stays) ? '' : told;
  return { live: stays ? state.live : now, catchingUp: standing === '' };
}

export function refreshLive({ noView = false } = {}): void {
  const doc = engine.get();
  if (!doc) return;
  const now = isEmpty(doc) ? null : tracked(engine.liveView(state.prices, dayNow()));
  const { live } = Object.assign(state, figures(doc, now));
  updateStatus();
  QZ.emit('live', live);
  if (document.hidden || background()) return;
  if (live) {
    attempt('update', () => show(live, noView));
    attempt('update', () => state.overlay?.widget?.live?.(live));
  }
  updateSideQuotes();
}
