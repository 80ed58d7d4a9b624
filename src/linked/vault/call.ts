/** Reading requests. The vault signs each with the key's secret and sends it to the exchange itself. */
import { T, withReason } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { withTimeout } from '../../foundation/time/waiting';
import { LinkError } from '../link/errors';
import { parsed } from '../link/parse-fields';
import type { ExchangeResponse, SignedFetch } from '../link/types';

export const VAULT_TIMEOUT_MS = 20_000;
/** The vault's own limit ends a request first; the page's only covers a vault that never answers. */
const GUARD_MS = 3000;

export const VAULT_ERRORS = new Map([
  ['no key', { phrase: 'Ключ не найден на этом устройстве', code: 'nokey' }],
  ['key unreadable', { phrase: 'Ключ не читается на этом устройстве — подключите его заново', code: 'nokey' }],
  ['not allowed', { phrase: 'Запрос не разрешён: приложение только читает данные', code: 'denied' }],
  ['unsupported', { phrase: 'Это подключение больше не поддерживается', code: 'retired' }],
]);

export function formatNoConnection(reason: string | null): string {
  return withReason(T('Нет соединения'), reason);
}

export async function call(
  keyId: string,
  request: Parameters<SignedFetch>[0],
  ms = VAULT_TIMEOUT_MS,
): Promise<ExchangeResponse> {
  const { status, text } = await withTimeout(
    native.call('vaultCall', keyId, JSON.stringify(request), ms),
    ms + GUARD_MS,
    () => new LinkError(T('Биржа не ответила вовремя'), 'timeout'),
  );
  if (status >= 0) return { status, text, json: parsed(text) };
  const known = VAULT_ERRORS.get(text ?? '');
  throw known ? new LinkError(T(known.phrase), known.code) : new LinkError(formatNoConnection(text), 'net');
}

/** What a reader is given. */
export function createSignedFetch(keyId: string): SignedFetch {
  return (request) => call(keyId, request);
}
