/** The HTTP routes to publish posts and replies. Only admins can publish news. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, Type } from 'typebox';
import type { FeedKind } from '../../../src/account/client/community-kinds';
import { hasInputFieldId } from '../../../src/community/rules/draft-ids';
import { MAX_LENGTH, MAX_POST_PICTURES, MIN_LENGTH } from '../../../src/community/rules/limits';
import { parseTickers } from '../../../src/community/rules/tickers';
import type { FeedItem, FeedReply } from '../../../src/community/rules/records';
import { DAY } from '../../../src/foundation/time/durations';
import { isRecord } from '../../../src/foundation/type-guards';
import type { Account } from '../../accounts/account-store';
import {
  createValidator,
  OptionalOrNull,
  createInvalidFieldErrorOption,
  createBodyValidationOptions,
} from '../../requests/kit/body';
import { parseJpeg, PictureField } from '../../media/jpeg';
import { createNotFoundError, HttpError } from '../../requests/kit/http-error';
import { createFingerprint, RETRY_WINDOW_MS } from '../../requests/kit/fingerprint';
import type { SupportTicketOutbox } from '../../support/support-tickets';
import { toSingleLine, parseUserText } from '../../requests/kit/user-text';
import type { CommunityServices } from '../services';
import type { NewFeedRecord, FeedRecord } from '../records/feed-record-store';
import { toFeedItem, toFeedReply } from './feed-items';
import { requireFeedKind, getRawFeedRecordParams, POST_ROUTE, requirePostOrReply } from './record-params';

/**
 * The maximum size of a request with a new post, which is enough for four pictures in base64. Larger requests are
 * rejected.
 */
const MAX_BODY_BYTES = 6 * 1024 * 1024;

const TextField = OptionalOrNull(Type.String());
/** The id that the device has given its draft. A repeated request with the same id doesn't create another post. */
const DraftIdField = OptionalOrNull(Type.String({ maxLength: 64 }));
const PostBody = Type.Object({
  title: TextField,
  text: TextField,
  symbols: OptionalOrNull(Type.Array(Type.String(), { maxItems: 100 })),
  images: Type.Optional(
    Type.Array(PictureField, { maxItems: MAX_POST_PICTURES, ...createInvalidFieldErrorOption('bad_image') }),
  ),
  source: TextField,
  sourceName: TextField,
  draft: DraftIdField,
});
const validatePost = createValidator(PostBody);

function parseNewsSource({ source, sourceName }: Static<typeof PostBody>): { name: string; url: string } {
  const typedUrl = source?.trim() ?? '';
  // The app may have added "https://" to a text that already had the maximum length.
  const isUrlText = /^https?:\/\//i.test(typedUrl) && typedUrl.length <= MAX_LENGTH.source + 'https://'.length;
  const url = isUrlText && URL.canParse(typedUrl) ? new URL(typedUrl) : null;
  if (!url) throw new HttpError(400, 'bad_source', "News need their outlet's http or https address");
  const name = toSingleLine(parseUserText(sourceName, 0, MAX_LENGTH.sourceName));
  return { name: name || url.hostname.replace(/^www\./, ''), url: url.href };
}

function toFeedItemOrReply(services: CommunityServices, record: FeedRecord, account: Account): FeedItem | FeedReply {
  return record.parent === null ? toFeedItem(services, record, account) : toFeedReply(services, record, account);
}

/**
 * Returns the post or reply that an earlier request has created from the same content, so that a repeated request
 * doesn't publish it twice. Null if there is none. Throws if that post or reply was hidden, if the same text was
 * published within `minIntervalMs`, or if another text was already published from the same input field.
 */
function findEarlierRecord(
  services: CommunityServices,
  account: Account,
  { print: fingerprint, draft }: Pick<NewFeedRecord, 'print' | 'draft'>,
  minIntervalMs: number,
): FeedRecord | null {
  const { records } = services;
  const sameDraft = records.findByDraft(account.id, draft);
  if (sameDraft?.print === fingerprint && !sameDraft.hidden) return sameDraft;
  // An earlier text from the same field was already published, and the device may not know that. That text stays, and
  // the device receives it before it can publish another one.
  if (sameDraft && !sameDraft.hidden && hasInputFieldId(draft))
    throw new HttpError(409, 'conflict', 'Another text of this field has arrived', {
      first: toFeedItemOrReply(services, sameDraft, account),
    });
  const record = records.findByFingerprint(account.id, fingerprint);
  if (!record) return null;
  const age = Date.now() - record.at;
  // A different draft id means that the user has written the same text again, so this isn't a repeated request.
  const isWrittenAgain = (draft ?? '') !== (record.draft ?? draft ?? '');
  if (!record.hidden && !isWrittenAgain && age < RETRY_WINDOW_MS) return record;
  if (record.hidden || age < minIntervalMs) throw new HttpError(409, 'duplicate', 'This was published already');
  return null;
}

function publish(
  services: CommunityServices,
  account: Account,
  feed: FeedKind,
  body: Static<typeof PostBody>,
): FeedRecord {
  const isNews = feed === 'news';
  services.postingRules.checkNotBanned(account);
  if (!isNews) services.postingRules.checkHasName(account);
  const images = body.images?.map(({ data }) => data) ?? [];
  const content = {
    feed,
    title: parseUserText(body.title, Number(isNews), MAX_LENGTH.title, 'title'),
    text: parseUserText(body.text, MIN_LENGTH.text, MAX_LENGTH.text[feed]),
    symbols: parseTickers(body.symbols),
    ...(isNews && { source: parseNewsSource(body) }),
  };
  const fingerprint = createFingerprint(content, images);
  const { draft } = body;
  const earlierRecord = findEarlierRecord(services, account, { print: fingerprint, draft }, DAY);
  if (earlierRecord) return earlierRecord;

  services.postingRules.checkLinks(account, `${content.title} ${content.text}`);
  const pictures = images.map((image) => parseJpeg(image));
  services.postingRules.countAction(account, 'post');
  return services.records.add({ ...content, account: account.id, print: fingerprint, draft, pictures });
}

export function feedWriteRoutes(services: CommunityServices, tickets: SupportTicketOutbox): FastifyPluginAsyncTypebox {
  const { auth, records, postingRules } = services;
  return async (api) => {
    api.post('/voice/:feed', { bodyLimit: MAX_BODY_BYTES }, async (request) => {
      const feed = requireFeedKind(getRawFeedRecordParams(request));
      const { body } = request;
      // An idea with a `clientId` is a private message to the support team and doesn't appear in the feed.
      if (feed === 'ideas' && isRecord(body) && 'clientId' in body) return tickets.receive(request, 'idea');
      const { account } = feed === 'news' ? auth.requireAdmin(request) : auth.requireSignedIn(request);
      return toFeedItem(services, publish(services, account, feed, validatePost(body)), account);
    });

    // A device that got no response can check here whether its post was published.
    api.get('/voice/sent/:draft', async (request) => {
      const { account } = auth.requireSignedIn(request);
      const { draft } = request.params as { draft: string };
      const record = records.findByDraft(account.id, draft);
      if (!record || record.draft !== draft || record.hidden) throw createNotFoundError();
      return toFeedItemOrReply(services, record, account);
    });

    api.post(
      `${POST_ROUTE}/comments`,
      createBodyValidationOptions({ text: TextField, replyTo: TextField, draft: DraftIdField }),
      async (request) => {
        const { account } = auth.requireSignedIn(request);
        postingRules.checkNotBanned(account);
        postingRules.checkHasName(account);
        const params = getRawFeedRecordParams(request);
        const cid = request.body.replyTo || null;
        const { id: parent, feed } = requirePostOrReply(records, params);
        const text = parseUserText(request.body.text, 1, MAX_LENGTH.reply);
        const fingerprint = createFingerprint(parent, cid, text);
        const { draft } = request.body;
        const earlierRecord = findEarlierRecord(services, account, { print: fingerprint, draft }, 0);
        if (earlierRecord) return toFeedReply(services, earlierRecord, account);

        const replyTo = cid ? requirePostOrReply(records, { ...params, cid }).id : undefined;
        postingRules.checkLinks(account, text);
        postingRules.countAction(account, 'reply');
        const reply = records.add({ account: account.id, feed, parent, replyTo, text, print: fingerprint, draft });
        return toFeedReply(services, reply, account);
      },
    );
  };
}
