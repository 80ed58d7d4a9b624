import { T } from '../foundation/i18n';
import type { ResponseError } from '../foundation/net';
import type { ErrorCode } from '../foundation/network/error-codes';

/** What a request to the app's server fails with. The person reads it through `errorText`; callers branch on `code`. */
export interface ServerError extends ResponseError {
  /** This build has no server. */
  offline?: boolean;
}

/** A failure that the device finds by itself, in the form of the server's. */
export function createError(code: ErrorCode, message: string, more: Partial<ServerError> = {}): ServerError {
  return Object.assign(new Error(message), { code }, more);
}

/** An answer without an error that lacks what it must tell: nothing may be built on it. */
export function createInvalidResponseError(): ServerError {
  return Object.assign(new Error(T('Некорректный ответ сервера')), { status: 200 });
}

export function getRequestErrorCode(error: unknown): ErrorCode | undefined {
  return (error as ServerError | null | undefined)?.code;
}
