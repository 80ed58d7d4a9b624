import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { advanceTime, startTestServer } from '../accounts/fixture';
import { getIds, createTestJpeg, startCommunityServer } from '../community/fixture';

const FIELDS = { title: 'Fees', summary: '', body: ' A text\n', tags: ['#fees', 'fees'], pinned: false, cover: null };

async function withDraft() {
  const server = await startCommunityServer();
  const editor = await server.editor();
  const { id } = await editor.post('/library', FIELDS);
  return { server, editor, id, path: `/library/${id}` };
}

test('a draft is for admins, a published article for everybody', async () => {
  const { server, editor, id, path } = await withDraft();
  const anna = await server.member('Anna');
  for (const door of [
    '/library',
    ...['', '/delete', '/task', '/media', '/video', '/video/u', '/video/u/done'].map((end) => path + end),
  ]) {
    expect([(await anna.post(door, FIELDS)).code, (await server.post(door, FIELDS)).code]).toEqual([
      'forbidden',
      'unauthorized',
    ]);
  }
  expect([(await anna.get(path)).code, (await anna.get('/library?drafts=1')).code]).toEqual(['not_found', 'forbidden']);
  const plain = await editor.get('/library');
  expect([getIds(plain).includes(id), plain.tags.includes('fees'), plain.drafts]).toEqual([false, false, 1]);
  expect(getIds(await editor.get('/library?drafts=1'))).toEqual([id]);

  advanceTime(DAY);
  const at = new Date().toISOString();
  await editor.post(path, { status: 'published' });
  advanceTime(DAY);
  expect((await editor.post(path, { cover: 'javascript:alert(1)' })).code).toBe('bad_request');
  await editor.post(path, { summary: 'Short' });
  for (const reader of [server, anna, anna, editor]) await reader.get(path);
  const card = {
    id,
    at,
    title: 'Fees',
    summary: 'Short',
    tags: ['fees'],
    author: { nick: 'Editor' },
    minutes: 1,
    views: 2,
  };
  expect(await server.get(path)).toMatchObject({ ...card, body: FIELDS.body, images: [] });
  const list = await anna.get('/library?tag=fees');
  expect(list.items).toMatchObject([card]);
  expect([list.items[0].body, list.drafts]).toEqual([undefined, undefined]);
});

test('of two saves based on the same text the second is refused, but a repeated save isn’t', async () => {
  const { editor, path } = await withDraft();
  const { rev: baseRev } = await editor.get(path);
  const first = await editor.post(path, { body: 'One', baseRev });
  expect(first.body).toBe('One');
  expect((await editor.post(path, { body: 'Two', baseRev })).code).toBe('conflict');
  expect((await editor.post(path, { body: 'One', baseRev })).rev).toBe(first.rev);
  expect((await editor.post(path, { body: 'Two', baseRev: first.rev })).body).toBe('Two');
});

test('the list goes on page after page, the pinned ones first', async () => {
  const { server, editor } = await withDraft();
  const ids: string[] = [];
  for (let n = 0; n < 25; n++) {
    advanceTime(MINUTE);
    ids.unshift(
      (await editor.post('/library', { ...FIELDS, title: `No. ${n}`, status: 'published', pinned: n === 0 })).id,
    );
  }
  const first = await server.get('/library?tag=fees');
  const second = await server.get(`/library?tag=fees&cursor=${first.next}`);
  expect([[...getIds(first), ...getIds(second)], second.next]).toEqual([[ids.pop(), ...ids], null]);
});

test('a repeated request creates no second article or picture, and for ten minutes no second note', async () => {
  const { server, editor, id, path } = await withDraft();
  const picture = () => editor.post(`${path}/media`, { image: { data: createTestJpeg(), w: 1, h: 1 } });
  const task = (note: string) => editor.post(`${path}/task`, { action: 'update', note });
  const first = await picture();
  advanceTime(DAY);
  expect([(await editor.post('/library', FIELDS)).id, await picture()]).toEqual([id, first]);
  expect((await editor.get(path)).images).toHaveLength(1);
  expect([await task('Old'), await task('Old'), await task('Wrong')].map(({ again }) => again)).toEqual([
    false,
    false,
    true,
  ]);

  await expect.poll(() => server.toAdmins().length).toBe(2);
  expect(server.command('tasks')).toBe(`${id}  Fees\n  > update: Old\n  > update: Wrong`);
  server.command(`close ${id}`);
  expect(server.command('tasks')).toBe('None.');
  await editor.post(`${path}/delete`, {});
  expect([(await editor.get(path)).status, (await server.file(first.url)).statusCode]).toEqual([404, 404]);
});

test('an article and its pictures stay in the library after its author’s account was erased', async () => {
  const { server, editor, path } = await withDraft();
  const { url } = await editor.post(`${path}/media`, { image: { data: createTestJpeg(), w: 1, h: 1 } });
  await editor.post(path, { status: 'published' });
  await editor.post('/account/delete', { authKey: editor.authKey });
  advanceTime(31 * DAY);
  await server.app.close();
  const restarted = await startTestServer({ dataDir: server.dataDir });
  await expect.poll(async () => (await restarted.get(path)).author).toEqual({});
  expect((await restarted.app.inject({ url })).statusCode).toBe(200);
});

test('a video arrives in parts, also repeated ones, and is played by ranges', async () => {
  const { server, editor, path } = await withDraft();
  const video = Buffer.concat([Buffer.from('\0\0\0 ftypisom'), randomBytes(4_000_000)]);
  const size = video.length;
  const { upload, chunk } = await editor.post(`${path}/video`, { size, w: null, h: null });
  const part = (at: number) =>
    editor.post(`${path}/video/${upload}`, { at, data: video.toString('base64', at, at + chunk) });
  const done = () => editor.post(`${path}/video/${upload}/done`, {});
  expect((await part(0)).got).toBe(chunk);
  for (const early of [await part(0), await done()])
    expect(early).toMatchObject({ status: 409, code: 'bad_offset', got: chunk });
  expect([(await editor.get(path)).images, (await server.file(`/v1/media/${upload}`)).statusCode]).toEqual([[], 404]);
  await part(chunk);
  const attached = await done();
  expect(attached).toMatchObject({ kind: 'video', size });
  expect([await done(), (await editor.get(path)).images.length]).toEqual([attached, 1]);

  const ranges = [
    ['', 200, 0, size],
    ['bytes=262000-600000', 206, 262_000, 600_001],
    [`bytes=${chunk}-`, 206, chunk, size],
    ['bytes=5-99999999', 206, 5, size],
    ['bytes=-10', 206, size - 10, size],
  ] as const;
  for (const [range, status, from, to] of ranges) {
    const { statusCode, rawPayload, headers } = await server.file(attached.url, { range });
    expect([statusCode, headers['content-type'], rawPayload.equals(video.subarray(from, to))]).toEqual([
      status,
      'video/mp4',
      true,
    ]);
    expect(headers['content-range'] ?? '').toBe(range && `bytes ${from}-${to - 1}/${size}`);
  }
  expect((await server.file(attached.url, { range: `bytes=${size}-` })).statusCode).toBe(416);
});

test('an upload that was interrupted by a restart continues with the same file, and with no other', async () => {
  const { server, editor, path } = await withDraft();
  const file = { size: 23, print: 'of the file' };
  const { upload } = await editor.post(`${path}/video`, file);
  await editor.post(`${path}/video/${upload}`, { at: 0, data: btoa('\0\0\0 ftypisom') });
  await server.app.close();
  const again = (await startTestServer({ dataDir: server.dataDir, admins: [editor.user.mail] })).as(editor);
  expect(await again.post(`${path}/video`, file)).toMatchObject({ upload, got: 12 });
  for (const other of [{ size: 23 }, { ...file, size: 24 }, { ...file, print: 'of another' }])
    expect((await again.post(`${path}/video`, other)).got).toBe(0);
});

test('a file that is no video, too long or left unfinished isn’t stored', async () => {
  const { server, editor, path } = await withDraft();
  const begin = async (size: number) => `${path}/video/${(await editor.post(`${path}/video`, { size })).upload}`;
  expect((await editor.post(`${path}/video`, { size: 100 * 1024 * 1024 + 1 })).code).toBe('too_large');
  const page = { at: 0, data: btoa('<html><script></script>') };
  const [short, fitting] = [await begin(5), await begin(23)];
  expect((await editor.post(short, page)).code).toBe('too_large');
  await editor.post(fitting, page);
  expect((await editor.post(`${fitting}/done`, {})).code).toBe('bad_video');

  advanceTime(DAY);
  await server.app.close();
  const restarted = await startTestServer({ dataDir: server.dataDir, admins: [editor.user.mail] });
  expect((await restarted.as(editor).post(`${short}/done`, {})).code).toBe('not_found');
});
