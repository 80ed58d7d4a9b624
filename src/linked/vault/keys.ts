/**
 * The keys in the vault of the native host. The page can list them but never read their secrets, and it doesn't store
 * the list.
 */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { isRecord } from '../../foundation/type-guards';
import { isWallet } from '../connection/exchanges';
import { parseJson } from '../connection/parse-fields';
import { getAccountConnection } from '../connection/account-connection';

export interface KeyFields {
  key?: string;
  secret?: string;
  /** The passphrase. Only OKX keys have one. */
  pass?: string;
  /** The OKX site on which the key was created. */
  host?: string;
}

export interface VaultKey {
  /**
   * The key's id in the vault of this device. On another device the same key has another id, but the same `ex` and
   * `hint`.
   */
  id: string;
  ex: string;
  hint?: string;
  pub?: unknown;
  created?: EpochMilliseconds;
  /** Whether trading with the key is allowed on this device. */
  trade?: boolean;
  wallet?: true;
}

const KEY_ERROR_PHRASES = new Map([
  ['bad key', 'Неверный API-ключ'],
  ['bad secret', 'Неверный секретный ключ'],
  ['bad passphrase', 'Введите кодовую фразу ключа'],
  ['bad host', 'Неизвестный адрес биржи'],
  ['no secure storage', 'На этом устройстве нет защищённого хранилища ключей'],
  ['unknown exchange', 'Эта биржа пока не поддерживается'],
]);

/** Information about the vault, or null if the app doesn't run in a native host that has a vault. */
export function getVaultInfo(): Record<string, unknown> | null {
  const info = native.has('vaultCall') ? parseJson(native.sync('vaultInfo')) : null;
  return isRecord(info) ? info : null;
}

/** Whether exchange keys can be stored securely on this device. */
export function canStoreExchangeKeys(): boolean {
  return getVaultInfo()?.['secure'] === true;
}

export function listExchangeKeys(): VaultKey[] {
  const listed = parseJson(native.sync('vaultList'));
  return Array.isArray(listed) ? (listed.filter(isRecord) as unknown as VaultKey[]) : [];
}

/** Returns the error message for an error code of the vault. An unknown code is returned as it is. */
export function getKeyErrorText(code: string | null | undefined): string {
  const text = code?.trim() ?? '';
  const phrase = KEY_ERROR_PHRASES.get(text);
  return phrase ? T(phrase) : text || T('Не удалось сохранить ключ');
}

export async function saveExchangeKey(ex: string, fields: KeyFields = {}): Promise<VaultKey> {
  if (!canStoreExchangeKeys()) throw new Error(getKeyErrorText('no secure storage'));
  const { status, text } = await native.call('vaultSave', ex, JSON.stringify(fields));
  if (status !== 1) throw new Error(getKeyErrorText(text));
  QZ.apiLinks?.soon();
  const saved = parseJson(text);
  if (!isRecord(saved)) throw new Error(getKeyErrorText(''));
  return saved as unknown as VaultKey;
}

export function removeExchangeKey(id: string): boolean {
  const removed = Boolean(native.sync('vaultDelete', id));
  if (removed) QZ.apiLinks?.soon();
  return removed;
}

/** Whether a key belongs to an account connection, which names the keys of all devices. */
export function isKeyOfConnection({ ex, hint }: VaultKey, connection: AccountConnection): boolean {
  return ex === connection.ex && [connection.hint, ...(connection.hints ?? [])].includes(hint);
}

/**
 * The key on this device that belongs to an account connection, or null if there is none. A wallet needs no key, so a
 * record without a secret is returned for it.
 */
export function findExchangeKey(connection: AccountConnection | null | undefined): VaultKey | null {
  if (!connection) return null;
  if (isWallet(connection))
    return connection.addr ? { id: 'wallet', ex: 'wallet', hint: connection.hint, wallet: true } : null;
  return listExchangeKeys().find((key) => isKeyOfConnection(key, connection)) ?? null;
}

/**
 * Whether this device can read the portfolio's account. For an exchange account, its key must be on the device; a
 * wallet needs no key.
 */
export function canReadAccount(db?: Parameters<typeof getAccountConnection>[0]): boolean {
  return findExchangeKey(getAccountConnection(db)) !== null;
}
