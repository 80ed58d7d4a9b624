/**
 * Remembers for some hours which exchanges refuse the user's region, so that they aren't requested again until the
 * device's network changes. The default exchange is an exception: it is still requested.
 */
import { isCoolingDown } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { emit, on } from '../../foundation/bus';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE, EXCHANGE_NAMES } from './exchanges';

const STORAGE_KEY = 'qz-exblock';
const BLOCK_MS = 6 * HOUR;
const REFUSED_STATUS = 451;
const REFUSAL_TEXT = /restricted location|b\. Eligibility/i;

interface RegionError extends Error {
  /** Set on errors that mean that the exchange doesn't serve the user's region. */
  geo: true;
  ex: string;
  status: typeof REFUSED_STATUS;
}

/** The time until which each exchange counts as blocked. Undefined until the stored list has been read. */
let blockedUntil: Map<string, number> | undefined;

function getBlockedExchanges(): Map<string, number> {
  if (!blockedUntil) {
    blockedUntil = new Map();
    try {
      for (const [id, moment] of Object.entries(JSON.parse(getLocalItem(STORAGE_KEY) ?? '{}') as object)) {
        if (typeof moment === 'number') blockedUntil.set(id, moment);
      }
    } catch {
      // An unreadable list counts as empty.
    }
  }
  return blockedUntil;
}

function saveBlockedExchanges(): void {
  setLocalItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(getBlockedExchanges())));
}

/**
 * Marks an exchange as blocked, for six hours unless another duration is given. Requests to a blocked exchange fail at
 * once. The default exchange is an exception: requests to it are sent even while it is blocked.
 */
export function blockExchange(exchange: string | null | undefined, durationMs = BLOCK_MS): void {
  if (!exchange || exchange === AVERAGE_EXCHANGE) return;
  getBlockedExchanges().set(exchange, Date.now() + durationMs);
  saveBlockedExchanges();
  emit('ex:blocked', exchange);
}

export function unblockExchange(exchange: string): void {
  if (getBlockedExchanges().delete(exchange)) saveBlockedExchanges();
}

// Exchanges recognise the region by the network. In another one, for example after a VPN was switched off, they may
// answer again.
for (const event of ['net:online', 'net:changed'] as const)
  on(event, () => {
    for (const exchange of getBlockedExchanges().keys()) unblockExchange(exchange);
  });

export function isExchangeBlocked(exchange: string): boolean {
  return isCoolingDown(getBlockedExchanges().get(exchange), BLOCK_MS);
}

/** Whether an error means that the exchange refuses the user's region. */
export function isRegionError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { status, geo, message } = error as { status?: unknown; geo?: unknown; message?: unknown };
  return status === REFUSED_STATUS || geo === true || REFUSAL_TEXT.test(String(message));
}

/** Returns the message for the user about an exchange that refuses the region. */
export function getRegionErrorText(exchange: string): string {
  return T('{ex} не отдаёт данные в вашем регионе — это ограничение самой биржи', {
    ex: EXCHANGE_NAMES[exchange] ?? exchange,
  });
}

function createRegionError(exchange: string): RegionError {
  return Object.assign(new Error(getRegionErrorText(exchange)), {
    geo: true,
    ex: exchange,
    status: REFUSED_STATUS,
  } as const);
}

/**
 * Makes a request to an exchange and blocks the exchange when it refuses the user's region. Only the default exchange
 * is still requested while it is blocked.
 */
export async function requestUnlessBlocked<R>(exchange: string, call: () => Promise<R>): Promise<R> {
  if (exchange !== DEFAULT_EXCHANGE && isExchangeBlocked(exchange)) throw createRegionError(exchange);
  try {
    return await call();
  } catch (error) {
    if (!isRegionError(error)) throw error;
    blockExchange(exchange);
    throw createRegionError(exchange);
  }
}
