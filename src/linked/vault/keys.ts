/** The host's vault. The page names a key by the vault's id and never sees a secret; it keeps no copy of the list either. */
import type { AccountLink, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { isRecord } from '../../foundation/type-guards';
import { isWallet } from '../link/exchanges';
import { parsed } from '../link/parse-fields';
import { link } from '../link/link';

export interface KeyFields {
  key?: string;
  secret?: string;
  /** OKX only: the passphrase, and the site on which the key was made. */
  pass?: string;
  host?: string;
}

export interface VaultKey {
  /** Differs between devices; `ex` and `hint` don't. */
  id: string;
  ex: string;
  hint?: string;
  pub?: unknown;
  created?: EpochMilliseconds;
  /** Trading with it is allowed on this device. */
  trade?: boolean;
  wallet?: true;
}

const KEY_ERR = new Map([
  ['bad key', 'Неверный API-ключ'],
  ['bad secret', 'Неверный секретный ключ'],
  ['bad passphrase', 'Введите кодовую фразу ключа'],
  ['bad host', 'Неизвестный адрес биржи'],
  ['no secure storage', 'На этом устройстве нет защищённого хранилища ключей'],
  ['unknown exchange', 'Эта биржа пока не поддерживается'],
]);

export function vaultInfo(): Record<string, unknown> | null {
  const info = native.has('vaultCall') ? parsed(native.sync('vaultInfo')) : null;
  return isRecord(info) ? info : null;
}

export function supported(): boolean {
  return vaultInfo()?.['secure'] === true;
}

export function keys(): VaultKey[] {
  const listed = parsed(native.sync('vaultList'));
  return Array.isArray(listed) ? (listed.filter(isRecord) as unknown as VaultKey[]) : [];
}

export function keyErrText(code: string | null | undefined): string {
  const told = code?.trim() ?? '';
  const phrase = KEY_ERR.get(told);
  return phrase ? T(phrase) : told || T('Не удалось сохранить ключ');
}

export async function saveKey(ex: string, fields: KeyFields = {}): Promise<VaultKey> {
  if (!supported()) throw new Error(keyErrText('no secure storage'));
  const { status, text } = await native.call('vaultSave', ex, JSON.stringify(fields));
  if (status !== 1) throw new Error(keyErrText(text));
  QZ.apiLinks?.soon();
  const saved = parsed(text);
  if (!isRecord(saved)) throw new Error(keyErrText(''));
  return saved as unknown as VaultKey;
}

export function removeKey(id: string): boolean {
  const removed = Boolean(native.sync('vaultDelete', id));
  if (removed) QZ.apiLinks?.soon();
  return removed;
}

/** This device's key of a link. A wallet's address is its key. */
export function keyFor(of: AccountLink | null | undefined): VaultKey | null {
  if (!of) return null;
  if (isWallet(of)) return of.addr ? { id: 'wallet', ex: 'wallet', hint: of.hint, wallet: true } : null;
  return keys().find(({ ex, hint }) => ex === of.ex && hint === of.hint) ?? null;
}

export function connected(db?: Parameters<typeof link>[0]): boolean {
  return keyFor(link(db)) !== null;
}
