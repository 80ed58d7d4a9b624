/** Creates accounts with signed-in devices in a server's database. */
import { type AccountServices, createAccountServices } from '../../server/accounts/services';
import { openDatabase } from '../../server/database';
import { getDatabasePath, type Settings } from '../../server/settings';
import { randomKeys } from '../../tests/accounts';

/** Returns the access token of the device. */
export function signIn({ sessions }: AccountServices, account: string, device = 'one'): string {
  const caller = { ip: '127.0.0.1', platform: 'web', version: '', language: 'en' } as const;
  return sessions.open(account, { device, deviceKey: null, via: 'code' }, caller);
}

export function newAccount({ accounts }: AccountServices, name: string): string {
  const keys = randomKeys();
  return accounts.create(`${name}@mail.example`, keys, keys.dataKey).id;
}

/** Creates this many accounts and returns their access tokens. */
export function membersOf(settings: Settings, count: number): string[] {
  const db = openDatabase(getDatabasePath(settings));
  const office = createAccountServices(db, settings);
  const join = (_: unknown, place: number) => signIn(office, newAccount(office, `${place}`));
  const tokens = db.transaction(() => Array.from({ length: count }, join))();
  db.close();
  return tokens;
}
