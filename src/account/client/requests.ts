/** One request to the app's own server: the next address is asked when one doesn't answer. */
import { state } from '../../app/state';
import { i18n, T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { createError, type ServerError } from '../server-error';
import { baseFailed, baseOk, config, enabled, tryBases } from './server-addresses';
import { setServerConnected } from './server-connection';
import { account, handleSessionEnded, signedIn } from './account-record';

export const API = 'v1';
const TIMEOUT = 15_000;
/** A broken route costs one short wait while another address is left. A large body needs its time on every one. */
const FIRST_TRY_MS = 8000;
const LARGE_BODY = 65_536;
/** An error page of a gateway; the server itself always says a code. */
const GATEWAY = new Set([502, 503, 504]);
/** Here a bare 401 may mean a wrong password or code. */
const NO_SIGNOUT = new Set([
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
  /** Another session than this device's, or none when it is empty. Its refusal signs nobody out. */
  token?: string;
  /** The session ends with this request. Others may be refused before its answer comes, which is no news then. */
  ends?: boolean;
  /** The answer is the same for everybody: it counts also when the session has ended or changed meanwhile. */
  forAnybody?: boolean;
}

/** The session that a request under way will end. */
let ending: string | undefined;

export function deviceHeaders(): Record<string, string> {
  return {
    Accept: 'application/json',
    'X-App-Version': state.version,
    'X-Platform': state.info.platform || 'web',
    'X-Device': config().deviceId ?? '',
  };
}

export function sessionHeaders(token = account().token): Record<string, string> {
  return {
    ...deviceHeaders(),
    'Accept-Language': i18n.serverLang(),
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

/** Nothing came back, or not from the server itself. */
export function isServerUnreachable({ status }: ServerError): boolean {
  return status === undefined || GATEWAY.has(status);
}

export function cancelled(): ServerError {
  return createError('cancelled', T('Сессия завершена — войдите снова'));
}

function endsSession({ status, code }: ServerError, path: string): boolean {
  return status === 401 && (code ? code === 'unauthorized' : !NO_SIGNOUT.has(path));
}

async function ask<Answer>(
  method: string,
  path: string,
  body: unknown,
  { timeout, token, ends, forAnybody }: RequestOptions,
): Promise<Answer> {
  const session = account().token;
  const text = body == null ? '' : JSON.stringify(body);
  const headers = { ...sessionHeaders(token), ...(text && { 'Content-Type': 'application/json; charset=utf-8' }) };
  const addresses = tryBases();
  for (const [i, address] of addresses.entries()) {
    const last = i === addresses.length - 1;
    const limit = timeout ?? (last || text.length > LARGE_BODY ? TIMEOUT : FIRST_TRY_MS);
    const outcome = await net.requestJson(method, `${address}/${API}${path}`, headers, text, limit).then(
      (answer) => ({ answer: answer as Answer }),
      (error: ServerError) => ({ error }),
    );
    const isOver = account().token !== session;
    if (isOver && !forAnybody) throw cancelled();
    if ('answer' in outcome) {
      baseOk(address);
      setServerConnected(true);
      QZ.notice?.heard(null, path);
      return outcome.answer;
    }
    const { error } = outcome;
    if (!error.code && isServerUnreachable(error)) {
      baseFailed(address);
      if (!last) continue;
      setServerConnected(false);
      // What the browser says of it is no sentence for a person.
      throw error.status ? error : new Error(T('Нет связи с сервером приложения'), { cause: error });
    }
    if (error.status) setServerConnected(true);
    if (error.code === 'maintenance') QZ.notice?.heard(error, path);
    if (session && !isOver && token === undefined && (ends || session !== ending) && endsSession(error, path))
      handleSessionEnded();
    throw error;
  }
  throw Object.assign(new Error(T('Сервер приложения пока не подключён')), { offline: true });
}

/** A person's answer belongs to the session in which it was asked: when that has ended or changed, the request is "cancelled". */
export async function request<Answer = unknown>(
  method: string,
  path: string,
  body?: unknown,
  options: RequestOptions = {},
): Promise<Answer> {
  if (!options.ends) return ask(method, path, body, options);
  ending = account().token;
  try {
    return await ask(method, path, body, options);
  } finally {
    ending = undefined;
  }
}

/** A request that needs an account: without one nothing is sent. */
export async function authed<Answer = unknown>(
  method: string,
  path: string,
  body?: unknown,
  options?: RequestOptions,
): Promise<Answer> {
  if (enabled() && !signedIn()) throw createError('register_required', T('Войдите в аккаунт'), { status: 403 });
  return request<Answer>(method, path, body, options);
}

/** A path with those values of its query that are given. */
export function withQuery(path: string, query: Readonly<Record<string, string | number | null | undefined>>): string {
  const given = Object.entries(query).filter(([, value]) => value != null && value !== '');
  const search = given.map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`).join('&');
  return search ? `${path}?${search}` : path;
}
