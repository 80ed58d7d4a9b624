import { Readable } from 'node:stream';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, type TObject, Type } from 'typebox';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { Amount, asked, Coin, Moment } from '../requests/query';
import { bars, written } from './bars';
import { COUNTED_AT_MOST, feed } from './feed';
import type { Filter } from './liquidation';
import { KEEP_DAYS } from './record/record';
import type { Recorder } from './recorder';
import { STEPS, summary } from './summary';

/** The list of coins names those that had a liquidation in so long. */
const LATELY_MS = 30 * DAY;

const FILTERS = {
  sym: Type.Optional(Type.String({ maxLength: 40 })),
  ex: Type.Optional(Type.String({ maxLength: 100 })),
  side: Type.Optional(Type.Enum(['long', 'short'])),
  min: Type.Optional(Amount),
  from: Type.Optional(Moment),
  to: Type.Optional(Moment),
};
const FEED = {
  ...FILTERS,
  after: Type.Optional(Amount),
  before: Type.Optional(Amount),
  offset: Type.Optional(Type.Integer({ minimum: 0, maximum: COUNTED_AT_MOST })),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
  count: Type.Optional(Type.String()),
};
const SUMMARY = {
  ...FILTERS,
  h: Type.Optional(Type.Number({ exclusiveMinimum: 0, maximum: 1e6 })),
  step: Type.Optional(Type.Integer({ enum: STEPS })),
};
const BARS = { ...FILTERS, sym: Coin, tf: Type.Optional(Type.Integer({ minimum: MINUTE, maximum: DAY })) };

function filterOf({ sym, ex, side, min = 0, from = 0, to = Infinity }: Static<TObject<typeof FILTERS>>): Filter {
  return { sym, exchanges: ex?.split(','), side, min, from: Math.ceil(from), to: Math.floor(to) };
}

export function liquidations(recorder: Recorder): FastifyPluginAsyncTypebox {
  const { record } = recorder;
  return async (api) => {
    api.addHook('onListen', async () => void recorder.start());
    api.addHook('preHandler', () => recorder.ready());
    api.addHook('onClose', () => recorder.stop());

    api.get('/liq', asked(FEED), async ({ query }) => feed(record, filterOf(query), query));

    api.get('/liq/summary', asked(SUMMARY), async ({ query: { h = 24, step = 0, ...query } }) => {
      const { to = Date.now(), from = to - h * HOUR } = query;
      const figures = await summary(record, filterOf({ ...query, from, to }), { step });
      return { ...figures, status: recorder.status(), since: record.since(), keepDays: KEEP_DAYS };
    });

    api.get('/liq/bars', asked(BARS), async ({ query }, reply) => {
      const found = await bars(record, filterOf(query), query.tf ?? MINUTE);
      return reply.type('application/json; charset=utf-8').send(Readable.from(written(found, record.singlesSince())));
    });

    api.get('/liq/syms', async () => {
      const { top } = await summary(record, filterOf({ from: Date.now() - LATELY_MS }), { top: Infinity });
      return { syms: top.map(({ sym }) => sym) };
    });
  };
}
