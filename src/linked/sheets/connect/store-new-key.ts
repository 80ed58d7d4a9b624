/**
 * Stores a new key in the vault and checks it with its exchange. If the check fails, the key is removed, unless the
 * vault had it before.
 */
import { T } from '../../../foundation/i18n';
import { checkExchangeKey } from '../../vault/check-key';
import { isOtherSiteKeyError } from '../../vault/detect-exchange';
import { type KeyFields, listExchangeKeys, removeExchangeKey, saveExchangeKey, type VaultKey } from '../../vault/keys';
import { getConnectionTypeName } from '../../connection/exchanges';

export interface KeyCandidate {
  ex: string;
  fields: KeyFields;
  /** The addresses of OKX's regional sites. The next one is tried if a site doesn't know the key. */
  sites?: readonly string[];
  /** The id of the exchange account to which the key must belong. If it is empty, any account is accepted. */
  acct?: string | undefined;
}

export interface AcceptedKey {
  key: VaultKey;
  acct: string;
  warn?: string | undefined;
  /** Removes the key from the vault, unless it was there before. */
  removeFromVault(): void;
}

export async function storeExchangeKeyIfValid(
  candidate: KeyCandidate,
  earlierKeyIds = listExchangeKeys().map(({ id }) => id),
): Promise<AcceptedKey> {
  const { ex, fields, sites: [host, ...otherSites] = [], acct: expectedAccount } = candidate;
  const key = await saveExchangeKey(ex, host ? { ...fields, host } : fields);
  const removeFromVault = (): void => void (earlierKeyIds.includes(key.id) || removeExchangeKey(key.id));
  try {
    const { ok, error, warn, info } = await checkExchangeKey(ex, key);
    if (!ok) throw new Error(error || T('Ключ не подошёл'));
    const acct = info?.uid ?? '';
    if (expectedAccount && acct && acct !== expectedAccount)
      throw new Error(
        T('Это ключ другого счёта {ex}. Нужен ключ того счёта, к которому подключён портфель.', {
          ex: getConnectionTypeName(ex),
        }),
      );
    return { key, acct, warn, removeFromVault };
  } catch (error) {
    removeFromVault();
    if (otherSites.length > 0 && isOtherSiteKeyError(error))
      return storeExchangeKeyIfValid({ ...candidate, sites: otherSites }, earlierKeyIds);
    throw error;
  }
}
