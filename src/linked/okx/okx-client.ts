/** Sends requests to OKX and translates its errors. */
import { T } from '../../foundation/i18n';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import {
  createBadResponseError,
  getExchangeErrorCode,
  isPermanentExchangeRefusal,
  ExchangeAccountError,
} from '../connection/errors';
import { type ResponseRow, parseResponseRowsOrEmpty, getFirstNonEmptyText } from '../connection/parse-fields';
import type { SignedFetch } from '../connection/types';

const ERROR_PHRASES: readonly (readonly [phrase: string, ...codes: number[]])[] = [
  ['OKX временно недоступна', 50001, 50004],
  ['Слишком много запросов — повторите чуть позже', 50011],
  ['Ключ заморожен — проверьте его на OKX', 50100],
  ['Ключ создан для другой среды OKX (демо или основная)', 50101],
  ['Неверное время запроса — проверьте часы устройства', 50102, 50112],
  ['Неверный API-ключ', 50103, 50104, 50106, 50107, 50111, 50114],
  ['Неверная кодовая фраза ключа', 50105],
  ['Ваш IP-адрес не разрешён для этого ключа', 50110],
  ['Неверная подпись — проверьте секретный ключ', 50113],
  ['Ключа не существует — возможно, он удалён на OKX', 50119],
  ['У ключа нет прав на чтение', 50120],
  ['Такой пары нет на OKX', 51001],
  ['Недостаточно средств на счёте', 51008],
  ['Сумма заявки меньше минимальной для этой пары', 51020],
  ['Количество должно быть кратно шагу лота пары', 51121],
  ['Заявку не удалось отменить: она уже исполнена или отменена', 51400],
];

/** The codes of the errors with which OKX rejects a request because of its key, signature or time. */
const KEY_ERROR_CODE = /^501(?:0[0-7]|1[0-49]|20)$/;

/** Creates an error with a text for the user from an error response of OKX. */
export function createOkxError(response: unknown, status: number): ExchangeAccountError {
  const { code: told, msg } = recordOrEmpty(response);
  const code = getFirstNonEmptyText(told);
  const phrase = ERROR_PHRASES.find((row) => row.includes(Number(code)))?.[0];
  const message = phrase ? T(phrase) : getFirstNonEmptyText(msg, `HTTP ${status}`);
  return new ExchangeAccountError(message, `okx${code}`, { status, auth: KEY_ERROR_CODE.test(code) });
}

/**
 * Sends a signed request and returns the rows of the response. Throws if OKX reports an error. If `mustHaveData` is
 * set, a response that has no list of data is an error too, because it doesn't mean that the account is empty.
 */
export async function fetchFromOkx(
  signedFetch: SignedFetch,
  path: string,
  mustHaveData = false,
): Promise<ResponseRow[]> {
  const { status, json } = await signedFetch({ path });
  if (!isRecord(json)) throw createBadResponseError(status);
  if (getFirstNonEmptyText(json['code']) !== '0') throw createOkxError(json, status);
  if (mustHaveData && !Array.isArray(json['data'])) throw createBadResponseError(status);
  return parseResponseRowsOrEmpty(json['data']);
}

/**
 * Creates an error handler. The handler returns `fallback` if the account or the native host doesn't offer the
 * requested product, and throws all other errors again.
 */
export function createUnavailableProductHandler<Nothing>(fallback: Nothing): (error: unknown) => Nothing {
  return (error) => {
    if ((isPermanentExchangeRefusal(error) && !error.auth) || getExchangeErrorCode(error) === 'denied') return fallback;
    throw error;
  };
}
