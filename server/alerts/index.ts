/**
 * Paths for an account's alert rules and its fired alerts. The background job of the native host fetches the latter.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { mexc } from '../../src/market/exchanges/adapters/mexc';
import type { AccountServices } from '../accounts/services';
import { withBodySchema } from '../requests/kit/body';
import { runEvery } from '../periodic-jobs';
import { createJsonFetcher } from '../market/json-fetcher';
import type { FetchSource } from '../outside/source';
import { NonNegativeNumber, withQuerySchema } from '../requests/kit/query';
import { pickRuleFields, ServerAlertRule } from './rules';
import { AlertChecker } from './checker';

const LOOK_MS = 15 * SECOND;

export function alerts({ db, people: auth }: AccountServices, source: FetchSource): FastifyPluginAsyncTypebox {
  const checker = new AlertChecker(db, mexc(createJsonFetcher(source)).symbols);
  return async (api) => {
    api.put('/alerts', withBodySchema({ rules: Type.Array(ServerAlertRule, { maxItems: 120 }) }), async (request) => {
      const { id } = auth.signedIn(request).account;
      checker.replace(id, request.body.rules.map(pickRuleFields));
      return {};
    });
    api.get('/alerts/events', withQuerySchema({ since: Type.Optional(NonNegativeNumber) }), async (request) =>
      checker.events(auth.signedIn(request).account.id, request.query.since ?? 0),
    );
    runEvery(api, LOOK_MS, () => checker.look());
    runEvery(api, HOUR, () => checker.sweep());
  };
}
