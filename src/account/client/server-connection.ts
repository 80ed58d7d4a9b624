/** Remembers whether the app's server could be reached at the last request or check. */
import { emit } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { hasServerAddress } from './server-addresses';

let isReachable: boolean | null = null;
let lastResponseAt = -Infinity;

/**
 * Whether the server can be reached. Null until the first response or failure, and false if no server address is set.
 */
export function isServerReachable(): boolean | null {
  return hasServerAddress() && isReachable;
}

export function setServerConnected(isConnected: boolean): void {
  if (isConnected) lastResponseAt = Date.now();
  if (isConnected === isReachable) return;
  isReachable = isConnected;
  emit('server:conn', isConnected);
}

export function hasServerRespondedWithin(ms: number): boolean {
  return isReachable === true && !isOlderThan(lastResponseAt, ms);
}
