/** When the lock closes: at every start, and on a return after the chosen time away. */
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { endAbsence, startAbsence } from './absence';
import { justAsked } from './finger';
import { after, on } from './record';
import { lockNow } from './screen';

const LOOK_AGAIN_MS = 1000;

/** Also by a fingerprint prompt. Whether the person has left from it, only the return tells. */
export const paused = startAbsence;

export function resumed(): void {
  const away = endAbsence();
  if (away !== null && !justAsked(away) && away >= after() * 1000) lockNow();
}

export function start(): void {
  lockNow();
  // A host may only have failed to read the lock's record just now.
  if (native.available && !on()) setTimeout(lockNow, LOOK_AGAIN_MS);
  document.addEventListener('visibilitychange', () => (document.hidden ? paused() : resumed()));
  QZ.on('win:pause', paused);
  QZ.on('win:resume', resumed);
}
