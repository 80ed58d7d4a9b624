import type { Store } from '../database/store';
import { Mistake } from './command';

/** The id of the account that an admin names: by its name in the community, its e-mail address or the id itself. */
export function accountOf({ sql }: Store, typed = ''): string {
  const account = sql<{ id: string }>(
    `SELECT id FROM accounts LEFT JOIN profiles ON account = id WHERE @lower IN (nick_key, mail) OR id = @typed
     ORDER BY id = @typed DESC`,
  ).get({ typed, lower: typed.toLowerCase() });
  if (!account) throw new Mistake(`Nobody has the name or address "${typed}"`);
  return account.id;
}
