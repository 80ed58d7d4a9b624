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

export function setServerConnected(isConnected: boolean): void {
  if (isConnected) answeredAt = Date.now();
  if (isConnected === answers) return;
  answers = isConnected;
  QZ.emit('server:conn', isConnected);
}

export function hasServerAnsweredWithin(ms: number): boolean {
  return answers === true && !isOlderThan(answeredAt, ms);
}
