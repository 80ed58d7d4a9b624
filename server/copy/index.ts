/** The cloud copy: uploads, downloads and the stream that tells of them. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { SECOND } from '../../src/foundation/time/durations';
import type { Office } from '../accounts/office';
import { sent } from '../requests/body';
import { every } from '../chores';
import { Amount, asked } from '../requests/query';
import { Refusal } from '../requests/refusal';
import { Tally } from '../requests/tally';
import { Streams } from './streams';

const LARGEST = 32 * 1024 * 1024;
/** A device cuts a line that is silent for 65 seconds. */
const PING_MS = 25 * SECOND;

/** A revision's moment is the server's own, so the device's `at` isn't read. */
const UPLOAD = { data: Type.String(), baseRev: Type.Integer({ minimum: 0, maximum: Number.MAX_SAFE_INTEGER }) };

export function cloudCopy({ people, sessions, copies, settings }: Office): FastifyPluginAsyncTypebox {
  const streams = new Streams();
  // One in three seconds, counted so that a merge may follow its refused upload at once.
  const uploads = new Tally(settings.unlimited ? Infinity : 5, 15 * SECOND);
  sessions.onEnded.push((session) => streams.end(session));

  return async (api) => {
    api.put('/sync/backup', { ...sent(UPLOAD), bodyLimit: LARGEST }, async (request) => {
      const { id } = people.signedIn(request).account;
      const { data, baseRev } = request.body;
      if (!data || /[^A-Za-z0-9+/=]/.test(data)) throw new Refusal(400, 'bad_request', 'The copy is not base64');
      uploads.check(id);
      const meta = copies.swap(id, baseRev, data);
      uploads.add(id);
      streams.tell(id, meta);
      return meta;
    });

    api.get('/sync/backup', asked({ rev: Type.Optional(Amount) }), async (request) =>
      copies.read(people.signedIn(request).account.id, request.query.rev),
    );

    api.get('/sync/versions', async (request) => copies.versions(people.signedIn(request).account.id));

    const listening = { ...asked({ since: Type.Optional(Amount) }), exposeHeadRoute: false };
    api.get('/sync/events', listening, async (request, reply) => {
      const { session } = people.signedIn(request);
      const latest = copies.latest(session.account);
      streams.open(session, reply, latest && latest.rev > (request.query.since ?? 0) ? latest : null);
    });

    every(api, PING_MS, () => streams.ping());
    // The server waits for every answer to end before it closes, and these never would.
    api.addHook('preClose', async () => streams.endAll());
  };
}
