/** The portfolio's value and change, for the tray icon on Windows. */
import { isOlderThan } from '../../foundation/time/age';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { getPortfolioTotalInCurrency } from '../kit/format-money';
import { calculateTodayChange } from '../kit/today-change';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';
import { formatPercent } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

const INTERVAL = 5000;

let updatedAt: EpochMilliseconds = -Infinity;

function getTrayText(): string {
  // An empty portfolio has no live view.
  if (!state.live || QZ.lock?.isLocked()) return 'Jovimar';
  const cur = getDisplayCurrency();
  const value = formatMoney(getPortfolioTotalInCurrency(state.live, cur), cur);
  const ret = engine.lastClosed() ? calculateTodayChange(state.live, cur).ret : null;
  return ret === null ? value : `${value} · ${T('{p} за день', { p: formatPercent(ret) })}`;
}

/**
 * Writes the portfolio's value and today's change to the tray icon, at most once in five seconds. Called whenever
 * today's figures are calculated. Without them, and while the app is locked, the icon shows only the app's name.
 */
export function updateTrayText(): void {
  if (!isOlderThan(updatedAt, INTERVAL)) return;
  updatedAt = Date.now();
  native.sync('trayStatus', getTrayText());
}
