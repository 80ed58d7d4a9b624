/**
 * Commands for admins to list the exchange API keys on a user's devices, and to have a device delete a key, for example
 * because the user has lost the device.
 */
import { type AdminCommands, AdminCommandError } from '../admin/command';
import { resolveAccountId } from '../admin/resolve-account';
import { ExchangeKeyReportStore } from './exchange-key-report-store';

const formatMinute = (moment: number): string => new Date(moment).toISOString().slice(0, 16).replace('T', ' ');

export const EXCHANGE_KEY_COMMANDS: AdminCommands = {
  links: {
    parameters: '<person>',
    description: 'lists the exchange keys on their devices',
    run: (store, [name]) =>
      new ExchangeKeyReportStore(store.db)
        .listByAccount(resolveAccountId(store, name))
        .map(({ id, ex, perms, since, at, err, revoked }) => {
          const facts = [
            id,
            ex,
            perms.join('+'),
            since && `since ${formatMinute(since)}`,
            `reported ${formatMinute(at)}`,
            err,
          ];
          return [...facts, revoked && 'revoked, waits for its device'].filter(Boolean).join('  ');
        }),
  },
  revoke: {
    parameters: '<person> <link>',
    description: 'has the device delete that key when it next reports',
    run(store, [name, id = '']) {
      if (!new ExchangeKeyReportStore(store.db).revoke(resolveAccountId(store, name), id))
        throw new AdminCommandError(`${name} has no link "${id}"`);
      return ['Revoked. The key works at the exchange until its owner deletes it there.'];
    },
  },
};
