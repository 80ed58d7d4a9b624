import { expect, test } from 'vitest';
import { DAY } from '../../src/foundation/time/durations';
import { randomKeys } from '../../tests/accounts';
import { openDatabase } from '../database';
import { prepared } from '../database/prepared';
import { ServerKey } from '../secrets';
import { advanceTime } from './fixture';
import { Accounts } from './records';

test('nobody comes back to an account that is being erased, and whoever comes back just before keeps everything', async () => {
  const db = openDatabase(':memory:');
  const accounts = new Accounts(db, prepared(db), new ServerKey('secret'));
  const [anna, boris] = ['anna@mail.example', 'boris@mail.example'];
  for (const mail of [anna, boris]) accounts.markDeleted(accounts.create(mail, randomKeys(), 'key').id);
  advanceTime(31 * DAY);

  const emptied: string[] = [];
  accounts.beforeErasing.push(async ({ mail }) => {
    emptied.push(mail);
    for (const returning of [anna, boris]) accounts.restore(accounts.byMail(returning)?.id ?? '');
  });
  await accounts.eraseDue();
  expect(emptied).toEqual([anna]);
  expect([accounts.byMail(anna), accounts.byMail(boris)]).toMatchObject([undefined, { deleteAt: null }]);
});
