/** Whether the user can enter operations in the open portfolio. */
import { engine } from '../diary/engine';
import { isLinkedPortfolio } from '../diary/registry/portfolio-kind';
import { sumpf } from '../app/sumpf';
import { QZ } from '../foundation/qz';
import { toast } from '../foundation/ui/toasts';

const TOAST_DURATION_MS = 3400;
const MIN_TOAST_INTERVAL_MS = 3000;

let lastToastAt = -Infinity;

/** Whether the open portfolio is filled from an exchange account or a wallet. */
export function isFilledFromLinkedAccount(): boolean {
  return isLinkedPortfolio(engine.get());
}

/**
 * Whether the open portfolio is filled automatically, from an account, a wallet or other portfolios. The form for
 * operations is locked then.
 */
export function isManualEntryLocked(): boolean {
  return isFilledFromLinkedAccount() || sumpf.isSum();
}

export function getManualEntryLockedMessage(): string {
  return sumpf.isSum() ? sumpf.handsOffText() : (QZ.api?.handsOffText() ?? '');
}

/**
 * If the open portfolio is filled automatically, tells the user why it can't be changed by hand, and returns true. A
 * change of categories (`cats`) is only refused in a combined portfolio, and not in one that is filled from an account.
 */
export function refuseManualEntryIfLocked(changedPart?: 'cats'): boolean {
  if (!isManualEntryLocked() || (changedPart === 'cats' && isFilledFromLinkedAccount())) return false;
  if (performance.now() - lastToastAt >= MIN_TOAST_INTERVAL_MS) {
    lastToastAt = performance.now();
    toast(getManualEntryLockedMessage(), 'err', TOAST_DURATION_MS);
  }
  return true;
}
