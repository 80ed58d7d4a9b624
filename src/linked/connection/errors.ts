/** Defines the errors of linked accounts, and tells rate limits, temporary errors and permanent refusals apart. */
import { T } from '../../foundation/i18n';
import type { KeyedExchangeId } from './exchanges';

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

/**
 * Creates the error for an order whose outcome is unknown. The exchange may have executed it, so it must not be sent
 * again automatically.
 */
export function createUnknownOutcomeError(): ExchangeAccountError {
  return new ExchangeAccountError(
    T('Биржа не ответила: запрос мог быть выполнен. Проверьте заявки и баланс, прежде чем повторять.'),
    'unknown',
  );
}

type ErrorKind = 'rateLimit' | 'temporary' | 'unknownOutcome';

/**
 * The exchanges' error codes for too many requests, for temporary failures, and for orders that may or may not have
 * been executed. A failure is temporary if the exchange is down or busy, or if the request took so long that its time
 * stamp had expired.
 */
const ERROR_CODES: Readonly<Record<KeyedExchangeId, Record<ErrorKind, number[]>>> = {
  okx: {
    rateLimit: [50011],
    temporary: [50001, 50004, 50013, 50026],
    unknownOutcome: [50004, 50026, 51054, 51149],
  },
  binance: {
    rateLimit: [-1003, -1015],
    temporary: [-1000, -1001, -1006, -1007, -1008, -1016, -1021],
    unknownOutcome: [-1000, -1001, -1006, -1007],
  },
};

/** Returns error codes as `ExchangeAccountError` has them, which begin with the exchange's id, as in "okx50011". */
function listErrorCodes(kind: ErrorKind): string[] {
  return Object.entries(ERROR_CODES).flatMap(([exchange, codes]) => codes[kind].map((code) => exchange + code));
}

const RATE_LIMIT_CODES = new Set(listErrorCodes('rateLimit'));
const UNKNOWN_OUTCOME_CODES = new Set(listErrorCodes('unknownOutcome'));
const TRANSIENT_CODES = new Set([
  'net',
  'timeout',
  'bad',
  ...listErrorCodes('temporary'),
  // The id alone stands for an error response without a code of the exchange, which comes from a proxy or firewall in
  // between.
  ...Object.keys(ERROR_CODES),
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

/** Whether the exchange says that an order may or may not have been executed. */
export function isOrderOutcomeUnknown(error: ExchangeAccountError): boolean {
  return UNKNOWN_OUTCOME_CODES.has(error.code);
}

/**
 * Whether the exchange has refused the request and would refuse it again, for example because the key lacks a
 * permission.
 */
export function isPermanentExchangeRefusal(error: unknown): error is ExchangeAccountError {
  return error instanceof ExchangeAccountError && error.status !== undefined && !isTransient(error);
}
