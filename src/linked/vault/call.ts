/** Sends read requests through the vault of the native host, which signs each of them with the key's secret. */
import { T, appendReason } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { withTimeout } from '../../foundation/time/waiting';
import { ExchangeAccountError } from '../connection/errors';
import { parseJson } from '../connection/parse-fields';
import type { ExchangeResponse, SignedFetch } from '../connection/types';

export const VAULT_TIMEOUT_MS = 20_000;
/**
 * The page stops waiting for a response this many milliseconds after the vault's own timeout, in case the vault doesn't
 * respond at all.
 */
const EXTRA_WAIT = 3000;

export const VAULT_ERRORS = new Map([
  ['no key', { phrase: 'Ключ не найден на этом устройстве', code: 'nokey' }],
  ['key unreadable', { phrase: 'Ключ не читается на этом устройстве — подключите его заново', code: 'nokey' }],
  ['not allowed', { phrase: 'Запрос не разрешён: приложение только читает данные', code: 'denied' }],
  ['unsupported', { phrase: 'Это подключение больше не поддерживается', code: 'retired' }],
]);

export function formatNoConnectionText(reason: string | null): string {
  return appendReason(T('Нет соединения'), reason);
}

/**
 * Sends a read request to an exchange. The vault signs it with the key of the given id. `ms` is the vault's timeout in
 * milliseconds.
 */
export async function sendVaultSignedRequest(
  keyId: string,
  request: Parameters<SignedFetch>[0],
  ms = VAULT_TIMEOUT_MS,
): Promise<ExchangeResponse> {
  const { status, text } = await withTimeout(
    native.call('vaultCall', keyId, JSON.stringify(request), ms),
    ms + EXTRA_WAIT,
    () => new ExchangeAccountError(T('Биржа не ответила вовремя'), 'timeout'),
  );
  if (status >= 0) return { status, text, json: parseJson(text) };
  const known = VAULT_ERRORS.get(text ?? '');
  throw known
    ? new ExchangeAccountError(T(known.phrase), known.code)
    : new ExchangeAccountError(formatNoConnectionText(text), 'net');
}

/** Creates a function that sends read requests with the key of the given id. */
export function createSignedFetch(keyId: string): SignedFetch {
  return (request) => sendVaultSignedRequest(keyId, request);
}
