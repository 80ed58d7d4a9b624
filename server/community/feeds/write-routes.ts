/** Paths to publish posts and replies. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, Type } from 'typebox';
import type { FeedKind } from '../../../src/account/client/community-kinds';
import { hasFieldId } from '../../../src/community/rules/draft-ids';
import { MAX_LENGTH, MAX_POST_PICTURES, MIN_LENGTH } from '../../../src/community/rules/limits';
import { parseTickers } from '../../../src/community/rules/tickers';
import type { FeedItem, FeedReply } from '../../../src/community/rules/records';
import { DAY } from '../../../src/foundation/time/durations';
import { isRecord } from '../../../src/foundation/type-guards';
import type { Account } from '../../accounts/account-store';
import { createValidator, OptionalOrNull, withErrorCode, withBodySchema } from '../../requests/kit/body';
import { parseJpeg, PictureField } from '../../media/jpeg';
import { notFoundError, HttpError } from '../../requests/kit/http-error';
import { fingerprintOf, RETRY_WINDOW_MS } from '../../requests/kit/fingerprint';
import type { SupportTickets } from '../../support/tickets';
import { toSingleLine, validateTextLength } from '../../requests/kit/typed-text';
import type { CommunityServices } from '../services';
import type { NewFeedRecord, FeedRecord } from '../records/feed-record-store';
import { toFeedItem, toFeedReply } from './feed-items';
import { requireFeed, getRecordParams, POST_ROUTE, requireFeedRecord } from './record-params';

/** Enough for four pictures in base64. */
const LARGEST = 6 * 1024 * 1024;

const Text = OptionalOrNull(Type.String());
/** The id that the device has given its draft. A repeated request with the same id doesn't create another post. */
const Draft = OptionalOrNull(Type.String({ maxLength: 64 }));
const SentPost = Type.Object({
  title: Text,
  text: Text,
  symbols: OptionalOrNull(Type.Array(Type.String(), { maxItems: 100 })),
  images: Type.Optional(Type.Array(PictureField, { maxItems: MAX_POST_PICTURES, ...withErrorCode('bad_image') })),
  source: Text,
  sourceName: Text,
  draft: Draft,
});
const checked = createValidator(SentPost);

function sourceOf({ source, sourceName }: Static<typeof SentPost>): { name: string; url: string } {
  const typed = source?.trim() ?? '';
  // The app may have added "https://" to a text that already had the maximum length.
  const fits = /^https?:\/\//i.test(typed) && typed.length <= MAX_LENGTH.source + 'https://'.length;
  const url = fits && URL.canParse(typed) ? new URL(typed) : null;
  if (!url) throw new HttpError(400, 'bad_source', "News need their outlet's http or https address");
  const name = toSingleLine(validateTextLength(sourceName, 0, MAX_LENGTH.sourceName));
  return { name: name || url.hostname.replace(/^www\./, ''), url: url.href };
}

function shown(desk: CommunityServices, record: FeedRecord, account: Account): FeedItem | FeedReply {
  return record.parent === null ? toFeedItem(desk, record, account) : toFeedReply(desk, record, account);
}

/**
 * Returns the post or reply that an earlier request has created from the same content, so that a repetition doesn't
 * publish it twice. Throws if that one was hidden, or if the same text was published within `minIntervalMs`.
 */
function earlier(
  desk: CommunityServices,
  account: Account,
  { print, draft }: Pick<NewFeedRecord, 'print' | 'draft'>,
  onceInMs: number,
): FeedRecord | null {
  const { records } = desk;
  const own = records.findByDraft(account.id, draft);
  if (own?.print === print && !own.hidden) return own;
  // An earlier text from the same field was already published, and the device may not know that. That text stays, and
  // the device receives it before it can publish another one.
  if (own && !own.hidden && hasFieldId(draft))
    throw new HttpError(409, 'conflict', 'Another text of this field has arrived', {
      first: shown(desk, own, account),
    });
  const record = records.findByFingerprint(account.id, print);
  if (!record) return null;
  const age = Date.now() - record.at;
  // The user has written the same text again, so this isn't a repeated request.
  const another = (draft ?? '') !== (record.draft ?? draft ?? '');
  if (!record.hidden && !another && age < RETRY_WINDOW_MS) return record;
  if (record.hidden || age < onceInMs) throw new HttpError(409, 'duplicate', 'This was published already');
  return null;
}

function publish(desk: CommunityServices, account: Account, feed: FeedKind, body: Static<typeof SentPost>): FeedRecord {
  const news = feed === 'news';
  desk.manners.refuseBanned(account);
  if (!news) desk.manners.refuseNameless(account);
  const images = body.images?.map(({ data }) => data) ?? [];
  const content = {
    feed,
    title: validateTextLength(body.title, Number(news), MAX_LENGTH.title, 'title'),
    text: validateTextLength(body.text, MIN_LENGTH.text, MAX_LENGTH.text[feed]),
    symbols: parseTickers(body.symbols),
    ...(news && { source: sourceOf(body) }),
  };
  const print = fingerprintOf(content, images);
  const { draft } = body;
  const first = earlier(desk, account, { print, draft }, DAY);
  if (first) return first;

  desk.manners.refuseLinks(account, `${content.title} ${content.text}`);
  const pictures = images.map((image) => parseJpeg(image));
  desk.manners.count(account, 'post');
  return desk.records.add({ ...content, account: account.id, print, draft, pictures });
}

export function feedWriteRoutes(desk: CommunityServices, tickets: SupportTickets): FastifyPluginAsyncTypebox {
  const { people, records, manners } = desk;
  return async (api) => {
    api.post('/voice/:feed', { bodyLimit: LARGEST }, async (request) => {
      const feed = requireFeed(getRecordParams(request));
      const { body } = request;
      // An idea with a `clientId` is a private message to the support team and doesn't appear in the feed.
      if (feed === 'ideas' && isRecord(body) && 'clientId' in body) return tickets.receive(request, 'idea');
      const { account } = feed === 'news' ? people.admin(request) : people.signedIn(request);
      return toFeedItem(desk, publish(desk, account, feed, checked(body)), account);
    });

    // Lets a device that got no response check whether its post was published.
    api.get('/voice/sent/:draft', async (request) => {
      const { account } = people.signedIn(request);
      const { draft } = request.params as { draft: string };
      const record = records.findByDraft(account.id, draft);
      if (!record || record.draft !== draft || record.hidden) throw notFoundError();
      return shown(desk, record, account);
    });

    api.post(`${POST_ROUTE}/comments`, withBodySchema({ text: Text, replyTo: Text, draft: Draft }), async (request) => {
      const { account } = people.signedIn(request);
      manners.refuseBanned(account);
      manners.refuseNameless(account);
      const place = getRecordParams(request);
      const cid = request.body.replyTo || null;
      const { id: parent, feed } = requireFeedRecord(records, place);
      const text = validateTextLength(request.body.text, 1, MAX_LENGTH.reply);
      const print = fingerprintOf(parent, cid, text);
      const { draft } = request.body;
      const first = earlier(desk, account, { print, draft }, 0);
      if (first) return toFeedReply(desk, first, account);

      const replyTo = cid ? requireFeedRecord(records, { ...place, cid }).id : undefined;
      manners.refuseLinks(account, text);
      manners.count(account, 'reply');
      const reply = records.add({ account: account.id, feed, parent, replyTo, text, print, draft });
      return toFeedReply(desk, reply, account);
    });
  };
}
