/** Locks the app at every start, and when the user returns after the chosen time. */
import { native } from '../../foundation/native';
import { on as onEvent } from '../../foundation/bus';
import { stopAppHiddenStopwatch, startAppHiddenStopwatch } from './inactivity-stopwatch';
import { isBackFromFingerprintPrompt } from './fingerprint';
import { after, on } from './pin-record';
import { lockNow } from './screen';

const SECOND_LOCK_CHECK_MS = 1000;

/**
 * Starts to measure how long the app is inactive. Called when the app becomes inactive, even if only a fingerprint
 * prompt has caused this: `resumed` recognises that case.
 */
export const paused = startAppHiddenStopwatch;

/**
 * Locks the app if it was inactive for at least the chosen time. Doesn't lock it if only the fingerprint prompt made it
 * inactive.
 */
export function resumed(): void {
  const awayMs = stopAppHiddenStopwatch();
  if (awayMs !== null && !isBackFromFingerprintPrompt(awayMs) && awayMs >= after() * 1000) lockNow();
}

/** Locks the app at its start and watches when it becomes inactive. */
export function start(): void {
  lockNow();
  // The lock is checked a second time, because the native host may have failed to read its record only for a moment.
  if (native.available && !on()) setTimeout(lockNow, SECOND_LOCK_CHECK_MS);
  document.addEventListener('visibilitychange', () => (document.hidden ? paused() : resumed()));
  onEvent('win:pause', paused);
  onEvent('win:resume', resumed);
}
