/** Requests market data from the app's own server, and tells whether the app has a server. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { isRecord } from '../../foundation/type-guards';

export function isServerConfigured(): boolean {
  return QZ.server?.enabled() ?? false;
}

/** Requests a JSON object from the app's server. Fails when the response is anything else. */
export async function fetchFromServer<Answer>(path: string, timeoutMs: number): Promise<Answer> {
  if (!QZ.server) throw new Error(T('Нет соединения'));
  const answer = await QZ.server.request('GET', path, null, { timeout: timeoutMs });
  if (!isRecord(answer)) throw new Error(T('Некорректный ответ сервера'));
  return answer as Answer;
}
