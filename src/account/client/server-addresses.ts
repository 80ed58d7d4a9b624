/** The addresses of the app's own server, and which of them are in a cooldown after a failure. */
import { engine } from '../../diary/engine';
import { createUniqueId } from '../../foundation/helpers';
import { isCoolingDown } from '../../foundation/time/age';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { isRecord } from '../../foundation/type-guards';

/** Settings of this device alone. No backup and no copy in the account contains them. */
export interface ServerSettings {
  /** An address set by the user. It replaces the addresses of the build. */
  base?: string | null;
  deviceId?: string;
}

interface AddressHealth {
  failures: number;
  /** The time until which the app avoids a server address after a failure, in milliseconds since 1970. */
  cooldownUntil: number;
}

const FIRST_COOLDOWN_MS = 30_000;
const MAX_COOLDOWN_MS = 300_000;
/** The build sets the server's address, and may set a former one that is tried when the first can't be reached. */
const buildSettings = globalThis as { QZ_SERVER_BASE?: unknown; QZ_SERVER_OLD_BASE?: unknown };

const addressHealth = new Map<string, AddressHealth>();
let lastWorkingAddress: string | null = null;

function trimTrailingSlashes(address: unknown): string | null {
  return (typeof address === 'string' && address.replace(/\/+$/, '')) || null;
}

/** The server settings of the open diary. Returns an empty object while no diary is open. */
export function getServerSettings(): ServerSettings {
  const settings = engine.get()?.settings;
  if (!settings) return {};
  if (!isRecord(settings.server)) settings.server = { base: null };
  const serverSettings = settings.server as ServerSettings;
  serverSettings.deviceId ||= createUniqueId();
  if (
    serverSettings.base &&
    trimTrailingSlashes(serverSettings.base) === trimTrailingSlashes(buildSettings.QZ_SERVER_OLD_BASE)
  )
    serverSettings.base = null;
  return serverSettings;
}

/** The server's main address without trailing slashes. Null if neither the user nor the build has set one. */
export function getMainServerAddress(): string | null {
  return trimTrailingSlashes(getServerSettings().base) ?? trimTrailingSlashes(buildSettings.QZ_SERVER_BASE);
}

/** Whether this build or the user has set a server address. */
export function hasServerAddress(): boolean {
  return getMainServerAddress() !== null;
}

/** The server's addresses, beginning with the one that responded most recently. */
export function listServerAddresses(): string[] {
  const first = getMainServerAddress();
  if (first === null) return [];
  const former = getServerSettings().base ? null : trimTrailingSlashes(buildSettings.QZ_SERVER_OLD_BASE);
  if (former === null || former === first) return [first];
  return former === lastWorkingAddress ? [former, first] : [first, former];
}

/** The end of an address's cooldown, or 0 if it has none. */
function getCooldownEnd(address: string): number {
  const until = addressHealth.get(address)?.cooldownUntil ?? 0;
  return isCoolingDown(until, MAX_COOLDOWN_MS) ? until : 0;
}

/** The server's addresses that aren't in a cooldown after a failure. */
export function listAvailableServerAddresses(): string[] {
  return listServerAddresses().filter((address) => getCooldownEnd(address) === 0);
}

/**
 * All addresses in the order in which a request tries them: first those without a cooldown, then the others, sorted by
 * the end of their cooldown.
 */
export function listServerAddressesToTry(): string[] {
  return listServerAddresses().toSorted((a, b) => getCooldownEnd(a) - getCooldownEnd(b));
}

/**
 * The server address that responded most recently. Null if none has responded yet, if that address has failed since, or
 * after `resetServerAddressHealth`.
 */
export function getLastWorkingServerAddress(): string | null {
  return lastWorkingAddress;
}

export function endServerAddressCooldown(address: string): void {
  addressHealth.delete(address);
}

/** Records that an address has responded. This ends its cooldown, and the next requests try it first. */
export function recordServerAddressResponse(address: string): void {
  endServerAddressCooldown(address);
  lastWorkingAddress = address;
}

/**
 * Starts a cooldown for an address that couldn't be reached. The cooldown doubles with each failure up to
 * `MAX_COOLDOWN_MS`.
 */
export function recordServerAddressFailure(address: string): void {
  const failures = (addressHealth.get(address)?.failures ?? 0) + 1;
  addressHealth.set(address, {
    failures,
    cooldownUntil: Date.now() + getBackoffDelay(FIRST_COOLDOWN_MS, failures - 1, MAX_COOLDOWN_MS),
  });
  if (lastWorkingAddress === address) lastWorkingAddress = null;
}

/** Ends all cooldowns and forgets which address responded most recently. */
export function resetServerAddressHealth(): void {
  addressHealth.clear();
  lastWorkingAddress = null;
}
