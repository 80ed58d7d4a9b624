/*
 * Sends many random requests to a community server and checks that odd input is answered with an
 * error code instead of a server failure. A table of routes with valid fields is the starting
 * point. A generator picks a route, spoils a field or the whole body, sometimes replaces a step of
 * the path, and chooses a token. A property then sends the request and judges the answer. The runs
 * share one server and its records, so what an earlier request wrote is still there for later
 * ones.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createTestJpeg, startCommunityServer } from './fixture';

/**
 * Covers several kinds of trouble at once: a number too long for a safe integer, half of a
 * surrogate pair, the name of an inherited property, an unclosed bracket, and 7000 Cyrillic
 * letters, which take 14000 bytes in UTF-8.
 */
const ODD = [
  null,
  true,
  -1,
  0.5,
  1e308,
  '',
  '\0',
  '\ud800',
  'constructor',
  '9'.repeat(30),
  '(',
  'я'.repeat(7000),
  [],
  [null],
  {},
];

/** Generates damaged JPEGs in base64: one byte is changed, and the end may be missing. */
const brokenJpeg = fc.tuple(fc.nat(28), fc.nat(255), fc.integer({ min: 3, max: 40 })).map(([place, byte, length]) => {
  const bytes = Buffer.from(createTestJpeg(), 'base64');
  bytes[place] = byte;
  // The range counts bytes before the encoding, so the result is valid base64 of a file that may
  // stop after 3 to 40 bytes.
  return bytes.toString('base64', 0, length);
});
/**
 * Damaged images are sent bare, in an object and in a list of objects, because the routes below
 * expect them in these three shapes.
 */
const odd = fc.oneof(
  fc.constantFrom<unknown>(...ODD),
  fc.string({ unit: 'binary' }),
  fc.jsonValue({ maxDepth: 2 }),
  brokenJpeg.chain((data) => fc.constantFrom<unknown>(data, { data }, [{ data }])),
);
/**
 * Strings lose their JSON quotes, other values stay JSON. The cut at 40 bytes keeps URLs short, so
 * 7000 Cyrillic letters become 20. Decoding the bytes replaces a character that was cut in half,
 * so encodeURIComponent gets well-formed text and can't throw.
 */
const inUrl = (value: unknown) =>
  encodeURIComponent(Buffer.from(JSON.stringify(value).replace(/^"|"$/g, '')).toString('utf8', 0, 40));

test('bad input gets a code, never a 500', async () => {
  const server = await startCommunityServer();
  const [editor, anna] = [await server.editor(), await server.member('Anna')];
  const { path: post } = await anna.write('Hello');
  const { id: cid } = await anna.post(`${post}/comments`, { text: 'Hi' });
  const fields = { title: 'T', summary: '', body: 'B', tags: ['a'], cover: null, status: 'published', pinned: true };
  const article = `/library/${(await editor.post('/library', fields)).id}`;
  const { upload } = await editor.post(`${article}/video`, { size: 1000 });
  const written = { title: 'T', text: 'Text', symbols: ['btc'], images: [{ data: createTestJpeg() }] };
  // The ban follows the setup, in which Anna writes a post and a comment. From here on, requests
  // with her token come from a banned account.
  server.command('ban Anna 7');

  /**
   * The tested routes, each with a valid query or body. Routes that delete something get ids that don't exist, so that
   * the other routes still find their records.
   */
  const routes: [string, Record<string, unknown>][] = [
    ['GET /voice/community', { about: 'BTC', cursor: '99', filter: 'important' }],
    [`GET ${post}/comments`, { cursor: '1-99' }],
    [`GET /users/${anna.id}/items`, { feed: 'ideas', cursor: '99' }],
    ['GET /library', { tag: 'a', drafts: '1', cursor: '0-1-a' }],
    ['POST /voice/ideas', written],
    ['POST /voice/news', { ...written, source: 'https://a.example', sourceName: 'A' }],
    [`POST ${post}/comments`, { text: 'Text', replyTo: cid }],
    [`POST ${post}/react`, { kind: 'up', on: true }],
    [`POST ${post}/comments/${cid}/react`, { kind: 'up', on: true }],
    [`POST ${post}/report`, { reason: 'spam', commentId: cid }],
    [`POST /users/${anna.id}/report`, { reason: 'spam' }],
    [
      'PUT /profile',
      { nick: 'Editor', about: '', tickers: [], badge: 'owl', glow: 'ice', depositShow: true, deposit: 5, code: '1' },
    ],
    ['POST /profile/avatar', { image: createTestJpeg() }],
    ['POST /appeal', { text: 'It was a mistake' }],
    ['POST /library', fields],
    [`POST ${article}`, fields],
    [`POST ${article}/task`, { action: 'update', note: 'N' }],
    [`POST ${article}/media`, { image: { data: createTestJpeg() } }],
    [`POST ${article}/video`, { size: 10 }],
    [`POST ${article}/video/${upload}`, { at: 0, data: '' }],
    ...['/voice/news/1/article', '/media/x', '/avatars/x/1', `/users/${anna.id}`, article].map((path): [string, {}] => [
      `GET ${path}`,
      {},
    ]),
    ...[
      '/voice/ideas/0/delete',
      `${post}/comments/0/delete`,
      '/library/x/delete',
      `${article}/video/${upload}/done`,
    ].map((path): [string, {}] => [`POST ${path}`, {}]),
  ];

  const requests = fc.constantFrom(...routes).chain(([route, good]) => {
    const [method, path] = route.split(' ') as ['GET' | 'POST' | 'PUT', string];
    // An empty field name means that the odd value replaces the whole body instead of one field.
    const spoiled = fc.tuple(fc.constantFrom('', ...Object.keys(good)), odd);
    const steps = path.split('/');
    // The range reaches past the end of the path, so that many paths stay intact and get to the
    // route's own checks. For `/voice/ideas`, the steps are '', 'voice' and 'ideas', and of the
    // places 2 to 9 only 2 changes something.
    const strayed = fc.tuple(fc.integer({ min: 2, max: steps.length + 6 }), odd);
    return fc.record({
      method: fc.constant(method),
      path: strayed.map(([step, value]) => steps.map((old, place) => (place === step ? inUrl(value) : old)).join('/')),
      sent: spoiled.map(([field, value]) => (field ? { ...good, [field]: value } : value)),
      token: fc.constantFrom(editor.token, editor.token, editor.token, anna.token, 'dead'),
    });
  });

  const property = fc.asyncProperty(requests, async ({ method, path, sent, token }) => {
    // Null, numbers and other primitives have no entries, so they leave the query empty.
    const query = Object.entries(sent instanceof Object ? sent : {}).map(
      ([name, value]) => `${inUrl(name)}=${inUrl(value)}`,
    );
    const answer = await server.app.inject({
      method,
      url: `/v1${path}${method === 'GET' ? `?${query.join('&')}` : ''}`,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      ...(method !== 'GET' && { payload: JSON.stringify(sent) }),
    });
    // An answer that isn't JSON throws here and so fails the run too.
    const { code, error } = answer.json();
    expect(answer.statusCode).toBeLessThan(500);
    // A refusal needs a code. The exception is the answer for an unknown path, which a replaced
    // step can cause and which is recognized by its text.
    return answer.statusCode < 400 || typeof code === 'string' || error === 'This server has no such path';
  });
  await fc.assert(property, { numRuns: 1500 });
});
