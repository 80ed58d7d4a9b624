import { engine } from '../diary/engine';
import { sumpf } from '../app/sumpf';
import { QZ } from '../foundation/qz';
import { toast } from '../foundation/ui/toasts';

const SHOWN_MS = 3400;
const QUIET_MS = 3000;

let toldAt = -Infinity;

/** An exchange account or a wallet fills the open portfolio. */
export function isLinked(): boolean {
  return engine.get()?.settings.pfKind === 'api';
}

/** An account or other portfolios fill this one: nothing is written into it by hand. */
export function isLocked(): boolean {
  return isLinked() || sumpf.isSum();
}

/** Why that is, in the words of whatever fills it. */
export function getLockReason(): string {
  return sumpf.isSum() ? sumpf.handsOffText() : (QZ.api?.handsOffText() ?? '');
}

/** Whoever tries is told why. The categories of a linked portfolio stay the person's own. */
export function refuseManualEntry(subject?: 'cats'): boolean {
  if (!isLocked() || (subject === 'cats' && isLinked())) return false;
  if (performance.now() - toldAt >= QUIET_MS) {
    toldAt = performance.now();
    toast(getLockReason(), 'err', SHOWN_MS);
  }
  return true;
}
