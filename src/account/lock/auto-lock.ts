/** When the lock closes: at every start, and on a return after the chosen time away. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { stopAwayTimer, startAwayTimer } from './away-timer';
import { isBackFromFingerprintPrompt } from './fingerprint';
import { after, on } from './pin-record';
import { lockNow } from './screen';

const LOOK_AGAIN_MS = 1000;

/** Also by a fingerprint prompt. Whether the person has left from it, only the return tells. */
export const paused = startAwayTimer;

export function resumed(): void {
  const away = stopAwayTimer();
  if (away !== null && !isBackFromFingerprintPrompt(away) && away >= after() * 1000) lockNow();
}

export function start(): void {
  lockNow();
  // A host may only have failed to read the lock's record just now.
  if (native.available && !on()) setTimeout(lockNow, LOOK_AGAIN_MS);
  document.addEventListener('visibilitychange', () => (document.hidden ? paused() : resumed()));
  QZ.on('win:pause', paused);
  QZ.on('win:resume', resumed);
}
