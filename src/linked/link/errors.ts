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

export function errorCode(error: unknown): string {
  return error instanceof LinkError ? error.code : '';
}

export function badAnswer(status: number): LinkError {
  return new LinkError(`${T('Некорректный ответ биржи')} (${status})`, 'bad');
}

export function noKey(): LinkError {
  return new LinkError(T('Ключ не подключён на этом устройстве'), 'nokey');
}

const TOO_OFTEN = new Set(['okx50011', 'binance-1003', 'binance-1015']);
/** The exchange is down or busy, or the request was so long on its way that its time stamp had run out. */
const NOT_NOW = new Set(['net', 'timeout', 'bad', 'okx50001', 'okx50004', 'okx50013', 'binance-1001', 'binance-1021']);

export function isTooOften(error: unknown): boolean {
  return error instanceof LinkError && (error.status === 418 || error.status === 429 || TOO_OFTEN.has(error.code));
}

/** The same request may well be answered later: it says nothing about what the account holds or the key may do. */
export function isPassing(error: unknown): boolean {
  return !(error instanceof LinkError) || NOT_NOW.has(error.code) || isTooOften(error) || (error.status ?? 0) >= 500;
}

/** The exchange has answered, and said no. */
export function isRefusal(error: unknown): error is LinkError {
  return error instanceof LinkError && error.status !== undefined && !isPassing(error);
}
