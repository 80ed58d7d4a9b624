/** Creates accounts with signed-in devices in a server's database. */
import { type AccountServices, createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { getDatabasePath, type Settings } from '../../server/settings';
import { createRandomKeys } from '../../tests/test-accounts';

/** Returns the access token of the device. */
export function signInDevice({ sessions }: AccountServices, account: string, device = 'one'): string {
  const caller = { ip: '127.0.0.1', platform: 'web', version: '', language: 'en' } as const;
  return sessions.create(account, { device, deviceKey: null, via: 'code' }, caller);
}

export function createAccount({ accounts }: AccountServices, name: string): string {
  const keys = createRandomKeys();
  return accounts.create(`${name}@mail.example`, keys, keys.dataKey).id;
}

/** Creates this many accounts and returns their access tokens. */
export function createMembers(settings: Settings, count: number): string[] {
  const db = openDatabase(getDatabasePath(settings));
  const office = createAccountServices(db, settings);
  const join = (_: unknown, place: number) => signInDevice(office, createAccount(office, `${place}`));
  const tokens = db.transaction(() => Array.from({ length: count }, join))();
  db.close();
  return tokens;
}
