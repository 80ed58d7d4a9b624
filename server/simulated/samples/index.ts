/** Fills an empty community and library with sample content. */
import { HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { AccountServices } from '../../accounts/services';
import { createCommunityStores, type CommunityStores } from '../../community/community-stores';
import { runInTransaction } from '../../database/handle';
import { ArticleStore } from '../../library/article-store';
import { createRandomToken } from '../../secrets';
import { SAMPLE_ARTICLES, type SampleName, SAMPLE_PEOPLE, SAMPLE_POSTS } from './texts';

const NEWS_SOURCE = { name: 'Sample News', url: 'https://example.com/' };

/**
 * The ending `invalid` is reserved and never belongs to a real domain. Nicks must differ in more
 * than upper and lower case, or two accounts would get the same address.
 */
const createEmail = (nick: string): string => `${nick.toLowerCase()}@samples.invalid`;

/** Creates accounts that nobody can sign in to and whose addresses can't receive e-mails. */
function addPeople({ accounts }: AccountServices, { profiles }: CommunityStores): Record<SampleName, string> {
  const ids = Object.entries(SAMPLE_PEOPLE).map(([nick, profile]) => {
    // These are random tokens where an account normally has values derived from its password, so
    // no known password matches them.
    const password = {
      authKey: createRandomToken(),
      salt: createRandomToken(16),
      iter: 600_000,
      keyPw: createRandomToken(60),
    };
    const { id } = accounts.create(createEmail(nick), password, createRandomToken());
    profiles.change(id, { nick, ...profile });
    return [nick, id];
  });
  return Object.fromEntries(ids);
}

function addPosts({ records, reactions }: CommunityStores, ids: Record<SampleName, string>): void {
  // Whatever isn't taken out by name here stays in `content` and goes to the store unchanged, so a
  // new field of a sample post reaches `records.add` as well.
  for (const { by, hoursAgo, important, reactions: given = [], replies = [], ...content } of SAMPLE_POSTS) {
    const source = content.feed === 'news' ? NEWS_SOURCE : undefined;
    const post = records.add({ ...content, source, account: ids[by], at: Date.now() - hoursAgo * HOUR, print: '' });
    if (important) records.setFlag(post.id, 'important', true);
    for (const [name, kind] of given) reactions.add(post, ids[name], kind);
    let last = post;
    for (const [name, text] of replies) {
      // `parent` is always the post itself. The first reply has no `replyTo`, and each later one
      // names the reply before it. With times counted from `last`, a post from 3 hours ago has
      // replies 2:35 and 2:10 hours ago.
      const place = { feed: post.feed, parent: post.id, replyTo: last === post ? undefined : last.id };
      last = records.add({ ...place, account: ids[name], text, at: last.at + 25 * MINUTE, print: '' });
    }
  }
}

/**
 * Adds the samples unless the server already has a user profile. So they are added only once, and samples that an
 * administrator has deleted don't return.
 */
export function addSampleContent(services: AccountServices): void {
  if (services.sql('SELECT 1 FROM profiles').get()) return;
  const community = createCommunityStores(services);
  const articles = new ArticleStore(services);
  // Profiles are written in the same transaction as the posts and articles. If they were saved
  // alone and a later step failed, the check above would find them and the rest would never be
  // added.
  runInTransaction(services, () => {
    // The people come first because posts, reactions, replies and articles all need the ids of
    // their accounts.
    const ids = addPeople(services, community);
    addPosts(community, ids);
    for (const article of SAMPLE_ARTICLES)
      articles.add(ids.Sample_Anna, { ...article, cover: null, status: 'published' }, null);
  });
}
