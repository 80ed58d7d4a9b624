/** When the lock closes: at every start, and on a return after the chosen time away. */
import { QZ } from '../../foundation/qz';
import { comeBack, leave } from './departure';
import { justAsked } from './finger';
import { after } from './record';
import { lockNow } from './screen';

/** Also by a fingerprint prompt. Whether the person has left from it, only the return tells. */
export const paused = leave;

export function resumed(): void {
  const away = comeBack();
  if (away !== null && !justAsked(away) && away >= after() * 1000) lockNow();
}

export function start(): void {
  lockNow();
  document.addEventListener('visibilitychange', () => (document.hidden ? paused() : resumed()));
  QZ.on('win:pause', paused);
  QZ.on('win:resume', resumed);
}
