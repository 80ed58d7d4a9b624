/** Exchanges that refuse the user's region. They aren't requested again for some hours. */
import { isCoolingDown } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { QZ } from '../../foundation/qz';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE, NAMES } from './exchanges';

const STORED = 'qz-exblock';
const REST_MS = 6 * HOUR;
const REFUSED = 451;
const REFUSAL_TEXT = /restricted location|b\. Eligibility/i;

interface Refusal extends Error {
  /** Marks an error as a refusal of the user's region. */
  geo: true;
  ex: string;
  status: typeof REFUSED;
}

/** The time until which each exchange counts as blocked. */
let until: Map<string, number> | undefined;

function refusals(): Map<string, number> {
  if (!until) {
    until = new Map();
    try {
      for (const [id, moment] of Object.entries(JSON.parse(getLocalItem(STORED) ?? '{}') as object)) {
        if (typeof moment === 'number') until.set(id, moment);
      }
    } catch {
      // An unreadable list counts as empty.
    }
  }
  return until;
}

function write(): void {
  setLocalItem(STORED, JSON.stringify(Object.fromEntries(refusals())));
}

/** Stops requests to an exchange for some hours. */
export function block(exchange: string | null | undefined, durationMs = REST_MS): void {
  if (!exchange || exchange === AVERAGE_EXCHANGE) return;
  refusals().set(exchange, Date.now() + durationMs);
  write();
  QZ.emit('ex:blocked', exchange);
}

export function unblock(exchange: string): void {
  if (refusals().delete(exchange)) write();
}

export function blocked(exchange: string): boolean {
  return isCoolingDown(refusals().get(exchange), REST_MS);
}

/** Whether an error means that the exchange refuses the user's region. */
export function geoErr(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { status, geo, message } = error as { status?: unknown; geo?: unknown; message?: unknown };
  return status === REFUSED || geo === true || REFUSAL_TEXT.test(String(message));
}

/** Returns the message for the user about an exchange that refuses the region. */
export function geoText(exchange: string): string {
  return T('{ex} не отдаёт данные в вашем регионе — это ограничение самой биржи', { ex: NAMES[exchange] ?? exchange });
}

function refusal(exchange: string): Refusal {
  return Object.assign(new Error(geoText(exchange)), { geo: true, ex: exchange, status: REFUSED } as const);
}

/**
 * Makes a request to an exchange and blocks the exchange when it refuses the user's region. Only the default exchange
 * is still requested while it is blocked.
 */
export async function guarded<R>(exchange: string, call: () => Promise<R>): Promise<R> {
  if (exchange !== DEFAULT_EXCHANGE && blocked(exchange)) throw refusal(exchange);
  try {
    return await call();
  } catch (error) {
    if (!geoErr(error)) throw error;
    block(exchange);
    throw refusal(exchange);
  }
}
