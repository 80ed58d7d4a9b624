import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, type TObject, Type } from 'typebox';
import { DAY, HOUR, MINUTE, WEEK } from '../../src/foundation/time/durations';
import { AsyncCache } from '../async-cache';
import { NonNegativeNumber, withQuerySchema, CoinSymbol, EpochMs } from '../requests/kit/query';
import { bars, barsToJson } from './bars';
import { MAX_COUNT, feed } from './feed';
import type { LiquidationFilter } from './liquidation';
import { startOfPeriod } from './record/periods';
import { KEEP_DAYS } from './record/liquidation-store';
import type { LiquidationRecorder } from './recorder';
import { STEPS, summary } from './summary';

/** The list of coins contains those with a liquidation within this period. */
const LATELY_MS = 30 * DAY;
/** How often a page requests its summary. */
const SUMMARY_MS = MINUTE / 2;
/**
 * How long a summary is cached if it has a minimum size and covers a long period. It has to read every single
 * liquidation, so otherwise the clients would wait for each other again and again.
 */
const LONG_MS = 4 * SUMMARY_MS;
const SUMMARIES = 30;

const FILTERS = {
  sym: Type.Optional(Type.String({ maxLength: 40 })),
  ex: Type.Optional(Type.String({ maxLength: 100 })),
  side: Type.Optional(Type.Enum(['long', 'short'])),
  min: Type.Optional(NonNegativeNumber),
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
};
const FEED = {
  ...FILTERS,
  after: Type.Optional(NonNegativeNumber),
  before: Type.Optional(NonNegativeNumber),
  offset: Type.Optional(Type.Integer({ minimum: 0, maximum: MAX_COUNT })),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
  count: Type.Optional(Type.String()),
};
const SUMMARY = {
  ...FILTERS,
  h: Type.Optional(Type.Number({ exclusiveMinimum: 0, maximum: 1e6 })),
  step: Type.Optional(Type.Integer({ enum: STEPS })),
};
const BARS = { ...FILTERS, sym: CoinSymbol, tf: Type.Optional(Type.Integer({ minimum: MINUTE, maximum: DAY })) };

type Filters = Static<TObject<typeof FILTERS>>;

function filterOf({ sym, ex, side, min = 0, from = 0, to = Infinity }: Filters): LiquidationFilter {
  return { sym, exchanges: ex?.split(','), side, min, from: Math.ceil(from), to: Math.floor(to) };
}

/**
 * Rounds the period of a long summary. Each page requests it up to the current millisecond, and with the rounded period
 * all get the same cached result.
 */
function sharedSpan(filters: Filters): Filters {
  const { from = Infinity, to = Infinity } = filters;
  const now = Date.now();
  if (now - from <= WEEK || to <= now - LONG_MS) return filters;
  return { ...filters, from: startOfPeriod(from, LONG_MS), to: undefined };
}

export function liquidations(recorder: LiquidationRecorder): FastifyPluginAsyncTypebox {
  const { record: store } = recorder;
  const summaries = new AsyncCache<Awaited<ReturnType<typeof summary>>>(SUMMARY_MS, SUMMARIES);
  const summariesBySize = new AsyncCache<Awaited<ReturnType<typeof summary>>>(LONG_MS, SUMMARIES);
  return async (api) => {
    api.addHook('onListen', async () => void recorder.start());
    api.addHook('preHandler', () => recorder.ready());
    api.addHook('onClose', () => recorder.stop());

    api.get('/liq', withQuerySchema(FEED), async ({ query }) => feed(store, filterOf(query), query));

    api.get('/liq/summary', withQuerySchema(SUMMARY), async ({ query }) => {
      const { h = 24, step = 0, ...filters } = query;
      const filter = filters.min ? sharedSpan(filters) : filters;
      const loadSummary = () => {
        const { to = Date.now(), from = to - h * HOUR } = filter;
        return summary(store, filterOf({ ...filter, from, to }), { step });
      };
      const key = JSON.stringify([h, step, filter]);
      const isLong = filter.from !== undefined || h * HOUR > WEEK;
      const result = filter.min
        ? await summariesBySize.get(key, loadSummary, isLong ? LONG_MS : SUMMARY_MS)
        : await summaries.get(key, loadSummary);
      return { ...result, status: recorder.status(), since: store.since(), keepDays: KEEP_DAYS };
    });

    api.get('/liq/bars', withQuerySchema(BARS), async ({ query }, reply) => {
      const found = await bars(store, filterOf(query), query.tf ?? MINUTE);
      return reply.type('application/json; charset=utf-8').send(await barsToJson(found, store.findFirstDetailedHour()));
    });

    api.get('/liq/syms', async () => {
      const { top } = await summaries.get('coins', () =>
        summary(store, filterOf({ from: Date.now() - LATELY_MS }), { top: Infinity }),
      );
      return { syms: top.map(({ sym }) => sym) };
    });
  };
}
