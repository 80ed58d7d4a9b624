import { expect, test } from 'vitest';
import { startTestServer } from '../accounts/fixture';
import { runAdminCommand } from '../admin/commands';

const [PHONE, DESK] = ['aaaaaaaa', 'bbbbbbbb'];
const link = (scope: string, digit = '1') => ({
  id: `${scope}-${digit.repeat(16)}`,
  ex: 'okx',
  fp: '0123456789',
  perms: ['read'],
});

test('a device replaces only its own reports, and is told of a revoked connection until it confirms the removal', async () => {
  const server = await startTestServer();
  const [account, stranger] = [await server.newAccount(), await server.newAccount()];
  const run = (command: string, ...words: string[]): string =>
    runAdminCommand({ dataDir: server.dataDir, simulated: true }, [command, account.user.mail, ...words]);
  const report = (scope: string, links: object[], who = account) =>
    server.as(who).put('/account/api-links', { full: true, scope, links });
  const confirm = (ids: string[], who = account) => server.as(who).post('/account/api-links/ack', { ids });
  const [lost, kept] = [link(PHONE), link(DESK)];

  await report(PHONE, [lost, link(PHONE, '2')]);
  await report(DESK, [kept]);
  await report(PHONE, [lost]);
  expect(run('links').match(/^\S+/gm)).toEqual([lost.id, kept.id]);

  run('revoke', lost.id);
  expect(() => run('revoke', link(PHONE, '2').id)).toThrow('has no link');
  expect((await report(PHONE, [lost], stranger)).revoked).toEqual([]);
  await confirm([lost.id], stranger);
  for (const links of [[lost], []]) expect((await report(PHONE, links)).revoked).toEqual([{ id: lost.id }]);

  await confirm([lost.id, kept.id]);
  expect(run('links').match(/^\S+/gm)).toEqual([kept.id]);
  expect((await report(PHONE, [kept])).status).toBe(400);
  expect((await server.put('/account/api-links', { scope: PHONE, links: [] })).status).toBe(401);
});
