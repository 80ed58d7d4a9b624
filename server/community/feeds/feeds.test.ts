/*
 * Tests the feeds from the outside: most tests start a server of their own, let members write,
 * react, search and delete through its routes, and compare the answers. Two tests also open a
 * database directly, to prepare old or numerous records. Time is moved by hand, so limits that
 * last minutes or days can be checked at once. Where a test has several steps, they build on each
 * other, and their order is part of what is tested.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DAY, HOUR, MINUTE } from '../../../src/foundation/time/durations';
import { advanceTime, startTestServer } from '../../accounts/fixture';
import { openDatabase } from '../../database';
import { MIGRATIONS } from '../../database/migrations';
import { createStatementCache } from '../../database/statement-cache';
import { getDatabasePath } from '../../settings';
import { getIds, createTestJpeg, startCommunityServer } from '../fixture';
import { buildCoinSearchQuery } from '../records/search-index';
import { createCommunityStores } from '../community-stores';

test('a post with a picture can be read without an account, and is deleted with everything that belongs to it', async () => {
  const server = await startCommunityServer();
  const [anna, boris] = [await server.member('Anna'), await server.member('Boris')];
  const post = await anna.write(' Hello ', {
    symbols: ['btc'],
    images: [{ data: createTestJpeg(640, 480), w: 1, h: 1 }],
  });
  // The text comes back trimmed and the symbol in capitals.
  expect(post).toMatchObject({ text: 'Hello', author: 'Anna', authorId: anna.id, symbols: ['BTC'], mine: true });
  // The device claimed a size of 1 × 1, but the answer has the size of the image itself.
  expect(post.images).toMatchObject([{ w: 640, h: 480 }]);
  const picture = await server.file(post.images[0].url);
  expect([picture.headers['content-type'], picture.rawPayload.toString('base64')]).toEqual([
    'image/jpeg',
    createTestJpeg(640, 480),
  ]);

  const first = await boris.post(`${post.path}/comments`, { text: 'Hi' });
  const second = await anna.post(`${post.path}/comments`, { text: 'Welcome', replyTo: first.id });
  expect(second).toMatchObject({ replyTo: { id: first.id, author: 'Boris' }, reactions: {}, my: [] });
  const [seen] = (await server.get('/voice/community')).items;
  expect(seen).toMatchObject({ id: post.id, comments: 2, mine: false });
  expect(seen).not.toHaveProperty('sources');
  // The post exists, but in another feed, and the feed in the path has to match.
  expect((await server.get(`/voice/ideas/${post.id}`)).code).toBe('not_found');

  // Anna wrote the post but not this reply, so she may not delete it. The editor may.
  expect((await anna.post(`${post.path}/comments/${first.id}/delete`, {})).code).toBe('forbidden');
  await (await server.editor()).post(`${post.path}/comments/${first.id}/delete`, {});
  const { items } = await server.get(`${post.path}/comments`);
  // Boris's reply is gone. Anna's answer to it stays and keeps the id it refers to, but the name
  // is empty.
  expect([items.length, items[0].replyTo]).toEqual([1, { id: first.id, author: '' }]);

  expect((await boris.post(`${post.path}/delete`, {})).code).toBe('forbidden');
  await anna.post(`${post.path}/delete`, {});
  expect((await anna.post(`${post.path}/delete`, {})).code).toBe('not_found');
  // The picture and the rating earned by the post and its reply go away together with the post.
  expect((await server.file(post.images[0].url)).statusCode).toBe(404);
  expect(await anna.rating()).toBe(0);
});

test('a user has one reaction to a post, and only the reactions of others change the rating', async () => {
  const server = await startCommunityServer();
  const [anna, boris] = [await server.member('Anna'), await server.member()];
  const { path } = await anna.write('An idea', {}, 'ideas');
  const reply = await anna.post(`${path}/comments`, { text: 'More' });
  // Each row lists who reacts, where, with what, whether it is given or withdrawn, then the
  // expected counts and Anna's rating. The rows depend on each other. Boris's fire raises 11 to
  // 12, and sending it again changes nothing. His clown replaces the fire and costs a point, which
  // gives 10. Withdrawing the fire he no longer has does nothing, and withdrawing the clown
  // returns to 11. A bear leaves the rating alone, and a thumb for her reply counts too.
  const steps = [
    [anna, path, 'fire', true, { fire: 1 }, 11],
    [boris, path, 'fire', true, { fire: 2 }, 12],
    [boris, path, 'fire', true, { fire: 2 }, 12],
    [boris, path, 'clown', true, { fire: 1, clown: 1 }, 10],
    [boris, path, 'fire', false, { fire: 1, clown: 1 }, 10],
    [boris, path, 'clown', false, { fire: 1 }, 11],
    [boris, path, 'bear', true, { fire: 1, bear: 1 }, 11],
    [boris, `${path}/comments/${reply.id}`, 'up', true, { up: 1 }, 12],
  ] as const;
  for (const [who, where, kind, on, reactions, rating] of steps) {
    expect([(await who.post(`${where}/react`, { kind, on })).reactions, await anna.rating()]).toEqual([
      reactions,
      rating,
    ]);
  }
  // `my` depends on who asks: Boris sees his last reaction to the post, a visitor without an
  // account sees none.
  expect([(await boris.get(path)).my, (await server.get(path)).my]).toEqual([['bear'], []]);
  // Every JavaScript object inherits a property of this name, so a careless lookup would take it
  // for a known kind.
  expect((await boris.post(`${path}/react`, { kind: 'constructor', on: true })).code).toBe('bad_request');
});

test('pages neither skip nor repeat posts while new ones are written', async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const posts: string[] = [];
  // The 40 posts fill exactly two pages of 20. They are collected with the newest first, as the
  // feed returns them, and those with an odd number carry the symbol.
  for (let n = 0; n < 40; n++)
    posts.unshift((await anna.write(`Post ${n}`, { symbols: n % 2 ? ['PEPEUSDT'] : [] })).id);
  const own = `/users/${anna.id}/items?feed=community`;
  const first = await server.get(own);
  // This post is newer than the whole first page. If pages were counted by position, it would push
  // a post of the first page onto the second.
  const { path } = await anna.write('Between two pages');
  const second = await server.get(`${own}&cursor=${first.next}`);
  expect([[...getIds(first), ...getIds(second)], second.next]).toEqual([posts, null]);

  const named = await anna.write('Купил солану');
  expect(getIds(await server.get(`/voice/community?about=${encodeURIComponent('SOL,Solana,солана')}`))).toEqual([
    named.id,
  ]);
  const about = await server.get('/voice/community?about=PEPE');
  // The newest post has number 39, so the matching ones are at the even places of the list. These
  // 20 posts fill one page exactly, and there must be no link to an empty second one.
  expect([getIds(about), about.next]).toEqual([posts.filter((_, place) => place % 2 === 0), null]);

  const replies: string[] = [];
  // With 35 replies, the first page holds 30 and the second one the other 5.
  for (let n = 0; n < 35; n++) replies.push((await anna.post(`${path}/comments`, { text: `Reply ${n}` })).id);
  const head = await server.get(`${path}/comments`);
  // Written after the first page was loaded, so the next page must leave it out.
  await anna.post(`${path}/comments`, { text: 'The device shows this one already' });
  const tail = await server.get(`${path}/comments?cursor=${head.next}`);
  expect([[...getIds(head), ...getIds(tail)], tail.next]).toEqual([replies, null]);
});

// Each row has the search terms, a text that names the coin, and one that only looks similar.
// Symbols count in capitals and as whole words, so "opened", "one" and "doge" don't match. Chinese
// characters may touch a symbol, and Russian names are found with other endings too.
test.each([
  ['OP,Optimism', 'Sold ($OP) today', 'opened a shop'],
  ['ONE,Harmony', '买入ONE了', 'one more day'],
  ['DOGE,Dogecoin,догикоин', 'СЕГОДНЯ ДОГИКОИНЫ растут', 'doge'],
  ['TRX,Tron,трон', 'Жду трона', 'ждут рост'],
])('a search about %s finds the posts that name it, however they do, in its own feed', async (about, named, other) => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const search = async () => getIds(await server.get(`/voice/community?about=${encodeURIComponent(about)}`));
  const post = await anna.write(named);
  await anna.write(other);
  // The same text in another feed must not turn up in this search.
  await anna.write(named, {}, 'ideas');
  // The text doesn't name the coin here. The post is found by its trading pair, for example OPUSDT
  // for OP.
  const pair = await anna.write('By its symbol', { symbols: [`${about.split(',')[0]}USDT`] });
  expect(await search()).toEqual([pair.id, post.id]);
  await anna.post(`${post.path}/delete`, {});
  // A deleted post has to leave the search results as well.
  expect(await search()).toEqual([pair.id]);
});

test('posts of a server that had no index yet are found too', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-feeds-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'old.sqlite');
  // Applying just the first nine migrations creates a database as it was before the search index.
  const old = openDatabase(file, MIGRATIONS.slice(0, 9));
  old.exec(`INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0);
    INSERT INTO records (account, feed, at, points, print, symbols, title, text)
    VALUES ('a', 'ideas', 0, 10, '', '["ETHUSDT"]', 'Sell OP', 'Купить солану')`);
  old.close();
  // Opening the file again without a list of migrations brings it up to date, and that must also
  // index the record that is already there.
  const db = openDatabase(file);
  const { records } = createCommunityStores({ db, sql: createStatementCache(db) });
  // The record is found by its pair ETHUSDT, by "OP" in its title and by the inflected Russian
  // name in its text. Nothing in it mentions BTC, so the last count is 0.
  const found = [['ETH'], ['OP'], ['SOL', 'солана'], ['BTC']].map((words) => {
    const about = buildCoinSearchQuery('ideas', { sym: words[0] ?? '', words }) ?? '';
    return records.listPosts({ feed: 'ideas', about }, 99, 9).length;
  });
  db.close();
  expect(found).toEqual([1, 1, 1, 0]);
});

test('other requests are served during a search through many long posts', async () => {
  const server = await startCommunityServer();
  const { id: account } = await server.member('Anna');
  // A second connection to the running server's own database adds the posts directly, without 2000
  // requests and their limits.
  const db = openDatabase(getDatabasePath({ dataDir: server.dataDir, simulated: true }));
  const { records } = createCommunityStores({ db, sql: createStatementCache(db) });
  // The search index only compares groups of three characters, so it also finds these posts when it searches for the
  // Russian word "слон" (elephant).
  const text = 'Сложно, салон. '.repeat(400);
  // One transaction for all the posts is much faster than one for each.
  db.transaction(() => {
    for (let n = 0; n < 2000; n++) records.add({ account, feed: 'community', text, print: String(n) });
  })();
  db.close();
  // Records the order in which the answers arrive, not the order of the requests.
  const served: string[] = [];
  const ask = async (path: string) => {
    await server.get(path);
    served.push(path);
  };
  const search = `/voice/community?about=${encodeURIComponent('XYZ,слона,птица')}`;
  // The search is sent first. If it held the event loop until its end, it would also be answered
  // first.
  await Promise.all([search, '/voice/ideas'].map(ask));
  expect(served).toEqual(['/voice/ideas', search]);
});

// The limits are on here, because the test is about how repetitions are treated over time.
test('a repeated request publishes nothing twice, and a later copy is refused as a duplicate', async () => {
  const server = await startCommunityServer({ unlimited: false });
  const anna = await server.member('Anna');
  const send = () => anna.write('Once', { images: [{ data: createTestJpeg() }] });
  const post = await send();
  const answer = (replyTo?: string) => anna.post(`${post.path}/comments`, { text: 'Yes', replyTo });
  const reply = await answer();
  advanceTime(9 * MINUTE);
  // After 9 minutes a repetition still counts as the same request and gets the first post back,
  // with the same pictures.
  for (let n = 0; n < 5; n++) expect(await send()).toMatchObject({ id: post.id, images: post.images });
  expect((await answer()).id).toBe(reply.id);
  // The same text in answer to another reply is a new reply, not a repetition.
  await answer(reply.id);
  advanceTime(2 * MINUTE);
  // By now 11 minutes have passed, so the same text is taken for a new post and refused. A day
  // later it is accepted again.
  expect((await send()).code).toBe('duplicate');
  await answer();
  // The three are the first reply, the one that answers it, and the same text sent after 11
  // minutes. The repetition after 9 minutes added none.
  expect((await server.get(post.path)).comments).toBe(3);
  advanceTime(DAY);
  expect((await send()).status).toBe(200);
});

test('a draft creates one record, however late it is sent again; another text of its field waits until the device knows the first one', async () => {
  const server = await startCommunityServer({ unlimited: false });
  const [anna, boris] = [await server.member('Anna'), await server.member('Boris')];
  const first = await anna.write('Buy low', { draft: 'a.1', symbols: ['PEPE'] });
  await boris.post(`${first.path}/comments`, { text: 'Right' });
  // The part of a draft before the dot names the input field, the part after it tells its texts
  // apart. `a.2` is refused because `a.1` was already published from this field, and the answer
  // contains that first post, so the device can catch up.
  const refused = await anna.write('Sell high', { draft: 'a.2' });
  expect(refused).toMatchObject({
    code: 'conflict',
    first: { id: first.id, text: 'Buy low', comments: 1, mine: true },
  });
  const next = await anna.write('Sell high', { draft: 'b.1' });
  // Another field doesn't help a post with the same text, but below, a reply with the same text
  // from another field is accepted.
  expect((await anna.write('Sell high', { draft: 'c.1' })).code).toBe('duplicate');

  const reply = (draft: string, text: string) => anna.post(`${first.path}/comments`, { text, draft });
  const yes = await reply('d.1', 'Yes');
  expect((await reply('d.1', 'Yes')).id).toBe(yes.id);
  expect((await reply('e.1', 'Yes')).id).not.toBe(yes.id);
  expect(await reply('d.2', 'No')).toMatchObject({ code: 'conflict', first: { id: yes.id, text: 'Yes' } });

  const sent = async (who: typeof anna, draft: string) => (await who.get(`/voice/sent/${draft}`)).id;
  // A device can ask what became of a draft. The refused `a.2` has no record.
  expect(await Promise.all(['a.1', 'a.2', 'b.1', 'd.1'].map((draft) => sent(anna, draft)))).toEqual([
    first.id,
    undefined,
    next.id,
    yes.id,
  ]);
  // Drafts belong to an account, so Boris can't look up Anna's.
  expect(await sent(boris, 'a.1')).toBeUndefined();

  // After three days a repetition without a draft would be a new post. The draft still leads to
  // the first record.
  advanceTime(3 * DAY);
  expect((await reply('d.1', 'Yes')).id).toBe(yes.id);
  expect((await anna.write('Buy low', { draft: 'a.1', symbols: ['PEPE'] })).id).toBe(first.id);
});

test('a device that names only the field, as older ones do, loses no post to the next one', async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const ids = [];
  // Without a part after the dot, the text decides: the same text returns the same post, and a new
  // text creates another one instead of a conflict.
  for (const text of ['One', 'One', 'Two', 'Two']) ids.push((await anna.write(text, { draft: 'a' })).id);
  const [one, , two] = ids;
  expect(ids).toEqual([one, one, two, two]);
  expect((await server.get(`/voice/community/${one}`)).text).toBe('One');
  // The draft "a.1" comes from the same input field, whose latest post is now the second one.
  expect((await anna.write('Two', { draft: 'a.1' })).id).toBe(two);
});

test('what may not be written is refused by its code', async () => {
  const server = await startCommunityServer({ unlimited: false });
  const anna = await server.member('Anna');
  // Each answer stands next to the code it must have. The cases include a member without a
  // profile, text made of invisible characters, lengths one above the limit, a link in capitals,
  // an image that is too wide, and an SVG in place of a photo.
  const refused = [
    [await (await server.member()).write('Hello'), 'profile_required'],
    [await server.post('/voice/ideas', { text: 'Hello' }), 'unauthorized'],
    [await anna.write('Hello', { title: 'News', source: 'https://a.example' }, 'news'), 'forbidden'],
    [await anna.write(' a '), 'text_required'],
    [await anna.write('\u200b\u2060\u200b'), 'text_required'],
    [await anna.write('a'.repeat(2001), {}, 'ideas'), 'text_too_long'],
    [await anna.write('Hello', { title: 'a'.repeat(121) }), 'title_too_long'],
    [await anna.write('See WWW.a.example'), 'links_new_account'],
    [await anna.write('Hello', { images: [{ data: createTestJpeg(1601, 10), w: 10, h: 10 }] }), 'bad_image'],
    [await anna.write('Hello', { images: [{ data: btoa('<svg width="9" height="9"/>') }] }), 'bad_image'],
  ];
  // Comparing all codes at once shows every wrong one in a single failure.
  expect(refused.map(([answer]) => answer.code)).toEqual(refused.map(([, code]) => code));

  // An hour later the account is old enough for links, so their number is what counts now.
  advanceTime(HOUR);
  // The links are joined by commas without spaces and must still be counted as four.
  expect((await anna.write('https://www.a.example,'.repeat(4))).code).toBe('too_many_links');
  for (const n of [1, 2, 3]) expect((await anna.write('https://www.a.example '.repeat(n))).status).toBe(200);
  // The three posts before it used up the allowance. The refused one with four links didn't count,
  // or the third would have failed.
  expect(await anna.write('A fourth')).toMatchObject({ code: 'too_soon', retryAfter: 60 });
});

test("news stand under their outlet's name, and their article is their own text", async () => {
  const server = await startCommunityServer();
  const editor = await server.editor();
  const write = (source: string) => editor.write('One\n\nTwo\nlines', { title: 'Rates', source }, 'news');
  // None of these is a web address with a host, not even the last one.
  for (const source of ['', 'javascript:alert(1)', 'https://']) expect((await write(source)).code).toBe('bad_source');
  const news = await write('https://www.outlet.example/a');
  const source = { name: 'outlet.example', url: 'https://www.outlet.example/a' };
  expect([news.author, news.authorId, news.sources]).toEqual([source.name, undefined, [source]]);
  // A blank line separates paragraphs, while a single line break stays inside one.
  expect(await server.get(`${news.path}/article`)).toMatchObject({
    title: 'Rates',
    source,
    paragraphs: ['One', 'Two\nlines'],
  });

  expect(getIds(await server.get('/voice/news?filter=important'))).not.toContain(news.id);
  server.command(`important ${news.id}`);
  expect(server.command('news').split('\n')[0]).toBe(`${news.id}  important: ${news.title}`);
  expect((await server.get('/voice/news?filter=important')).items[0]).toMatchObject({ id: news.id, important: true });
});

test("an idea with a device's id goes to the team and not into the feed", async () => {
  const server = await startCommunityServer();
  const anna = await server.member('Anna');
  const before = await server.get('/voice/ideas');
  // The `clientId` is what sets this request apart from a normal post to the same path.
  expect((await anna.post('/voice/ideas', { clientId: 'c1', title: 'Dark', text: 'A darker theme' })).status).toBe(200);
  expect(await server.get('/voice/ideas')).toEqual(before);
  // The message to the team may arrive after the answer to the request, so the test waits for it.
  await expect.poll(() => server.toAdmins()[0]?.text).toContain('A darker theme');
});

test('the shared page shows HTML in a post as text', async () => {
  const server = await startCommunityServer();
  // Would end an attribute and the page's title and then run a script, if it got into the page
  // unescaped.
  const hostile = '"></title><script>alert(1)</script>';
  const fields = { title: hostile, source: `http://a.example/${hostile}`, sourceName: hostile };
  const { id } = await (await server.editor()).write(hostile, fields, 'news');
  const { body, headers } = await server.file(`/v1/share/news/${id}`);
  expect(body).toContain('&lt;script&gt;');
  // The source address is hostile too, and the page must not contain it at all.
  expect(body).not.toMatch(/<script|"><\/title|a\.example/);
  expect(headers['content-security-policy']).toContain("default-src 'none'");
});

test('during maintenance a shared link opens a page with the owner’s message', async () => {
  const server = await startCommunityServer();
  const { id } = await (await server.member('Anna')).write('Hello');
  const maintenance = { on: true, text: 'Back at <noon>' };
  // The file is written while the server runs, so the maintenance has to begin without a restart.
  writeFileSync(join(server.dataDir, 'conditions.json'), JSON.stringify({ maintenance }));
  advanceTime(2000);
  const { statusCode, headers, body } = await server.file(`/v1/share/community/${id}`, { 'accept-language': 'ru' });
  expect([statusCode, headers['content-type']]).toEqual([503, 'text/html; charset=utf-8']);
  // The page's own words follow the language of the request. The owner's message is shown as
  // written, with its angle brackets escaped.
  expect(body).toContain('Технические работы');
  expect(body).toContain('Back at &lt;noon&gt;');
  expect(body).not.toContain('Hello');
});

test('only the simulated market begins with samples, and only once', async () => {
  const server = await startCommunityServer();
  const lists = ['/voice/news', '/voice/community', '/voice/ideas', '/library'];
  const pages = await Promise.all(lists.map((list) => server.get(list)));
  for (const { items } of pages) {
    expect(items.length).toBeGreaterThan(1);
    for (const { title } of items) expect(title).toMatch(/^(Sample|Пример): /);
  }
  // The second server opens the same data folder, so the first one is closed before.
  await server.app.close();
  const again = await startTestServer({ dataDir: server.dataDir });
  // Equal pages mean that the restart neither added the samples again nor changed them.
  expect(await Promise.all(lists.map((list) => again.get(list)))).toEqual(pages);
  const live = await startTestServer({ simulated: false });
  for (const list of lists) expect((await live.get(list)).items).toEqual([]);
});
