/** Reading requests. The vault signs each with the key's secret and sends it to the exchange itself. */
import { T, withReason } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { withTimeLimit } from '../../foundation/time/waiting';
import { LinkError } from '../link/errors';
import { parsed } from '../link/fields';
import type { ExchangeResponse, SignedFetch } from '../link/types';

export const LIMIT_MS = 20_000;
/** The vault's own limit ends a request first; the page's only covers a vault that never answers. */
const GUARD_MS = 3000;

export const VAULT_ERR = new Map([
  ['no key', { phrase: 'Ключ не найден на этом устройстве', code: 'nokey' }],
  ['key unreadable', { phrase: 'Ключ не читается на этом устройстве — подключите его заново', code: 'nokey' }],
  ['not allowed', { phrase: 'Запрос не разрешён: приложение только читает данные', code: 'denied' }],
  ['unsupported', { phrase: 'Это подключение больше не поддерживается', code: 'retired' }],
]);

export function noConnection(reason: string | null): string {
  return withReason(T('Нет соединения'), reason);
}

export async function call(
  keyId: string,
  request: Parameters<SignedFetch>[0],
  ms = LIMIT_MS,
): Promise<ExchangeResponse> {
  const { status, text } = await withTimeLimit(
    native.call('vaultCall', keyId, JSON.stringify(request), ms),
    ms + GUARD_MS,
    () => new LinkError(T('Биржа не ответила вовремя'), 'timeout'),
  );
  if (status >= 0) return { status, text, json: parsed(text) };
  const known = VAULT_ERR.get(text ?? '');
  throw known ? new LinkError(T(known.phrase), known.code) : new LinkError(noConnection(text), 'net');
}

/** What a reader is given. */
export function askWith(keyId: string): SignedFetch {
  return (request) => call(keyId, request);
}
