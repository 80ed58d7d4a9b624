/** Creates accounts with signed-in devices in a server's database. */
import { type AccountServices, createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { getDatabasePath, type Settings } from '../../server/settings';
import { createRandomKeys } from '../../tests/test-accounts';

/** Signs a device in to the account and returns the device's access token. */
export function signInDevice({ sessions }: AccountServices, account: string, device = 'one'): string {
  const caller = { ip: '127.0.0.1', platform: 'web', version: '', language: 'en' } as const;
  return sessions.create(account, { device, deviceKey: null, via: 'code' }, caller);
}

export function createAccount({ accounts }: AccountServices, name: string): string {
  const keys = createRandomKeys();
  return accounts.create(`${name}@mail.example`, keys, keys.dataKey).id;
}

/** Creates `count` accounts with one signed-in device each, and returns the devices' access tokens. */
export function createMembers(settings: Settings, count: number): string[] {
  const db = openDatabase(getDatabasePath(settings));
  const office = createAccountServices(db, settings);
  const join = (_: unknown, place: number) => signInDevice(office, createAccount(office, `${place}`));
  const tokens = db.transaction(() => Array.from({ length: count }, join))();
  db.close();
  return tokens;
}
