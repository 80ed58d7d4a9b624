import { afterEach, expect, test, vi } from 'vitest';
import { server } from '../../account/server';
import { getCoinSearchTerms } from '../rules/coin-search-terms';
import { fetchFeedPage } from './fetch-feed-page';

afterEach(() => vi.restoreAllMocks());

const WORDS = 'ETH,Ethereum,эфириум,эфир';
const OLDER = { mail: true };

test.each([
  {
    of: 'a server that picks',
    offered: { mail: true, voiceAbout: true },
    hits: 1,
    pages: 20,
    found: 4,
    asked: 1,
    about: WORDS,
    next: '1',
  },
  { of: 'a server not yet known', offered: null, hits: 1, pages: 20, found: 1, asked: 1, about: WORDS, next: '1' },
  { of: 'an older one, until enough is found', offered: OLDER, hits: 3, pages: 20, found: 9, asked: 3, next: '3' },
  { of: 'an older one, for eight pages at most', offered: OLDER, hits: 0, pages: 20, found: 0, asked: 8, next: '8' },
  { of: 'an older one, to the end of its feed', offered: OLDER, hits: 1, pages: 2, found: 2, asked: 2, next: null },
])(
  'posts about a coin are filtered by the server, or by the app if the server can’t: $of',
  async ({ offered, hits, pages, found, asked, about, next }) => {
    vi.spyOn(server, 'featuresNow').mockReturnValue(offered);
    const feed = vi.spyOn(server, 'feed').mockImplementation(async (_, cursor) => {
      const n = Number(cursor) + 1;
      const items = [0, 1, 2, 3].map((i) => ({ id: `${n}.${i}`, text: i < hits ? 'об эфире' : 'о погоде' }));
      return { items, next: n < pages ? String(n) : null };
    });
    const page = await fetchFeedPage('news', getCoinSearchTerms({ sym: 'ETHUSDT' }), null);
    expect([page.items?.length, page.next]).toEqual([found, next]);
    expect(feed.mock.calls.map((call) => call[3])).toEqual(Array(asked).fill(about));
  },
);
