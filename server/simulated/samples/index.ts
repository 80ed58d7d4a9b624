/** Fills an empty community and library, so that they can be seen alive. */
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { openCommunityData, type CommunityData } from '../../community/data';
import { inTransaction } from '../../database/store';
import { Articles } from '../../library/articles';
import { randomText } from '../../secrets';
import { ARTICLES, type Name, PEOPLE, POSTS } from './texts';

const OUTLET = { name: 'Sample News', url: 'https://example.com/' };

const mailOf = (nick: string): string => `${nick.toLowerCase()}@samples.invalid`;

/** No password fits these accounts, and no letter reaches them. */
function addPeople({ accounts }: AccountServices, { profiles }: CommunityData): Record<Name, string> {
  const ids = Object.entries(PEOPLE).map(([nick, profile]) => {
    const password = { authKey: randomText(), salt: randomText(16), iter: 600_000, keyPw: randomText(60) };
    const { id } = accounts.create(mailOf(nick), password, randomText());
    profiles.change(id, { nick, ...profile });
    return [nick, id];
  });
  return Object.fromEntries(ids);
}

function addPosts({ records, reactions }: CommunityData, ids: Record<Name, string>): void {
  for (const { by, hoursAgo, important, reactions: given = [], replies = [], ...content } of POSTS) {
    const source = content.feed === 'news' ? OUTLET : undefined;
    const post = records.add({ ...content, source, account: ids[by], at: Date.now() - hoursAgo * HOUR, print: '' });
    if (important) records.mark(post.id, 'important', true);
    for (const [name, kind] of given) reactions.give(post, ids[name], kind);
    let last = post;
    for (const [name, text] of replies) {
      const place = { feed: post.feed, parent: post.id, replyTo: last === post ? undefined : last.id };
      last = records.add({ ...place, account: ids[name], text, at: last.at + 25 * MINUTE, print: '' });
    }
  }
}

/** Once: samples that an admin has deleted stay away. */
export function addSamples(office: AccountServices): void {
  if (office.sql('SELECT 1 FROM profiles').get()) return;
  const square = openCommunityData(office);
  const articles = new Articles(office);
  inTransaction(office, () => {
    const ids = addPeople(office, square);
    addPosts(square, ids);
    for (const article of ARTICLES)
      articles.add(ids.Sample_Anna, { ...article, cover: null, status: 'published' }, null);
  });
}
