/** Sends requests to Binance and translates its errors. */
import { T } from '../../foundation/i18n';
import { recordOrEmpty } from '../../foundation/type-guards';
import { createBadResponseError, getExchangeErrorCode, ExchangeAccountError } from '../connection/errors';
import { parseNumberOrZero, getFirstNonEmptyText } from '../connection/parse-fields';
import type { SignedFetch } from '../connection/types';

/**
 * The host names of Binance's API. The native host uses the first one by default, and the second one is tried if the
 * first can't be reached.
 */
export const BINANCE_HOSTS: readonly string[] = (globalThis as { QZ_BINANCE_HOSTS?: string[] }).QZ_BINANCE_HOSTS ?? [
  'api.binance.com',
  'api-gcp.binance.com',
];

const TOO_OFTEN = 'Слишком много запросов — повторите чуть позже';

/** Error texts by HTTP status and by Binance's error codes, which are negative. The status takes precedence. */
const ERROR_PHRASES = new Map([
  [451, 'Binance не отвечает из вашего региона — это ограничение самой биржи'],
  [418, TOO_OFTEN],
  [429, TOO_OFTEN],
  [-1002, 'Binance не принял ключ'],
  [-1003, TOO_OFTEN],
  [-1013, 'Количество или цена не подходят под правила пары (шаг лота, минимальная сумма)'],
  [-1015, TOO_OFTEN],
  [-1021, 'Неверное время запроса — проверьте часы устройства'],
  [-1022, 'Неверная подпись — проверьте секретный ключ'],
  [-1121, 'Такой пары нет на Binance'],
  [-2008, 'Неверный API-ключ'],
  [-2010, 'Binance отклонил заявку: возможно, недостаточно средств'],
  [-2011, 'Заявку не удалось отменить: она уже исполнена или отменена'],
  [-2014, 'Неверный API-ключ'],
  [-2015, 'Binance не принял ключ: неверный ключ, IP-адрес не разрешён для ключа или у ключа нет права на чтение'],
]);

const KEY_ERROR_CODES = new Set([-2014, -2015, -2008, -1022, -1002]);

/** Creates an error with a text for the user from an error response of Binance. */
export function createBinanceAccountError(response: unknown, status: number): ExchangeAccountError {
  const { code, msg } = recordOrEmpty(response);
  const phrase = ERROR_PHRASES.get(status) ?? ERROR_PHRASES.get(parseNumberOrZero(code));
  return new ExchangeAccountError(
    phrase ? T(phrase) : getFirstNonEmptyText(msg, `HTTP ${status}`),
    `binance${getFirstNonEmptyText(code)}`,
    {
      status,
      auth: status === 401 || KEY_ERROR_CODES.has(parseNumberOrZero(code)),
      geo: status === 451,
    },
  );
}

export function isBinanceErrorResponse(response: unknown, status: number): boolean {
  return status >= 400 || parseNumberOrZero(recordOrEmpty(response)['code']) < 0;
}

export async function fetchFromBinance(signedFetch: SignedFetch, path: string, query = ''): Promise<object> {
  const { status, json } = await signedFetch({ path, query }).catch((error: unknown) => {
    if (getExchangeErrorCode(error) !== 'net') throw error;
    return signedFetch({ path, query, host: BINANCE_HOSTS[1] });
  });
  // An error page without JSON comes from a firewall and says nothing about the key.
  if (isBinanceErrorResponse(json, status) && (json || ERROR_PHRASES.has(status) || status >= 500))
    throw createBinanceAccountError(json, status);
  if (typeof json !== 'object' || json === null) throw createBadResponseError(status);
  return json;
}
