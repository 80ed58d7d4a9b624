import { expect, test } from 'vitest';
import { DAY } from '../../src/foundation/time/durations';
import { randomKeys } from '../../tests/accounts';
import { openDatabase } from '../database';
import { createStatementCache } from '../database/prepared';
import { ServerKey } from '../secrets';
import { advanceTime } from './fixture';
import { AccountStore } from './account-store';

test('nobody comes back to an account that is being erased, and whoever comes back just before keeps everything', async () => {
  const db = openDatabase(':memory:');
  const accounts = new AccountStore(db, createStatementCache(db), new ServerKey('secret'));
  const [anna, boris] = ['anna@mail.example', 'boris@mail.example'];
  for (const mail of [anna, boris]) accounts.scheduleDeletion(accounts.create(mail, randomKeys(), 'key').id);
  advanceTime(31 * DAY);

  const emptied: string[] = [];
  accounts.beforeErasing.push(async ({ mail }) => {
    emptied.push(mail);
    for (const returning of [anna, boris]) accounts.restore(accounts.byEmailAddress(returning)?.id ?? '');
  });
  await accounts.eraseExpired();
  expect(emptied).toEqual([anna]);
  expect([accounts.byEmailAddress(anna), accounts.byEmailAddress(boris)]).toMatchObject([
    undefined,
    { deleteAt: null },
  ]);
});
