/** For a person who lost a device and asks the support to take an exchange key off it. */
import { type Commands, Mistake } from '../admin/command';
import { accountOf } from '../admin/person';
import { Links } from './links';

const minute = (moment: number): string => new Date(moment).toISOString().slice(0, 16).replace('T', ' ');

export const API_LINKS: Commands = {
  links: {
    takes: '<person>',
    does: 'lists the exchange keys on their devices',
    run: (store, [person]) =>
      new Links(store.db).of(accountOf(store, person)).map(({ id, ex, perms, since, at, err, revoked }) => {
        const facts = [id, ex, perms.join('+'), since && `since ${minute(since)}`, `reported ${minute(at)}`, err];
        return [...facts, revoked && 'revoked, waits for its device'].filter(Boolean).join('  ');
      }),
  },
  revoke: {
    takes: '<person> <link>',
    does: 'has the device delete that key when it next reports',
    run(store, [person, id = '']) {
      if (!new Links(store.db).revoke(accountOf(store, person), id)) throw new Mistake(`${person} has no link "${id}"`);
      return ['Revoked. The key works at the exchange until its owner deletes it there.'];
    },
  },
};
