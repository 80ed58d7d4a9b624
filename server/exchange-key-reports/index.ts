/**
 * The HTTP routes with which devices report their connections to exchanges, and learn which ones the server's owner has
 * revoked.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { AccountServices } from '../accounts/services';
import { pickKnownFields, createBodyValidationOptions } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';
import { ExchangeKeyReportId, ExchangeKeyReportStore, ExchangeKeyReport } from './exchange-key-report-store';

const MAX_REPORTS = { maxItems: 100 };

export function exchangeKeyReportRoutes({ db, auth }: AccountServices): FastifyPluginAsyncTypebox {
  const keyReports = new ExchangeKeyReportStore(db);
  const deviceReportsBody = createBodyValidationOptions({
    scope: Type.String({ pattern: '^[0-9a-f]{8}$' }),
    links: Type.Array(ExchangeKeyReport, MAX_REPORTS),
  });
  return async (api) => {
    api.put('/account/api-links', deviceReportsBody, async (request) => {
      const { account } = auth.requireSignedIn(request);
      const { scope } = request.body;
      const reports = request.body.links.map((report) => pickKnownFields(ExchangeKeyReport, report));
      if (reports.some(({ id }) => !id.startsWith(scope)))
        throw new HttpError(400, 'bad_request', 'A link is of another device');
      return { revoked: keyReports.replaceDeviceReports(account.id, scope, reports) };
    });
    api.post(
      '/account/api-links/ack',
      createBodyValidationOptions({ ids: Type.Array(ExchangeKeyReportId, MAX_REPORTS) }),
      async (request) => {
        keyReports.confirmRemoved(auth.requireSignedIn(request).account.id, request.body.ids);
        return {};
      },
    );
  };
}
