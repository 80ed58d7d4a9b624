import type { DatabaseHandle } from '../database/handle';
import { AdminCommandError } from './command';

/**
 * The id of the account that an admin names: by its name in the community, its e-mail address or the id itself.
 * The name goes first, or somebody who took another's id for a name would have the other banned in their place.
 */
export function resolveAccountId({ sql }: DatabaseHandle, typed = ''): string {
  const account = sql<{ id: string }>(
    `SELECT id FROM accounts LEFT JOIN profiles ON account = id WHERE @lower IN (nick_key, mail) OR id = @typed
     ORDER BY id = @typed`,
  ).get({ typed, lower: typed.toLowerCase() });
  if (!account) throw new AdminCommandError(`Nobody has the name or address "${typed}"`);
  return account.id;
}
