/** An account's alert rules, and what fired of them. The native host's background job asks for that. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { mexc } from '../../src/market/exchanges/adapters/mexc';
import type { Office } from '../accounts/office';
import { sent } from '../requests/kit/body';
import { every } from '../chores';
import { askOver } from '../market/ask';
import type { Source } from '../outside/source';
import { Amount, asked } from '../requests/kit/query';
import { plainRule, Rule } from './rules';
import { Watch } from './watch';

const LOOK_MS = 15 * SECOND;

export function alerts({ db, people }: Office, source: Source): FastifyPluginAsyncTypebox {
  const watch = new Watch(db, mexc(askOver(source)).symbols);
  return async (api) => {
    api.put('/alerts', sent({ rules: Type.Array(Rule, { maxItems: 120 }) }), async (request) => {
      const { id } = people.signedIn(request).account;
      watch.replace(id, request.body.rules.map(plainRule));
      return {};
    });
    api.get('/alerts/events', asked({ since: Type.Optional(Amount) }), async (request) =>
      watch.events(people.signedIn(request).account.id, request.query.since ?? 0),
    );
    every(api, LOOK_MS, () => watch.look());
    every(api, HOUR, () => watch.sweep());
  };
}
