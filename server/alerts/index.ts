/**
 * The HTTP routes to store an account's alert rules and to fetch the alerts that fired. The native app fetches them in
 * the background.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { createMexcAdapter } from '../../src/market/exchanges/adapters/mexc';
import type { AccountServices } from '../accounts/services';
import { createBodyValidationOptions } from '../requests/kit/body';
import { runEvery } from '../periodic-jobs';
import { createJsonFetcher } from '../market/json-fetcher';
import type { DataSourceFetcher } from '../data-sources/source';
import { NonNegativeNumber, createQueryValidationOptions } from '../requests/kit/query';
import { removeDeviceOnlyFields, ServerAlertRule } from './rules';
import { AlertChecker } from './alert-checker';

const CHECK_INTERVAL_MS = 15 * SECOND;

export function alertRoutes({ db, auth }: AccountServices, source: DataSourceFetcher): FastifyPluginAsyncTypebox {
  const checker = new AlertChecker(db, createMexcAdapter(createJsonFetcher(source)).symbols);
  return async (api) => {
    api.put(
      '/alerts',
      createBodyValidationOptions({ rules: Type.Array(ServerAlertRule, { maxItems: 120 }) }),
      async (request) => {
        const { id } = auth.requireSignedIn(request).account;
        checker.replaceRules(id, request.body.rules.map(removeDeviceOnlyFields));
        return {};
      },
    );
    api.get(
      '/alerts/events',
      {
        ...createQueryValidationOptions({ since: Type.Optional(NonNegativeNumber) }),
        config: { isSentWhileAppClosed: true },
      },
      async (request) => checker.listEvents(auth.requireSignedIn(request).account.id, request.query.since ?? 0),
    );
    runEvery(api, CHECK_INTERVAL_MS, () => checker.checkAll());
    runEvery(api, HOUR, () => checker.deleteOldEvents());
  };
}
