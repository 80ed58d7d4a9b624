/** Locks the app at every start, and when the user returns after the chosen time. */
import { native } from '../../foundation/native';
import { on } from '../../foundation/bus';
import { stopInactivityStopwatch, startInactivityStopwatch } from './inactivity-stopwatch';
import { isBackFromFingerprintPrompt } from './fingerprint';
import { getAutoLockDelay, isPinSet } from './pin-record';
import { showLockScreen } from './screen';

const SECOND_LOCK_CHECK_MS = 1000;

/**
 * Starts to measure how long the app is inactive. Called when the app becomes inactive, even if only a fingerprint
 * prompt has caused this: `lockAfterInactivity` recognises that case.
 */
export const startMeasuringInactivity = startInactivityStopwatch;

/**
 * Locks the app if it was inactive for at least the chosen time. Doesn't lock it if only the fingerprint prompt made it
 * inactive.
 */
export function lockAfterInactivity(): void {
  const awayMs = stopInactivityStopwatch();
  if (awayMs !== null && !isBackFromFingerprintPrompt(awayMs) && awayMs >= getAutoLockDelay() * 1000) showLockScreen();
}

/** Locks the app at its start and watches when it becomes inactive. */
export function startAutoLock(): void {
  showLockScreen();
  // The lock is checked a second time, because the native host may have failed to read its record only for a moment.
  if (native.available && !isPinSet()) setTimeout(showLockScreen, SECOND_LOCK_CHECK_MS);
  document.addEventListener('visibilitychange', () =>
    document.hidden ? startMeasuringInactivity() : lockAfterInactivity(),
  );
  on('win:pause', startMeasuringInactivity);
  on('win:resume', lockAfterInactivity);
}
