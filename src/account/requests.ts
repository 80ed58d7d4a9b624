/** One request to the app's own server: the next address is asked when one doesn't answer. */
import { i18n, T } from '../foundation/i18n';
import { net, type AnswerError } from '../foundation/net';
import { QZ } from '../foundation/qz';
import { baseFailed, baseOk, tryBases } from './addresses';

/** An error page of a gateway; the server itself always says a code. */
const GATEWAY = new Set([502, 503, 504]);

export interface RequestOptions {
  timeout?: number;
}

function headersFor(body: string): Record<string, string> {
  return {
    Accept: 'application/json',
    'Accept-Language': i18n.serverLang(),
    'X-App-Version': QZ.app?.version ?? '',
    ...(body && { 'Content-Type': 'application/json; charset=utf-8' }),
  };
}

function addressFailed({ code, status }: AnswerError): boolean {
  return !code && (status === undefined || GATEWAY.has(status));
}

export async function request(
  method: string,
  path: string,
  body?: unknown,
  { timeout = 15_000 }: RequestOptions = {},
): Promise<unknown> {
  const text = body == null ? '' : JSON.stringify(body);
  let failure: unknown = new Error(T('Сервер приложения пока не подключён'));
  for (const address of tryBases()) {
    try {
      const answer = await net.requestJson(method, `${address}/v1${path}`, headersFor(text), text, timeout);
      baseOk(address);
      QZ.notice?.heard(null, path);
      return answer;
    } catch (error) {
      if ((error as AnswerError).code === 'maintenance') QZ.notice?.heard(error as AnswerError, path);
      if (!addressFailed(error as AnswerError)) throw error;
      baseFailed(address);
      failure = error;
    }
  }
  throw failure;
}
