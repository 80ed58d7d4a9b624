/** Devices report their exchange links, and hear which of them the server's owner has turned off. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { AccountServices } from '../accounts/services';
import { pickKnownFields, withBodySchema } from '../requests/kit/body';
import { HttpError } from '../requests/kit/refusal';
import { LinkId, Links, Report } from './links';

const MOST = { maxItems: 100 };

export function apiLinks({ db, people }: AccountServices): FastifyPluginAsyncTypebox {
  const links = new Links(db);
  const list = withBodySchema({ scope: Type.String({ pattern: '^[0-9a-f]{8}$' }), links: Type.Array(Report, MOST) });
  return async (api) => {
    api.put('/account/api-links', list, async (request) => {
      const { account } = people.signedIn(request);
      const { scope } = request.body;
      const reports = request.body.links.map((report) => pickKnownFields(Report, report));
      if (reports.some(({ id }) => !id.startsWith(scope)))
        throw new HttpError(400, 'bad_request', 'A link is of another device');
      return { revoked: links.replace(account.id, scope, reports) };
    });
    api.post('/account/api-links/ack', withBodySchema({ ids: Type.Array(LinkId, MOST) }), async (request) => {
      links.confirm(people.signedIn(request).account.id, request.body.ids);
      return {};
    });
  };
}
