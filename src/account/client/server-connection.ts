/** Whether the app's server answers. */
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { enabled } from './server-addresses';

let answers: boolean | null = null;
let answeredAt = -Infinity;

/** Null until the first answer or failure. */
export function connected(): boolean | null {
  return enabled() && answers;
}

export function setServerConnected(now: boolean): void {
  if (now) answeredAt = Date.now();
  if (now === answers) return;
  answers = now;
  QZ.emit('server:conn', now);
}

export function hasServerAnsweredWithin(ms: number): boolean {
  return answers === true && !isOlderThan(answeredAt, ms);
}
