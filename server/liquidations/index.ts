/**
 * The HTTP routes for recorded liquidations: single ones, summaries, bars for charts, and the list of coins. Also
 * starts and stops the recorder.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, type TObject, Type } from 'typebox';
import { DAY, HOUR, MINUTE, WEEK } from '../../src/foundation/time/durations';
import { AsyncCache } from '../async-cache';
import { NonNegativeNumber, createQueryValidationOptions, CoinSymbol, EpochMs } from '../requests/kit/query';
import { loadLiquidationBars, serializeLiquidationBarsToJson } from './bars';
import { MAX_COUNTED, loadLiquidationPage } from './liquidation-page';
import type { LiquidationFilter } from './liquidation';
import { getPeriodStart } from './record/periods';
import { KEEP_DAYS } from './record/liquidation-store';
import type { LiquidationRecorder } from './liquidation-recorder';
import { SUMMARY_STEPS, loadLiquidationSummary } from './liquidation-summary';

/** The list of coins contains those with a liquidation within this period. */
const LISTED_COINS_MS = 30 * DAY;
/** How long a summary is cached. Pages request it at the same interval. */
const SUMMARY_CACHE_MS = MINUTE / 2;
/**
 * How long a summary of a long period is cached if the request sets a minimum size for liquidations. The stored totals
 * can't be filtered by size, so such a summary is calculated from single liquidations, which takes long.
 */
const LONG_SUMMARY_CACHE_MS = 4 * SUMMARY_CACHE_MS;
const MAX_CACHED_SUMMARIES = 30;

const FILTER_FIELDS = {
  sym: Type.Optional(Type.String({ maxLength: 40 })),
  ex: Type.Optional(Type.String({ maxLength: 100 })),
  side: Type.Optional(Type.Enum(['long', 'short'])),
  min: Type.Optional(NonNegativeNumber),
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
};
const PAGE_FIELDS = {
  ...FILTER_FIELDS,
  after: Type.Optional(NonNegativeNumber),
  before: Type.Optional(NonNegativeNumber),
  offset: Type.Optional(Type.Integer({ minimum: 0, maximum: MAX_COUNTED })),
  limit: Type.Optional(Type.Integer({ minimum: 1 })),
  count: Type.Optional(Type.String()),
};
const SUMMARY_FIELDS = {
  ...FILTER_FIELDS,
  h: Type.Optional(Type.Number({ exclusiveMinimum: 0, maximum: 1e6 })),
  step: Type.Optional(Type.Integer({ enum: SUMMARY_STEPS })),
};
const BARS_FIELDS = {
  ...FILTER_FIELDS,
  sym: CoinSymbol,
  tf: Type.Optional(Type.Integer({ minimum: MINUTE, maximum: DAY })),
};

type Filters = Static<TObject<typeof FILTER_FIELDS>>;

function toLiquidationFilter({ sym, ex, side, min = 0, from = 0, to = Infinity }: Filters): LiquidationFilter {
  return { sym, exchanges: ex?.split(','), side, min, from: Math.ceil(from), to: Math.floor(to) };
}

/**
 * Changes a long period that lasts until now, so that all pages get the same cached summary. Each page requests the
 * period up to its current millisecond, so the start is rounded and the end is removed. Other periods are returned
 * unchanged.
 */
function roundLongPeriod(filters: Filters): Filters {
  const { from = Infinity, to = Infinity } = filters;
  const now = Date.now();
  if (now - from <= WEEK || to <= now - LONG_SUMMARY_CACHE_MS) return filters;
  return { ...filters, from: getPeriodStart(from, LONG_SUMMARY_CACHE_MS), to: undefined };
}

export function liquidationRoutes(recorder: LiquidationRecorder): FastifyPluginAsyncTypebox {
  const { store } = recorder;
  const summaries = new AsyncCache<Awaited<ReturnType<typeof loadLiquidationSummary>>>(
    SUMMARY_CACHE_MS,
    MAX_CACHED_SUMMARIES,
  );
  const summariesBySize = new AsyncCache<Awaited<ReturnType<typeof loadLiquidationSummary>>>(
    LONG_SUMMARY_CACHE_MS,
    MAX_CACHED_SUMMARIES,
  );
  return async (api) => {
    api.addHook('onListen', async () => void recorder.start());
    api.addHook('preHandler', () => recorder.prepareForRequest());
    api.addHook('onClose', () => recorder.stop());

    api.get('/liq', createQueryValidationOptions(PAGE_FIELDS), async ({ query }) =>
      loadLiquidationPage(store, toLiquidationFilter(query), query),
    );

    api.get('/liq/summary', createQueryValidationOptions(SUMMARY_FIELDS), async ({ query }) => {
      const { h = 24, step = 0, ...filters } = query;
      const filter = filters.min ? roundLongPeriod(filters) : filters;
      const loadSummary = () => {
        const { to = Date.now(), from = to - h * HOUR } = filter;
        return loadLiquidationSummary(store, toLiquidationFilter({ ...filter, from, to }), { step });
      };
      const key = JSON.stringify([h, step, filter]);
      const isLong = filter.from !== undefined || h * HOUR > WEEK;
      const result = filter.min
        ? await summariesBySize.get(key, loadSummary, isLong ? LONG_SUMMARY_CACHE_MS : SUMMARY_CACHE_MS)
        : await summaries.get(key, loadSummary);
      return { ...result, status: recorder.getStatus(), since: store.findFirstHour(), keepDays: KEEP_DAYS };
    });

    api.get('/liq/bars', createQueryValidationOptions(BARS_FIELDS), async ({ query }, reply) => {
      const found = await loadLiquidationBars(store, toLiquidationFilter(query), query.tf ?? MINUTE);
      return reply
        .type('application/json; charset=utf-8')
        .send(await serializeLiquidationBarsToJson(found, store.findFirstDetailedHour()));
    });

    api.get('/liq/syms', async () => {
      const { top } = await summaries.get('coins', () =>
        loadLiquidationSummary(store, toLiquidationFilter({ from: Date.now() - LISTED_COINS_MS }), { top: Infinity }),
      );
      return { syms: top.map(({ sym }) => sym) };
    });
  };
}
