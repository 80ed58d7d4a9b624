/** Defines the errors of linked accounts, and tells rate limits, temporary errors and permanent refusals apart. */
import { T } from '../../foundation/i18n';

/**
 * An error of a linked account: from the exchange, from the native host's vault, which stores the API keys, or from the
 * app itself, for example when the user stops a reading. The message can be shown to the user.
 */
export class ExchangeAccountError extends Error {
  /**
   * The HTTP status with which the exchange reported the error. Undefined for other errors, for example a timeout or an
   * invalid response.
   */
  status?: number;
  /** Whether the exchange refused to authenticate the request, for example because of a wrong key or signature. */
  auth?: boolean;
  /** Whether the exchange refuses the user's region. */
  geo?: boolean;

  constructor(
    message: string,
    readonly code: string,
    more: Pick<ExchangeAccountError, 'status' | 'auth' | 'geo'> = {},
  ) {
    super(message);
    Object.assign(this, more);
  }
}

export function getExchangeErrorCode(error: unknown): string {
  return error instanceof ExchangeAccountError ? error.code : '';
}

export function createBadResponseError(status: number): ExchangeAccountError {
  return new ExchangeAccountError(`${T('Некорректный ответ биржи')} (${status})`, 'bad');
}

export function createMissingKeyError(): ExchangeAccountError {
  return new ExchangeAccountError(T('Ключ не подключён на этом устройстве'), 'nokey');
}

const RATE_LIMIT_CODES = new Set(['okx50011', 'binance-1003', 'binance-1015']);
const TRANSIENT_CODES = new Set([
  'net',
  'timeout',
  'bad',
  // The exchange is down or busy, or the request took so long that its time stamp had expired.
  ...[50001, 50004, 50013, 50026].map((code) => `okx${code}`),
  ...[-1000, -1001, -1006, -1007, -1008, -1016, -1021].map((code) => `binance${code}`),
  // These two codes stand for an error response without a code of the exchange, which comes from a proxy or firewall in
  // between.
  'okx',
  'binance',
]);

export function isRateLimited(error: unknown): boolean {
  return (
    error instanceof ExchangeAccountError &&
    (error.status === 418 || error.status === 429 || RATE_LIMIT_CODES.has(error.code))
  );
}

/**
 * Whether the same request may succeed later. Such an error says nothing about the account or the key's permissions.
 */
export function isTransient(error: unknown): boolean {
  return (
    !(error instanceof ExchangeAccountError) ||
    TRANSIENT_CODES.has(error.code) ||
    isRateLimited(error) ||
    (error.status ?? 0) >= 500
  );
}

/**
 * Whether the exchange has refused the request and would refuse it again, for example because the key lacks a
 * permission.
 */
export function isPermanentExchangeRefusal(error: unknown): error is ExchangeAccountError {
  return error instanceof ExchangeAccountError && error.status !== undefined && !isTransient(error);
}
