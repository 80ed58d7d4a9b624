/** An account's alert rules, and what fired of them. The native host's background job asks for that. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { mexc } from '../../src/market/exchanges/adapters/mexc';
import type { AccountServices } from '../accounts/services';
import { withBodySchema } from '../requests/kit/body';
import { runEvery } from '../periodic-jobs';
import { askOver } from '../market/ask';
import type { Source } from '../outside/source';
import { NonNegativeNumber, withQuerySchema } from '../requests/kit/query';
import { plainRule, Rule } from './rules';
import { AlertChecker } from './checker';

const LOOK_MS = 15 * SECOND;

export function alerts({ db, people }: AccountServices, source: Source): FastifyPluginAsyncTypebox {
  const watch = new AlertChecker(db, mexc(askOver(source)).symbols);
  return async (api) => {
    api.put('/alerts', withBodySchema({ rules: Type.Array(Rule, { maxItems: 120 }) }), async (request) => {
      const { id } = people.signedIn(request).account;
      watch.replace(id, request.body.rules.map(plainRule));
      return {};
    });
    api.get('/alerts/events', withQuerySchema({ since: Type.Optional(NonNegativeNumber) }), async (request) =>
      watch.events(people.signedIn(request).account.id, request.query.since ?? 0),
    );
    runEvery(api, LOOK_MS, () => watch.look());
    runEvery(api, HOUR, () => watch.sweep());
  };
}
