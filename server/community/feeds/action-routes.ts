/** Reactions to posts and replies, and their deletion. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { REACTIONS } from '../../../src/account/client/community-kinds';
import { OptionalOrNull, withBodySchema } from '../../requests/kit/body';
import { HttpError } from '../../requests/kit/http-error';
import type { CommunityServices } from '../services';
import { getRecordParams, POST_ROUTE, requireFeedRecord, REPLY_ROUTE } from './record-params';

const KINDS = REACTIONS.map(([kind]) => kind);
/**
 * The enum refuses unknown kinds when the body is checked, and the type argument gives handlers
 * the exact union instead of a plain string.
 */
const Kind = Type.Unsafe<(typeof KINDS)[number]>(Type.Enum(KINDS));

export function recordActionRoutes({
  people: auth,
  records,
  reactions,
  manners: postingRules,
}: CommunityServices): FastifyPluginAsyncTypebox {
  return async (api) => {
    // Posts and replies are both feed records, so one pair of handlers serves both paths.
    for (const path of [POST_ROUTE, REPLY_ROUTE]) {
      api.post(`${path}/react`, withBodySchema({ kind: Kind, on: OptionalOrNull(Type.Boolean()) }), async (request) => {
        const { account } = auth.signedIn(request);
        postingRules.refuseBanned(account);
        const record = requireFeedRecord(records, getRecordParams(request));
        // Counted after the record is found, so a request for a missing record doesn't use up the
        // account's allowance.
        postingRules.count(account, 'reaction');
        const { kind, on } = request.body;
        // A missing or null `on` gives the reaction. Only an explicit false withdraws it.
        if (on === false) reactions.withdraw(record, account.id, kind);
        else reactions.give(record, account.id, kind);
        // Read after the change, so the device gets the new state.
        return reactions.on(record.id, account.id);
      });

      api.post(`${path}/delete`, async (request) => {
        const { account } = auth.signedIn(request);
        const record = requireFeedRecord(records, getRecordParams(request), true);
        // The author of a post can't delete other people's replies to it unless that author is an
        // admin.
        if (record.account !== account.id && !auth.isAdmin(account)) {
          throw new HttpError(403, 'forbidden', 'Only its author may delete it');
        }
        records.remove(record.id);
        return {};
      });
    }
  };
}
