/** Whether the user can enter operations in the open portfolio. */
import { engine } from '../diary/engine';
import { sumpf } from '../app/sumpf';
import { QZ } from '../foundation/qz';
import { toast } from '../foundation/ui/toasts';

const SHOWN_MS = 3400;
const QUIET_MS = 3000;

let toldAt = -Infinity;

/** Whether the portfolio is filled from an exchange account or a wallet. */
export function isLinked(): boolean {
  return engine.get()?.settings.pfKind === 'api';
}

/**
 * Whether the portfolio is filled automatically, from an account, a wallet or other portfolios, so that nothing can be
 * entered by hand.
 */
export function isLocked(): boolean {
  return isLinked() || sumpf.isSum();
}

/** The explanation for the user why nothing can be entered. */
export function getLockReason(): string {
  return sumpf.isSum() ? sumpf.handsOffText() : (QZ.api?.handsOffText() ?? '');
}

/**
 * Returns whether manual entry is refused, and then shows the reason. The categories of a portfolio that is filled from
 * an account can still be changed.
 */
export function refuseManualEntry(subject?: 'cats'): boolean {
  if (!isLocked() || (subject === 'cats' && isLinked())) return false;
  if (performance.now() - toldAt >= QUIET_MS) {
    toldAt = performance.now();
    toast(getLockReason(), 'err', SHOWN_MS);
  }
  return true;
}
