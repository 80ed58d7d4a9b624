import type { DatabaseHandle } from '../database/handle';
import { AdminCommandError } from './command';

/**
 * Returns the id of an account. The admin can give the user's public name, the e-mail address or the id.
 * Names are matched before ids. Otherwise, a user who has chosen another user's id as a public name could get that
 * other user banned.
 */
export function resolveAccountId({ sql }: DatabaseHandle, nameEmailOrId = ''): string {
  const account = sql<{ id: string }>(
    `SELECT id FROM accounts LEFT JOIN profiles ON account = id WHERE @lower IN (nick_key, mail) OR id = @typed
     ORDER BY id = @typed`,
  ).get({ typed: nameEmailOrId, lower: nameEmailOrId.toLowerCase() });
  if (!account) throw new AdminCommandError(`Nobody has the name or address "${nameEmailOrId}"`);
  return account.id;
}
