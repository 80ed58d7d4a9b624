/**
 * The HTTP routes to upload and download the encrypted copy of a user's diary, and an event stream that reports new
 * revisions.
 */
import { Readable } from 'node:stream';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { SECOND } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import { createBodyValidationOptions } from '../requests/kit/body';
import { runEvery } from '../periodic-jobs';
import { NonNegativeNumber, createQueryValidationOptions } from '../requests/kit/query';
import { RateLimiter } from '../requests/kit/rate-limiter';
import type { CloudCopyRevision } from './cloud-copy-store';
import { CloudCopyEventStreams } from './cloud-copy-event-streams';
import { type UploadChunks, parseCloudCopyUpload } from './parse-cloud-copy-upload';

const MAX_UPLOAD_BYTES = 32 * 1024 * 1024;
/**
 * How often the server sends a ping on each event stream. A device closes a connection on which it has received nothing
 * for 65 seconds.
 */
const PING_INTERVAL_MS = 25 * SECOND;

/**
 * The fields of an upload: the copy, and the revision on which the device has based its changes. The device also sends
 * a time, which the server ignores.
 */
const UPLOAD_FIELDS = {
  data: Type.Unsafe<UploadChunks>(Type.Array(Type.Any(), { minItems: 1 })),
  baseRev: Type.Integer({ minimum: 0, maximum: Number.MAX_SAFE_INTEGER }),
};

/** Returns the response as a stream of JSON. The copy is base64, so it needs no escaping. */
async function* createDownloadStream(revision: CloudCopyRevision, data: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  yield Buffer.from(JSON.stringify({ ...revision, data: '' }).slice(0, -2));
  yield* data;
  yield Buffer.from('"}');
}

export function cloudCopyRoutes({ auth, sessions, cloudCopies, settings }: AccountServices): FastifyPluginAsyncTypebox {
  const streams = new CloudCopyEventStreams();
  // All devices of an account together may upload once per three seconds on average. Up to five uploads may follow each
  // other directly, because a device that had a conflict uploads the merged copy at once.
  const uploadLimiter = new RateLimiter(settings.unlimited ? Infinity : 5, 15 * SECOND);
  sessions.onEnded.push((session) => streams.closeSession(session));

  return async (api) => {
    api.removeContentTypeParser('application/json');
    api.addContentTypeParser('application/json', parseCloudCopyUpload);
    const config = { replaces: (account: string) => cloudCopies.findNextToDrop(account)?.size ?? 0 };
    api.put(
      '/sync/backup',
      { ...createBodyValidationOptions(UPLOAD_FIELDS), bodyLimit: MAX_UPLOAD_BYTES, config },
      async (request) => {
        const { id } = auth.requireSignedIn(request).account;
        const { data, baseRev } = request.body;
        uploadLimiter.check(id);
        const revision = await cloudCopies.upload(id, baseRev, data, () => auth.requireSignedIn(request));
        uploadLimiter.add(id);
        streams.notify(id, revision);
        // The replaced revision is deleted in the background.
        void cloudCopies.deleteUnused().catch(console.error);
        return revision;
      },
    );

    api.get(
      '/sync/backup',
      createQueryValidationOptions({ rev: Type.Optional(NonNegativeNumber) }),
      async (request, reply) => {
        const { id } = auth.requireSignedIn(request).account;
        const { parts, ...revision } = cloudCopies.find(id, request.query.rev);
        const data = await cloudCopies.read({ ...revision, parts });
        reply.type('application/json; charset=utf-8');
        return reply.send(Readable.from(createDownloadStream(revision, data), { objectMode: false }));
      },
    );

    api.get('/sync/versions', async (request) => cloudCopies.listRevisions(auth.requireSignedIn(request).account.id));

    const eventOptions = {
      ...createQueryValidationOptions({ since: Type.Optional(NonNegativeNumber) }),
      exposeHeadRoute: false,
    };
    api.get('/sync/events', eventOptions, async (request, reply) => {
      const { session } = auth.requireSignedIn(request);
      const latest = cloudCopies.findLatest(session.account);
      streams.open(session, reply, latest && latest.rev > (request.query.since ?? 0) ? latest : null);
    });

    runEvery(api, PING_INTERVAL_MS, () => streams.ping());
    // The server waits for all responses before it closes, and event streams would never end.
    api.addHook('preClose', async () => streams.closeAll());
  };
}
