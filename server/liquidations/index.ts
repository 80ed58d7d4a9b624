import { Readable } from 'node:stream';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, type TObject, Type } from 'typebox';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { Recent } from '../recent';
import type { Pace } from '../database/pace';
import { Amount, asked, Coin, Moment } from '../requests/query';
import { Turns } from '../requests/turns';
import { bars, written } from './bars';
import { COUNTED_AT_MOST, feed } from './feed';
import type { Filter } from './liquidation';
import { KEEP_DAYS } from './record/record';
import type { Recorder } from './recorder';
import { STEPS, summary } from './summary';

/** The list of coins names those that had a liquidation in so long. */
const LATELY_MS = 30 * DAY;
/** As often as a page asks for its summary anew. */
const SUMMARY_MS = MINUTE / 2;
const SUMMARIES = 30;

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
  const summaries = new Recent<Awaited<ReturnType<typeof summary>>>(SUMMARY_MS, SUMMARIES);
  const turns = new Turns();
  /** For summaries by size, which read every single liquidation: nothing else waits for those. */
  const longTurns = new Turns();
  return async (api) => {
    api.addHook('onListen', async () => void recorder.start());
    api.addHook('preHandler', () => recorder.ready());
    api.addHook('onClose', () => recorder.stop());

    api.get('/liq', asked(FEED), async ({ query }, reply) =>
      turns.take(reply, (pause) => feed(record, filterOf(query), query, pause)),
    );

    api.get('/liq/summary', asked(SUMMARY), async ({ query }, reply) => {
      const { h = 24, step = 0, ...filter } = query;
      const make = (pause: Pace) => {
        const { to = Date.now(), from = to - h * HOUR } = filter;
        return summary(record, filterOf({ ...filter, from, to }), { step, pause });
      };
      const line = filter.min ? longTurns : turns;
      const figures = await summaries.inTurn(line, reply, JSON.stringify([h, step, filter]), make);
      return { ...figures, status: recorder.status(), since: record.since(), keepDays: KEEP_DAYS };
    });

    api.get('/liq/bars', asked(BARS), async ({ query }, reply) => {
      const found = await turns.take(reply, (pause) => bars(record, filterOf(query), query.tf ?? MINUTE, pause));
      return reply.type('application/json; charset=utf-8').send(Readable.from(written(found, record.singlesSince())));
    });

    api.get('/liq/syms', async (_request, reply) => {
      const { top } = await summaries.inTurn(turns, reply, 'coins', (pause) =>
        summary(record, filterOf({ from: Date.now() - LATELY_MS }), { top: Infinity, pause }),
      );
      return { syms: top.map(({ sym }) => sym) };
    });
  };
}
