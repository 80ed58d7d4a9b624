/** Whether the app's server can be reached. */
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { enabled } from './server-addresses';

let answers: boolean | null = null;
let answeredAt = -Infinity;

/** Whether the server can be reached. Null until the first response or failure, false without a server. */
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
