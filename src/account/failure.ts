import { T } from '../foundation/i18n';
import type { AnswerError } from '../foundation/net';
import type { FailureCode } from '../foundation/network/failure-codes';

/** What a request to the app's server fails with. The person reads it through `errorText`; callers branch on `code`. */
export interface ServerError extends AnswerError {
  /** This build has no server. */
  offline?: boolean;
}

/** A failure that the device finds by itself, in the form of the server's. */
export function failure(code: FailureCode, message: string, more: Partial<ServerError> = {}): ServerError {
  return Object.assign(new Error(message), { code }, more);
}

/** An answer without an error that lacks what it must tell: nothing may be built on it. */
export function invalidResponse(): ServerError {
  return Object.assign(new Error(T('Некорректный ответ сервера')), { status: 200 });
}

export function codeOf(error: unknown): FailureCode | undefined {
  return (error as ServerError | null | undefined)?.code;
}
