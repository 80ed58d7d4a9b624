/**
 * Checks the permissions of an exchange key, when it is added and before trading with it is allowed. A key is refused
 * if its exchange reports that it allows withdrawals.
 */
import { T } from '../../foundation/i18n';
import type { KeyPermissions } from '../connection/types';
import { EXCHANGE_ADAPTERS } from '../exchange-adapters';
import { createSignedFetch } from './call';
import type { VaultKey } from './keys';

export interface KeyCheck {
  ok: boolean;
  error?: string;
  warn?: string;
  info?: KeyPermissions;
}

/**
 * Checks whether the app may use an exchange key. Throws an error if the exchange rejects the key or can't be reached.
 */
export async function checkExchangeKey(ex: string, { id }: Pick<VaultKey, 'id'>): Promise<KeyCheck> {
  const adapter = EXCHANGE_ADAPTERS[ex];
  if (!adapter) return { ok: false, error: T('Эта биржа пока не поддерживается') };
  const info = await adapter.fetchPermissions(createSignedFetch(id));
  if (info.withdraw) {
    const error =
      ex === 'okx'
        ? T(
            'У ключа есть право на вывод средств. Создайте на OKX ключ без права вывода — лучше только для чтения (Read).',
          )
        : T('У ключа есть право на вывод средств. Создайте ключ без права вывода — лучше только для чтения (Read).');
    return { ok: false, info, error };
  }
  const warn = info.trade
    ? T('У ключа есть право торговли. Приложению достаточно права «Чтение» — так безопаснее.')
    : '';
  return { ok: true, info, warn };
}
