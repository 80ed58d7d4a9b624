/**
 * Paths with which devices report their connections to exchanges, and learn which ones the server's owner has revoked.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { AccountServices } from '../accounts/services';
import { pickKnownFields, withBodySchema } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';
import { ApiLinkId, ApiLinkStore, ApiLinkReport } from './api-link-store';

const MAX_LINKS = { maxItems: 100 };

export function apiLinkRoutes({ db, auth }: AccountServices): FastifyPluginAsyncTypebox {
  const keyReports = new ApiLinkStore(db);
  const deviceReportsBody = withBodySchema({
    scope: Type.String({ pattern: '^[0-9a-f]{8}$' }),
    links: Type.Array(ApiLinkReport, MAX_LINKS),
  });
  return async (api) => {
    api.put('/account/api-links', deviceReportsBody, async (request) => {
      const { account } = auth.requireSignedIn(request);
      const { scope } = request.body;
      const reports = request.body.links.map((report) => pickKnownFields(ApiLinkReport, report));
      if (reports.some(({ id }) => !id.startsWith(scope)))
        throw new HttpError(400, 'bad_request', 'A link is of another device');
      return { revoked: keyReports.replaceDeviceLinks(account.id, scope, reports) };
    });
    api.post('/account/api-links/ack', withBodySchema({ ids: Type.Array(ApiLinkId, MAX_LINKS) }), async (request) => {
      keyReports.confirmRemoved(auth.requireSignedIn(request).account.id, request.body.ids);
      return {};
    });
  };
}
