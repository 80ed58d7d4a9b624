import { T } from '../../foundation/i18n';

/** Its message is ready to show. */
export class LinkError extends Error {
  /** Of an exchange's own refusal: the HTTP status, whether the key itself was refused, and whether the region was. */
  status?: number;
  auth?: boolean;
  geo?: boolean;

  constructor(
    message: string,
    readonly code: string,
    more: Pick<LinkError, 'status' | 'auth' | 'geo'> = {},
  ) {
    super(message);
    Object.assign(this, more);
  }
}

export function getLinkErrorCode(error: unknown): string {
  return error instanceof LinkError ? error.code : '';
}

export function createBadResponseError(status: number): LinkError {
  return new LinkError(`${T('Некорректный ответ биржи')} (${status})`, 'bad');
}

export function noKey(): LinkError {
  return new LinkError(T('Ключ не подключён на этом устройстве'), 'nokey');
}

const TOO_OFTEN = new Set(['okx50011', 'binance-1003', 'binance-1015']);
const NOT_NOW = new Set([
  'net',
  'timeout',
  'bad',
  // The exchange is down or busy, or the request was so long on its way that its time stamp had run out.
  ...[50001, 50004, 50013, 50026].map((code) => `okx${code}`),
  ...[-1000, -1001, -1006, -1007, -1008, -1016, -1021].map((code) => `binance${code}`),
  // Without a code of the exchange's own, it was something on the way that said no.
  'okx',
  'binance',
]);

export function isRateLimited(error: unknown): boolean {
  return error instanceof LinkError && (error.status === 418 || error.status === 429 || TOO_OFTEN.has(error.code));
}

/** The same request may well be answered later: it says nothing about what the account holds or the key may do. */
export function isTransient(error: unknown): boolean {
  return !(error instanceof LinkError) || NOT_NOW.has(error.code) || isRateLimited(error) || (error.status ?? 0) >= 500;
}

/** The exchange has answered, and said no. */
export function isRefusal(error: unknown): error is LinkError {
  return error instanceof LinkError && error.status !== undefined && !isTransient(error);
}
