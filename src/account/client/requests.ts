/** Sends requests to the app's own server. If one of its addresses can't be reached, the next one is tried. */
import { state } from '../../app/state';
import { i18n, T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { createErrorWithCode, type ServerError } from '../server-error';
import {
  recordServerAddressFailure,
  recordServerAddressResponse,
  getServerSettings,
  hasServerAddress,
  listServerAddressesToTry,
} from './server-addresses';
import { setServerConnected } from './server-connection';
import { getAccountRecord, handleSessionEnded, isUserSignedIn } from './account-record';

export const API_VERSION = 'v1';
const USUAL_TIMEOUT = 15_000;
/**
 * The default timeout for all server addresses but the last, so that an unreachable one costs little time. Requests
 * with a large body get `USUAL_TIMEOUT` at every address.
 */
const FIRST_ADDRESS_TIMEOUT = 8000;
const LARGE_BODY_LENGTH = 65_536;
/** HTTP statuses with which a gateway reports that the server behind it can't be reached. */
const GATEWAY_ERROR_STATUSES = new Set([502, 503, 504]);
/**
 * Paths where a 401 response without an error code can mean a wrong password or confirmation code. Such a response
 * doesn't sign the user out.
 */
const PATHS_WITHOUT_SIGN_OUT = new Set([
  '/auth/prelogin',
  '/auth/login',
  '/auth/register',
  '/auth/password',
  '/auth/mail/code',
  '/auth/reset',
  '/auth/reset/key',
  '/account/delete',
  '/account/mail',
]);

export interface RequestOptions {
  timeout?: number;
  /**
   * The token to send instead of this device's session token. An empty text sends none. If the server refuses this
   * token, the user stays signed in.
   */
  token?: string;
  /**
   * Whether this request ends the session, as a sign-out does. If the server refuses other requests meanwhile, the user
   * isn't told that the session has ended. The response is accepted even if another tab has ended the session meanwhile.
   */
  endsSession?: boolean;
  /**
   * Whether the response is the same for every user. It is accepted even if the session has ended or changed since the
   * request.
   */
  isPublic?: boolean;
}

/** The token of the session that a running request is about to end. */
let endingSession: string | undefined;

/**
 * Whether a running request is about to end the session with this token, as a sign-out does. The user isn't told then
 * that the session has ended if the server refuses the token.
 */
export const isSessionEnding = (token?: string): boolean => token !== undefined && token === endingSession;

export function buildDeviceHeaders(): Record<string, string> {
  return {
    Accept: 'application/json',
    'X-App-Version': state.version,
    'X-Platform': state.info.platform || 'web',
    'X-Device': getServerSettings().deviceId ?? '',
  };
}

export function buildRequestHeaders(token = getAccountRecord().token): Record<string, string> {
  return {
    ...buildDeviceHeaders(),
    'Accept-Language': i18n.serverLang(),
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

/**
 * Whether a request failed without a response, or with a status that gateways use (502 to 504). The server may have
 * received the request nevertheless.
 */
export function isServerUnreachable({ status }: ServerError): boolean {
  return status === undefined || GATEWAY_ERROR_STATUSES.has(status);
}

/** Creates the error of a request whose session has ended or changed in the meantime. */
export function createSessionEndedError(): ServerError {
  return createErrorWithCode('cancelled', T('Сессия завершена — войдите снова'));
}

function isSessionEndedError({ status, code }: ServerError, path: string): boolean {
  return status === 401 && (code ? code === 'unauthorized' : !PATHS_WITHOUT_SIGN_OUT.has(path));
}

async function sendRequest<Answer>(
  method: string,
  path: string,
  body: unknown,
  { timeout, token, endsSession: ends, isPublic }: RequestOptions,
): Promise<Answer> {
  const session = getAccountRecord().token;
  const text = body == null ? '' : JSON.stringify(body);
  const headers = { ...buildRequestHeaders(token), ...(text && { 'Content-Type': 'application/json; charset=utf-8' }) };
  const addresses = listServerAddressesToTry();
  for (const [i, address] of addresses.entries()) {
    const isLastAddress = i === addresses.length - 1;
    const addressTimeout =
      timeout ?? (isLastAddress || text.length > LARGE_BODY_LENGTH ? USUAL_TIMEOUT : FIRST_ADDRESS_TIMEOUT);
    const outcome = await net
      .requestJson(method, `${address}/${API_VERSION}${path}`, headers, text, addressTimeout)
      .then(
        (answer) => ({ answer: answer as Answer }),
        (error: ServerError) => ({ error }),
      );
    const hasSessionChanged = getAccountRecord().token !== session;
    if (hasSessionChanged && !isPublic && !ends) throw createSessionEndedError();
    if ('answer' in outcome) {
      recordServerAddressResponse(address);
      setServerConnected(true);
      QZ.notice?.heard(null, path);
      return outcome.answer;
    }
    const { error } = outcome;
    if (!error.code && isServerUnreachable(error)) {
      recordServerAddressFailure(address);
      if (!isLastAddress) continue;
      setServerConnected(false);
      // The browser's own error message isn't meant for users.
      throw error.status ? error : new Error(T('Нет связи с сервером приложения'), { cause: error });
    }
    if (error.status) setServerConnected(true);
    if (error.code === 'maintenance') QZ.notice?.heard(error, path);
    if (
      session &&
      !hasSessionChanged &&
      token === undefined &&
      (ends || !isSessionEnding(session)) &&
      isSessionEndedError(error, path)
    )
      handleSessionEnded();
    throw error;
  }
  throw Object.assign(new Error(T('Сервер приложения пока не подключён')), { offline: true });
}

/**
 * Sends a request to the app's server. If the session ends or changes before the response arrives, the request fails
 * with the code "cancelled", unless `isPublic` is set.
 */
export async function requestAppServer<Answer = unknown>(
  method: string,
  path: string,
  body?: unknown,
  options: RequestOptions = {},
): Promise<Answer> {
  if (!options.endsSession) return sendRequest(method, path, body, options);
  endingSession = getAccountRecord().token;
  try {
    return await sendRequest(method, path, body, options);
  } finally {
    endingSession = undefined;
  }
}

/** Sends a request that needs an account. Fails without sending anything if nobody is signed in. */
export async function requestWithSession<Answer = unknown>(
  method: string,
  path: string,
  body?: unknown,
  options?: RequestOptions,
): Promise<Answer> {
  if (hasServerAddress() && !isUserSignedIn())
    throw createErrorWithCode('register_required', T('Войдите в аккаунт'), { status: 403 });
  return requestAppServer<Answer>(method, path, body, options);
}

/** Adds query parameters to a path and leaves out empty ones. */
export function appendQuery(path: string, query: Readonly<Record<string, string | number | null | undefined>>): string {
  const presentValues = Object.entries(query).filter(([, value]) => value != null && value !== '');
  const search = presentValues.map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`).join('&');
  return search ? `${path}?${search}` : path;
}
