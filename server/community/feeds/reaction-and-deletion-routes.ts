/**
 * The HTTP routes to react to posts and replies, and to delete them. Only the author and admins can delete a post or
 * reply.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { REACTIONS } from '../../../src/account/client/community-kinds';
import { OptionalOrNull, createBodyValidationOptions } from '../../requests/kit/body';
import { HttpError } from '../../requests/kit/http-error';
import type { CommunityServices } from '../services';
import { getRawFeedRecordParams, POST_ROUTE, requirePostOrReply, REPLY_ROUTE } from './record-params';

const REACTION_KINDS = REACTIONS.map(([kind]) => kind);
const ReactionKindField = Type.Unsafe<(typeof REACTION_KINDS)[number]>(Type.Enum(REACTION_KINDS));

export function reactionAndDeletionRoutes({
  auth,
  records,
  reactions,
  postingRules,
}: CommunityServices): FastifyPluginAsyncTypebox {
  return async (api) => {
    for (const path of [POST_ROUTE, REPLY_ROUTE]) {
      api.post(
        `${path}/react`,
        createBodyValidationOptions({ kind: ReactionKindField, on: OptionalOrNull(Type.Boolean()) }),
        async (request) => {
          const { account } = auth.requireSignedIn(request);
          postingRules.checkNotBanned(account);
          const record = requirePostOrReply(records, getRawFeedRecordParams(request));
          postingRules.countAction(account, 'reaction');
          const { kind, on } = request.body;
          if (on === false) reactions.remove(record, account.id, kind);
          else reactions.add(record, account.id, kind);
          return reactions.countReactions(record.id, account.id);
        },
      );

      api.post(`${path}/delete`, async (request) => {
        const { account } = auth.requireSignedIn(request);
        const record = requirePostOrReply(records, getRawFeedRecordParams(request), true);
        if (record.account !== account.id && !auth.isAdmin(account)) {
          throw new HttpError(403, 'forbidden', 'Only its author may delete it');
        }
        records.remove(record.id);
        return {};
      });
    }
  };
}
