import { expect, test } from 'vitest';
import { validateUserName } from '../../../src/community/rules/names';
import { DAY } from '../../../src/foundation/time/durations';
import { readDatabaseFiles, advanceTime, startTestServer } from '../../accounts/fixture';
import { getIds, createTestJpeg, startCommunityServer } from '../fixture';

async function withReporters() {
  const server = await startCommunityServer();
  const reporters = [await server.member(), await server.member(), await server.member()];
  /**
   * Reports the content as each of the three users, twice each. Returns for each user whether the content was hidden
   * after the first of the two reports.
   */
  async function reportAll(path: string, more = {}): Promise<boolean[]> {
    const heard = [];
    for (const { post } of reporters) {
      heard.push((await post(`${path}/report`, { reason: 'spam', ...more })).hidden);
      await post(`${path}/report`, { reason: 'fraud', ...more });
    }
    return heard;
  }
  return { server, reportAll, anna: await server.member('Anna') };
}

test('three reports hide a post everywhere; once it is restored, the same three do not', async () => {
  const { server, anna, reportAll } = await withReporters();
  const post = await anna.write('Buy\n\u001b[2J now', { images: [{ data: createTestJpeg() }] });
  const seen = async () => ({
    feed: getIds(await server.get('/voice/community')).includes(post.id),
    own: getIds(await anna.get(`/users/${anna.id}/items?feed=community`)).includes(post.id),
    thread: (await server.get(`${post.path}/comments`)).status === 200,
    shared: (await server.file(`/v1/share/community/${post.id}`)).statusCode === 200,
    picture: (await server.file(post.images[0].url)).statusCode === 200,
    counted: (await server.get(`/users/${anna.id}`)).posts === 1,
    rated: (await anna.rating()) === 5,
  });
  expect((await anna.post(`${post.path}/report`, { reason: 'spam' })).code).toBe('own');
  expect(await reportAll(post.path)).toEqual([false, false, true]);
  expect(Object.entries(await seen()).filter(([, there]) => there)).toEqual([]);
  await expect.poll(server.toAdmins).toMatchObject([{ text: expect.stringContaining(`admin restore ${post.id}`) }]);
  expect(server.command('reports')).toContain('by Anna; hidden; reported as spam, spam, spam\n  > Buy [2J now');

  server.command(`restore ${post.id}`);
  expect(await reportAll(post.path)).toEqual([false, false, false]);
  expect(Object.entries(await seen()).filter(([, there]) => !there)).toEqual([]);
  expect(server.command('reports')).toBe('None.');

  server.command(`hide ${post.id}`);
  expect(server.command('hidden')).toContain('by Anna');
  await anna.post(`${post.path}/delete`, {});
  expect([server.command('hidden'), await anna.rating()]).toEqual(['None.', 0]);
});

test('a hidden reply leaves the thread and its count', async () => {
  const { server, anna, reportAll } = await withReporters();
  const { path } = await anna.write('Hello');
  const reply = await anna.post(`${path}/comments`, { text: 'Spam' });
  expect(await reportAll(path, { commentId: reply.id })).toEqual([false, false, true]);
  expect([(await server.get(path)).comments, (await server.get(`${path}/comments`)).items]).toEqual([0, []]);
  expect((await anna.post(`${path}/comments`, { text: 'Spam' })).code).toBe('duplicate');
});

test('only its owner still gets the photo and text of a hidden profile', async () => {
  const { server, anna, reportAll } = await withReporters();
  await anna.put('/profile', { about: 'Rude' });
  const { avatar } = await anna.post('/profile/avatar', { image: createTestJpeg() });
  const { path } = await anna.write('Hello');
  expect(await reportAll(`/users/${anna.id}`)).toEqual([false, false, true]);

  expect(await server.get(`/users/${anna.id}`)).toMatchObject({ nick: 'Anna', hidden: true, about: '', avatar: null });
  expect(await server.get(path)).toMatchObject({ author: 'Anna', avatar: null });
  expect((await server.file(avatar)).statusCode).toBe(404);
  const own = await anna.put('/profile', { tickers: ['BTC'] });
  expect(own).toMatchObject({ hidden: true, about: 'Rude' });
  expect((await server.file(own.avatar)).statusCode).toBe(200);

  server.command('restore anna');
  expect(await server.get(`/users/${anna.id}`)).toMatchObject({ hidden: false, about: 'Rude', avatar: own.avatar });
});

test('a ban stops all writing, can be appealed once, and ends with an answer or on its date', async () => {
  const server = await startCommunityServer();
  const [anna, boris] = [await server.member('Анна'), await server.member('Boris')];
  const { path } = await boris.write('Hello');
  const appeal = (text = 'It was a mistake') => anna.post('/appeal', { text });
  expect((await appeal()).code).toBe('not_banned');
  expect(() => server.command('ban Анна soon')).toThrow('number of days');
  expect(() => server.command('ban Nobody 7')).toThrow('Nobody has the name');

  server.command('ban анна 7 Too much spam');
  const body = { text: 'Hello', kind: 'up', reason: 'spam' };
  for (const door of [
    '/voice/ideas',
    `${path}/comments`,
    `${path}/react`,
    `${path}/report`,
    `/users/${boris.id}/report`,
  ]) {
    expect(await anna.post(door, body)).toMatchObject({ status: 403, code: 'banned', reason: 'Too much spam' });
  }
  expect((await anna.get('/profile')).banned).toEqual({ reason: 'Too much spam' });
  expect(await anna.get('/appeal')).toMatchObject({ banned: { forever: false }, appeal: null, can: true });
  const appeals = [await appeal('Why'), await appeal(), await appeal(), await appeal('It was somebody else')];
  // The third appeal is the second one, sent again because the response may have been lost.
  expect(appeals.map(({ code }) => code)).toEqual(['text_required', undefined, undefined, 'appeal_exists']);
  await expect.poll(server.toAdmins).toMatchObject([{ text: expect.stringContaining('It was a mistake') }]);
  expect(server.command('appeals')).toContain('It was a mistake');
  server.command('reject Анна It was not');
  expect(await anna.get('/appeal')).toMatchObject({ appeal: { status: 'rejected', answer: 'It was not' }, can: false });
  advanceTime(7 * DAY);
  expect(await anna.get('/appeal')).toMatchObject({ banned: null, appeal: null, can: false });

  server.command(`ban ${anna.user.mail} forever`);
  expect(await anna.get('/appeal')).toMatchObject({ banned: { forever: true }, can: true });
  await appeal();
  server.command('accept Анна Sorry');
  expect(await anna.get('/appeal')).toMatchObject({ banned: null, appeal: { status: 'accepted', answer: 'Sorry' } });
  expect((await anna.get('/profile')).appealAccepted).toBe(true);
  server.command('ban Анна 1');
  server.command('unban Анна');
  expect((await anna.write('Back')).status).toBe(200);
});

test('a ban by name doesn’t hit another user whose id is the same text', async () => {
  const server = await startCommunityServer();
  let victim = await server.member();
  while (validateUserName(victim.id)) victim = await server.member();
  const spammer = await server.member(victim.id);
  server.command(`ban ${victim.id} 7`);
  expect([(await spammer.get('/appeal')).can, (await victim.get('/appeal')).can]).toEqual([true, false]);
});

test('erasing an account also deletes its records, reactions and files', async () => {
  const server = await startCommunityServer();
  const [anna, boris] = [await server.member('Annabel'), await server.member('Boris')];
  await anna.post('/profile/avatar', { image: createTestJpeg(77, 77) });
  const [hers, his] = [
    await anna.write('Her secret', { images: [{ data: createTestJpeg(77, 77) }] }),
    await boris.write('His'),
  ];
  await anna.post(`${his.path}/react`, { kind: 'up' });
  await anna.post(`${his.path}/comments`, { text: 'Her secret' });
  const reply = await boris.post(`${hers.path}/comments`, { text: 'Under hers' });
  await anna.post(`${hers.path}/comments/${reply.id}/react`, { kind: 'up' });
  expect(await boris.rating()).toBe(8);

  await anna.post('/account/delete', { authKey: anna.authKey });
  advanceTime(31 * DAY);
  await server.app.close();
  const after = await startTestServer({ dataDir: server.dataDir });
  const { comments, reactions } = await after.get(his.path);
  expect([comments, reactions, (await after.get(`/users/${boris.id}`)).rating]).toEqual([0, {}, 5]);
  const traces = ['Her secret', 'Annabel', Buffer.from(createTestJpeg(77, 77), 'base64')];
  expect(traces.filter((trace) => readDatabaseFiles(after).includes(trace))).toEqual([]);
});
