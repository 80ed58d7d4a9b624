/** Checks that the server needs about as long for a page of a feed with 100,000 posts as with 10,000. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createTestSettings } from '../../scripts/server-process';
import { createAccountServices } from '../../server/accounts/services';
import { createServer } from '../../server/app';
import { createCommunityStores } from '../../server/community/community-stores';
import { openDatabase } from '../../server/database';
import { getDatabasePath, type Settings } from '../../server/settings';
import { createRandomKeys } from '../../tests/test-accounts';
import { getLastMedian, measure } from '../measure';

const AUTHORS = 4;
const TEXT = 'Bought a little more BTC, as on every Friday. '.repeat(10);

/**
 * Creates `count` posts by a few authors, each post with a reply and a reaction. Returns the id of one author and the
 * id of the post in the middle.
 */
function createPosts(settings: Settings, count: number): { author: string; middle: number } {
  const db = openDatabase(getDatabasePath(settings));
  const office = createAccountServices(db, settings);
  const { profiles, records, reactions } = createCommunityStores(office);
  const authors = Array.from({ length: AUTHORS }, (_, place) => {
    const keys = createRandomKeys();
    const { id } = office.accounts.create(`${place}@mail.example`, keys, keys.dataKey);
    profiles.change(id, { nick: `Author${place}` });
    return id;
  });
  const post = (place: number): number => {
    const [account = '', reader = ''] = [authors[place % AUTHORS], authors[(place + 1) % AUTHORS]];
    const record = records.add({ account, feed: 'community', text: TEXT, print: `post ${place}` });
    records.add({ account: reader, feed: 'community', parent: record.id, text: 'So did I', print: `reply ${place}` });
    reactions.add(record, reader, 'up');
    return record.id;
  };
  const ids = db.transaction(() => Array.from({ length: count }, (_, place) => post(place)))();
  db.close();
  return { author: authors[0] ?? '', middle: ids[count / 2] ?? 0 };
}

/**
 * Measures how long the server needs for each kind of page in a feed with `count` posts, and returns the medians.
 * `limits` contains the longest allowed time for each kind.
 */
async function measurePages(count: number, limits: readonly number[] = []): Promise<number[]> {
  const settings = createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
  const { author, middle } = createPosts(settings, count);
  const server = await createServer(settings);
  const pages = Object.entries({
    'the first page': '/voice/community',
    'a page in the middle': `/voice/community?cursor=${middle}`,
    "one author's page": `/users/${author}/items?feed=community`,
    'a page about a coin': '/voice/community?about=BTC,Bitcoin',
  });
  const usual: number[] = [];
  try {
    for (const [place, [name, path]] of pages.entries()) {
      const ask = async () => {
        if ((await server.inject(`/v1${path}`)).json().items.length !== 20) throw new Error(`${path} is no full page`);
      };
      await measure(`a feed of ${count.toLocaleString('en')} posts: ${name}`, ask, { limitHere: limits[place] });
      usual.push(getLastMedian());
    }
    return usual;
  } finally {
    await server.close();
    rmSync(settings.dataDir, { recursive: true });
  }
}

/**
 * The smaller feed has 10,000 posts, because the search index reads whole database pages. With this many posts it
 * already reads as many pages for each request as with 100,000.
 */
const mediansOfSmallFeed = await measurePages(10_000);
await measurePages(
  100_000,
  mediansOfSmallFeed.map((usual) => 2 * usual),
);
