import { T } from '../foundation/i18n';
import type { ResponseError } from '../foundation/net';
import type { ErrorCode } from '../foundation/network/error-codes';

/**
 * The error of a failed request to the app's server. `getServerErrorText` returns its text for the user. Callers tell
 * errors apart by `code`.
 */
export interface ServerError extends ResponseError {
  /** Whether the request failed because neither this build nor the user has set a server address. */
  offline?: boolean;
}

/** Creates an error in the form of the server's errors for a problem that this device has found itself. */
export function createErrorWithCode(code: ErrorCode, message: string, details: Partial<ServerError> = {}): ServerError {
  return Object.assign(new Error(message), { code }, details);
}

/** Creates the error for a successful response that lacks necessary data. */
export function createInvalidResponseError(): ServerError {
  return Object.assign(new Error(T('Некорректный ответ сервера')), { status: 200 });
}

export function getRequestErrorCode(error: unknown): ErrorCode | undefined {
  return (error as ServerError | null | undefined)?.code;
}
