import { expect, test } from 'vitest';
import { DAY } from '../../src/foundation/time/durations';
import { createRandomKeys } from '../../tests/test-accounts';
import { openDatabase } from '../database';
import { createStatementCache } from '../database/statement-cache';
import { ServerSecretKey } from '../secrets';
import { advanceTime } from './fixture';
import { AccountStore } from './account-store';

test('nobody can sign in to an account that is being erased, and one that was restored just before keeps everything', async () => {
  const db = openDatabase(':memory:');
  const accounts = new AccountStore(db, createStatementCache(db), new ServerSecretKey('secret'));
  const [anna, boris] = ['anna@mail.example', 'boris@mail.example'];
  for (const mail of [anna, boris]) accounts.scheduleDeletion(accounts.create(mail, createRandomKeys(), 'key').id);
  advanceTime(31 * DAY);

  const emptied: string[] = [];
  accounts.beforeErasing.push(async ({ mail }) => {
    emptied.push(mail);
    for (const returning of [anna, boris]) accounts.restore(accounts.findByEmailAddress(returning)?.id ?? '');
  });
  await accounts.eraseExpired();
  expect(emptied).toEqual([anna]);
  expect([accounts.findByEmailAddress(anna), accounts.findByEmailAddress(boris)]).toMatchObject([
    undefined,
    { deleteAt: null },
  ]);
});
