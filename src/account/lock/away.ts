/** When the lock closes: at every start, and on a return after the chosen time away. */
import { QZ } from '../../foundation/qz';
import { isAsking, justAsked } from './finger';
import { after } from './record';
import { lockNow } from './screen';

let leftAt: number | null = null;

/** Of several signals for one departure the first counts. */
export function paused(): void {
  if (!isAsking()) leftAt ??= Date.now();
}

export function resumed(): void {
  const away = leftAt === null || justAsked() ? null : Date.now() - leftAt;
  leftAt = null;
  // Putting the clock back is no way past the lock.
  if (away !== null && (away < 0 || away >= after() * 1000)) lockNow();
}

export function start(): void {
  lockNow();
  document.addEventListener('visibilitychange', () => (document.hidden ? paused() : resumed()));
  QZ.on('win:pause', paused);
  QZ.on('win:resume', resumed);
}
