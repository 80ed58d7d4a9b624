// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import type { LiveView } from '../../diary/types';
import { MINUTE } from '../../foundation/time/durations';
import { NOON, createTestRule } from '../fixture';
import { findFiredAlerts } from './check-rules';
import type { RuleCheckContext, CrossingMemory } from './types';

engine.set(createDiary());

const BTC = { q: 2, p: 97, v: 194, prevP: 100, live: true };
const view = (fields: object = {}) => ({ usd: 1000, pnl: 20, ret: 0.02, a: { BTC }, ...fields }) as unknown as LiveView;
const moved = (lo: number, cur: number, hi: number) => () => ({ up: cur / lo - 1, down: cur / hi - 1, cur, lo, hi });

const FACTS: RuleCheckContext = {
  now: NOON,
  portfolioId: 'main',
  live: view(),
  isPortfolioValueReady: true,
  isAwaitingDayClose: false,
  getPrice: () => 97,
  getMarketDayChange: () => -0.04,
  getMove: moved(100, 103, 103),
  getDrawingLines: () => null,
  isStockUntradedAfter: () => false,
  isStockSplitSuspected: () => false,
  adjustClosingPriceForSplit: (_, close) => close,
  listPlanRows: () => [
    { name: 'Free', share: 0.3, plan: 0, dev: 0.3 },
    { name: 'Gold', share: 0.1, plan: 0.25, dev: -0.15 },
    { name: 'Coins', share: 0.6, plan: 0.45, dev: 0.15 },
  ],
};

type Fields = Parameters<typeof createTestRule>[1];

function said(fields: Fields, context: Partial<RuleCheckContext> = {}): string | null {
  const [firing] = findFiredAlerts(
    [createTestRule('r', fields)],
    { sides: new Map() },
    { ...FACTS, ...context },
  ).firings;
  return firing ? `${firing.title} | ${firing.body}`.replace(/\s/g, ' ') : null;
}

const PRICE = { type: 'price', asset: 'BTC', cond: 'below', value: 97 } as const;
const DAY_CHANGE = { type: 'assetDay', asset: 'BTC', dir: 'down', value: 3 } as const;
const VALUE = { type: 'value', cond: 'above', value: 1000 } as const;
const JUMP = { type: 'jump', target: 'fx', window: 5, value: 3 } as const;
const SUMMARY = { type: 'summary', time: '12:00' } as const;

test.each<[Fields, Partial<RuleCheckContext>, string]>([
  [PRICE, { live: null }, 'BTC: цена 97,00 $ | Условие: BTC ≤ 97,00 $'],
  [DAY_CHANGE, {}, 'BTC: −3,00% за день | Цена 97,00 $ · стоимость 194,00 $'],
  [
    DAY_CHANGE,
    { live: view({ a: { BTC: { ...BTC, prevP: null } } }) },
    'BTC: −4,00% за день | Цена 97,00 $ · стоимость 194,00 $',
  ],
  [{ ...DAY_CHANGE, asset: 'DOGE' }, {}, 'DOGE: −4,00% за день | Сейчас: 97,00 $'],
  [{ ...VALUE, pf: 'main' }, {}, 'Портфель: 1 000,00 $ | Условие: Портфель ≥ 1 000,00 $'],
  [{ type: 'pnlDay', value: 2 }, {}, 'Портфель +2,00% за день | +20,00 $ · 1 000,00 $'],
  [{ type: 'plan', value: 15 }, {}, '«Gold» отклонилась от плана | Факт 10,0%, план 25%'],
  [{ ...SUMMARY, firedDay: '2024-03-05' }, {}, 'Итоги дня: 1 000,00 $ | За день +20,00 $ (+2,00%)'],
  [{ ...JUMP, lastFired: NOON - 15 * MINUTE }, {}, 'USD/RUB: +3,00% за 5 мин | Сейчас 103,00 ₽ · было 100,00 ₽'],
  [JUMP, { getMove: moved(96 / 1.04, 96, 100) }, 'USD/RUB: +4,00% за 5 мин | Сейчас 96,00 ₽ · было 92,31 ₽'],
  [JUMP, { getMove: moved(95 / 1.04, 95, 100) }, 'USD/RUB: −5,00% за 5 мин | Сейчас 95,00 ₽ · было 100,00 ₽'],
])('the alert %j fires with the current values in its text', (fields, context, text) => {
  expect(said(fields, context)).toBe(text);
});

test.each<[string, Fields, Partial<RuleCheckContext>?]>([
  ['is switched off', { ...PRICE, enabled: false }],
  ['has no price', PRICE, { getPrice: () => null }],
  ['waits for a higher price', { ...PRICE, cond: 'above', value: 97.01 }],
  ['has already fired today, even if it repeats', { ...PRICE, repeat: 'each', firedDay: '2024-03-06' }],
  ['waits for a rise', { ...DAY_CHANGE, dir: 'up' }],
  ['has 0 as yesterday’s price', { ...DAY_CHANGE, dir: 'any' }, { live: view({ a: { BTC: { ...BTC, prevP: 0 } } }) }],
  ['has only an old price', DAY_CHANGE, { live: view({ a: { BTC: { ...BTC, live: false } } }) }],
  [
    'watches an asset that isn’t held and whose change of the day is unknown',
    { ...DAY_CHANGE, asset: 'DOGE' },
    { getMarketDayChange: () => null },
  ],
  ['belongs to another portfolio', { ...VALUE, pf: 'other' }],
  ['watches an empty portfolio', { ...VALUE, cond: 'below' }, { live: view({ usd: 0 }) }],
  ['would summarise a portfolio with a missing price', SUMMARY, { isPortfolioValueReady: false }],
  ['is due later', SUMMARY, { now: NOON - 1 }],
  ['fired less than 15 minutes ago', { ...JUMP, lastFired: NOON - 14 * MINUTE }],
  ['fired less than its time window ago', { ...JUMP, window: 240, lastFired: NOON - 239 * MINUTE }],
  ['waits for a fall', { ...JUMP, dir: 'down' }],
  ['fired in a time zone where the next day has begun', { ...PRICE, repeat: 'daily', firedDay: '2024-03-07' }],
])('an alert doesn’t fire if it %s', (_why, fields, context) => {
  expect(said(fields, context)).toBeNull();
});

test('a damaged alert doesn’t stop the check of the next one', () => {
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const rules = [createTestRule('damaged', { type: 'summary', time: 21 as never }), createTestRule('sound', VALUE)];
  expect(findFiredAlerts(rules, { sides: new Map() }, FACTS).firings.map((firing) => firing.rule.id)).toEqual([
    'sound',
  ]);
});

/**
 * The input of one check: the price, or null if it is missing. `lines` are the prices of the drawing’s lines, `shape`
 * changes when the drawing is edited, and `off` turns the alert off.
 */
type Look = number | null | [price: number, other: { lines?: number[]; shape?: string; off?: true }];

test.each<[string, Look[], string[]]>([
  ['a price that touches the line before it crosses it fires once', [99, 100, 101], ['2 ▲ снизу вверх · линия 100,00']],
  ['a first price exactly on the line is no crossing', [100, 101, 102], []],
  ['a crossing is found although a price was missing in between', [101, null, 99], ['2 ▼ сверху вниз · линия 100,00']],
  ['a second crossing within a minute is ignored', [99, 101, 99, 99, 99, 99], ['1 ▲ снизу вверх · линия 100,00']],
  ['moving the line across the price is no crossing', [99, [99, { lines: [98], shape: 'moved' }]], []],
  ['a crossing while the alert was off is ignored', [99, [101, { off: true }], 101], []],
  [
    'both lines of a channel are watched',
    [
      [105, { lines: [100, 110] }],
      [111, { lines: [100, 110] }],
    ],
    ['1 ▲ снизу вверх · линия 110,00'],
  ],
])('an alert on a drawing: %s', (_what, looks, expected) => {
  const drawn = createTestRule('r', { type: 'draw', key: 'aggregate:BTCUSDT' });
  let memory: CrossingMemory = { sides: new Map() };
  const told = looks.flatMap((look, i) => {
    const [price, { lines = [100], shape = '', off = false }] = Array.isArray(look) ? look : [look, {}];
    const context = {
      ...FACTS,
      now: NOON + i * 20_000,
      getDrawingLines: () => (price ? { price, prices: lines, shape } : null),
    };
    const next = findFiredAlerts([{ ...drawn, enabled: !off }], memory, context);
    memory = next.memory;
    if (next.firings.length > 0) drawn.lastFired = context.now;
    return next.firings.map(({ body }) => `${i} ${body}`);
  });
  expect(told).toEqual(expected);
});
