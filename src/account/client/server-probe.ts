/** Regularly checks whether the server can be reached, and which of its addresses responds first. */
import { net } from '../../foundation/net';
import { on } from '../../foundation/bus';
import type { ServerError } from '../server-error';
import {
  recordServerAddressFailure,
  recordServerAddressResponse,
  listServerAddresses,
  hasServerAddress,
  endServerAddressCooldown,
  resetServerAddressHealth,
} from './server-addresses';
import { hasServerRespondedWithin, isServerReachable, setServerConnected } from './server-connection';
import { API_VERSION, buildDeviceHeaders, requestAppServer, isServerUnreachable } from './requests';

const PROBE_TIMEOUT = 7000;
/** No check is needed if the server has responded to any request within this time. */
const RECENT_RESPONSE_MS = 45_000;

let pendingProbe: Promise<string | null> | null = null;
let isWatching = false;

/**
 * Returns the address if the server responds there, even with an error. Fails without a response, or if the status is
 * 502, 503 or 504, because gateways use these for an unreachable server.
 */
async function probeAddress(address: string): Promise<string> {
  try {
    await net.requestJson('GET', `${address}/${API_VERSION}/health`, buildDeviceHeaders(), '', PROBE_TIMEOUT);
  } catch (error) {
    if (isServerUnreachable(error as ServerError)) {
      recordServerAddressFailure(address);
      throw error;
    }
  }
  endServerAddressCooldown(address);
  return address;
}

async function probeAllAddresses(): Promise<string | null> {
  const fastestAddress = await Promise.any(listServerAddresses().map(probeAddress)).catch(() => null);
  pendingProbe = null;
  if (fastestAddress) recordServerAddressResponse(fastestAddress);
  setServerConnected(fastestAddress !== null);
  return fastestAddress;
}

/**
 * Checks all addresses at once. Returns the one that responds first, which later requests then try first, or null if
 * none responds.
 */
export function findRespondingServerAddress(): Promise<string | null> {
  return (pendingProbe ??= probeAllAddresses());
}

/**
 * Returns whether the server can be reached. Sends a request only if the server hasn't responded recently or `force` is
 * set.
 */
export async function checkServerReachable(force = false): Promise<boolean> {
  if (!hasServerAddress()) setServerConnected(false);
  else if (force || !hasServerRespondedWithin(RECENT_RESPONSE_MS))
    await requestAppServer('GET', '/health', null, { timeout: 10_000 }).catch(() => null);
  return isServerReachable() === true;
}

/**
 * Forgets earlier failures and checks the server's addresses again. Called when the device is online again or has
 * changed its network.
 */
export function recheckServerAddresses(): Promise<string | null> {
  resetServerAddressHealth();
  return findRespondingServerAddress();
}

/** Starts checking regularly whether the server can be reached. */
export function startServerConnectionChecks(): void {
  if (isWatching) return;
  isWatching = true;
  void findRespondingServerAddress();
  const poll = (): void => {
    if (!document.hidden) void (isServerReachable() === false ? findRespondingServerAddress() : checkServerReachable());
  };
  setInterval(poll, (globalThis as { QZ_SRV_PING_MS?: number }).QZ_SRV_PING_MS ?? 20_000);
  on('net:offline', () => setServerConnected(false));
  for (const event of ['net:online', 'net:changed'] as const) on(event, () => void recheckServerAddresses());
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && !isServerReachable()) void findRespondingServerAddress();
  });
}
