/**
 * What the app server learns about an exchange key: the exchange, the permissions, when the key last worked, and its
 * last error. The key can't be derived from this report.
 */
import { toHex } from '../../account/encryption/cipher';
import type { EpochMilliseconds } from '../../diary/types';
import { utf8Encode } from '../../foundation/bytes';
import { getAccountConnection } from '../connection/account-connection';
import { findExchangeKey, type VaultKey } from '../vault/keys';

export interface ExchangeKeyReport {
  id: string;
  ex: string;
  fp: string;
  perms: string[];
  since: EpochMilliseconds | null;
  /**
   * The type of the exchange account. Like `lastSync`, `lastOk` and `err`, it is only set for the key of the open
   * portfolio.
   */
  kind?: 'spot';
  lastSync?: EpochMilliseconds | null;
  lastOk?: EpochMilliseconds | null;
  err?: string | null;
  /** The key's id in the vault. This id isn't sent to the server. */
  key: string;
}

async function hashParts(digits: number, ...parts: string[]): Promise<string> {
  return toHex(new Uint8Array(await crypto.subtle.digest('SHA-256', utf8Encode(parts.join('|'))))).slice(0, digits);
}

/**
 * Returns the error code to report, or null if there was no error. A message of the exchange is replaced by "error",
 * because it could contain an IP address.
 */
function getReportedError(err: string | undefined): string | null {
  if (!err) return null;
  return /^[\w.:-]{1,40}$/.test(err) ? err : 'error';
}

export async function createExchangeKeyReport(key: VaultKey, deviceId: string): Promise<ExchangeKeyReport> {
  const { id, ex, hint = '', pub, trade, created = null } = key;
  const connection = getAccountConnection();
  const isOpenPortfolio = connection && findExchangeKey(connection)?.id === id;
  return {
    id: `${deviceId}-${await hashParts(16, 'api-link-id', id, ex, hint)}`,
    ex,
    fp: await hashParts(10, 'api-print', ex, hint, JSON.stringify(pub ?? {})),
    perms: trade ? ['read', 'trade'] : ['read'],
    since: created,
    ...(isOpenPortfolio && {
      kind: 'spot',
      lastSync: connection.last ?? null,
      lastOk: connection.lastOk ?? null,
      err: getReportedError(connection.err),
    }),
    key: id,
  };
}

export function createKeyReportBody(report: ExchangeKeyReport): object {
  return Object.fromEntries(Object.entries(report).filter(([name, value]) => name !== 'key' && value !== null));
}
