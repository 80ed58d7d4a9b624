import { expect, test } from 'vitest';
import { DAY } from '../../../src/foundation/time/durations';
import { advanceTime } from '../../accounts/fixture';
import { createTestJpeg, startCommunityServer } from '../fixture';

test('the first name needs no code, a change needs one, and the next change is possible after half a year', async () => {
  const server = await startCommunityServer();
  await server.member('Ёжик');
  const anna = await server.member();
  expect((await server.get(`/users/${anna.id}`)).code).toBe('not_found');
  const refused = { ёЖИК: 'login_taken', Anна: 'login_mixed', '1st': 'login_format', Admin_7: 'login_reserved' };
  for (const [nick, code] of Object.entries(refused)) expect((await anna.put('/profile', { nick })).code).toBe(code);
  expect(await anna.put('/profile', { nick: 'Anna' })).toMatchObject({ nick: 'Anna', user: { nick: 'Anna' } });

  const change = { nick: 'Hanna', about: 'New' };
  for (const _ of ['asked', 'asked again']) expect((await anna.put('/profile', change)).codeRequired).toBe(true);
  expect((await anna.put('/profile', { ...change, code: 'x' })).code).toBe('wrong_code');
  expect(await anna.get('/profile')).toMatchObject({ nick: 'Anna', about: '' });
  const confirmed = { ...change, code: server.code(anna.user.mail) };
  for (const _ of ['sent', 'repeated']) {
    expect(await anna.put('/profile', confirmed)).toMatchObject({ ...change, nickChangeAfter: expect.any(String) });
  }
  expect((await anna.get('/me')).user.nick).toBe('Hanna');

  advanceTime(100 * DAY);
  expect((await anna.put('/profile', { nick: 'Anna' })).code).toBe('nick_too_soon');
  advanceTime(83 * DAY);
  expect((await anna.put('/profile', { nick: 'Anna' })).codeRequired).toBe(true);
});

test('badge and highlight depend on the rating, and nobody with a negative rating has them', async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const save = (look: object) => anna.put('/profile', look);
  expect(await save({ badge: 'bubbles' })).toMatchObject({ code: 'level_required', need: 30 });
  expect((await save({ badge: 'owl', glow: 'neon' })).code).toBe('special_glow');
  expect((await save({ badge: 'constructor' })).code).toBe('bad_request');
  const look = { badge: 'sprout', glow: 'neon' };
  expect((await save(look)).user).toMatchObject(look);
  expect((await save({ badge: null })).code).toBe('special_glow');

  const { path } = await (await server.member('Boris')).write('Hello');
  const reply = await anna.post(`${path}/comments`, { text: 'Rude' });
  expect(reply).toMatchObject(look);
  for (const critic of [await server.member(), await server.member()]) {
    await critic.post(`${path}/comments/${reply.id}/react`, { kind: 'down' });
  }
  const none = { badge: null, glow: null };
  expect((await server.get(`${path}/comments`)).items).toMatchObject([none]);
  expect(await server.get(`/users/${anna.id}`)).toMatchObject({ ...none, rating: -1 });
  expect((await save({ glow: 'gold' })).code).toBe('rating_negative');
  expect(await save({ about: 'Sorry' })).toMatchObject({ ...look, user: none });
  expect(await anna.write('Better')).toMatchObject(look);
});

test('everybody sees the profile card, and the deposit only while it is turned on', async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const card = () => server.get(`/users/${anna.id}`);
  await anna.post(`${(await anna.write('A post')).path}/comments`, { text: 'A reply' });
  await anna.put('/profile', { deposit: 5, about: 'Hi', tickers: ['btc', 'a/b'] });
  expect(await card()).toMatchObject({ about: 'Hi', tickers: ['BTC'], deposit: null, mine: false, role: 'user' });
  expect(await card()).toMatchObject({ articles: 1, posts: 1, ideas: 0, replies: 1, rating: 6 });
  expect(JSON.stringify(await card())).not.toContain(anna.user.mail);

  await anna.put('/profile', { depositShow: true, deposit: 500 });
  await anna.put('/profile', { deposit: 0 });
  expect((await card()).deposit).toMatchObject({ usd: 0 });
  await anna.put('/profile', { depositShow: false });
  expect(await anna.put('/profile', { depositShow: true })).toMatchObject({ depositShow: true, deposit: null });

  await anna.put('/profile', { deposit: 500 });
  await anna.post('/account/delete', { authKey: anna.authKey });
  expect(await card()).toMatchObject({ nick: 'Anna', deposit: null });
});

test('a new photo has a new URL, and the old one no longer works', async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const upload = (side: number) => anna.post('/profile/avatar', { image: createTestJpeg(side, side) });
  expect((await upload(513)).code).toBe('bad_image');
  const old = await upload(64);
  const { avatar, user } = await upload(512);
  expect(user.avatar).toMatch(/^\/v1\/avatars\/[\w-]+\/\d+$/);
  expect((await server.file(avatar)).rawPayload.toString('base64')).toBe(createTestJpeg(512, 512));
  expect((await server.file(old.avatar)).statusCode).toBe(404);
  expect((await anna.post('/profile/avatar/remove', {})).avatar).toBeNull();
  expect((await server.file(avatar)).statusCode).toBe(404);
});
