import { assert, property } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { getCategoryValues } from './ledger/allocation';
import { applyOperation } from './ledger/apply-operation';
import type { ComputedDiary } from './document/computed-diary';
import { copyLedgerState } from './document/computed-diary';
import { computeDiaryOn } from './fixture';
import { anyHistory, ASSET_IDS, TODAY } from './any-history-fixture';
import {
  getFirstDayWithHoldings,
  getNetInflowBetween,
  listAssetIdsEverHeld,
  listIntradayHoldings,
  getHoldingsAtEndOfDay,
  getHoldingsBeforeOperation,
} from './ledger/ledger';
import { NO_BITCOIN_AND_USDC_PRICES } from './rates/market-snapshot';
import { listAssetRows, listAssetsFullySoldSinceClose } from './figures/asset-rows';
import { listAssetsByCategory } from './figures/structure';
import { createLiveView } from './days/live-view';
import { getLastDayView } from './days/find-views';
import { getPnlInCurrency, getDayExchangeRate } from './rates/day-in-currency';
import type { DayRecord, DayView, Diary, LedgerState } from './types';
import { appendClosedDayToDocument } from './days/compute-diary';
import { addDays, countDaysBetween } from '../foundation/time/days';
import { HOUR } from '../foundation/time/durations';

function forAny(check: (doc: Diary, computed: ComputedDiary) => void): void {
  assert(
    property(anyHistory, (doc) => {
      check(doc, computeDiaryOn(doc, TODAY));
    }),
    { numRuns: 300 },
  );
}

/** Copies the views, which turns their getters into plain values that `expect` compares. */
const written = (views: readonly DayView[]) => views.map((view) => ({ ...view }));

const near = (value: number, scale = 1) =>
  expect.closeTo(value, 6 - Math.ceil(Math.log10(Math.max(1, Math.abs(scale)))));

const sum = (values: readonly number[]): number => values.reduce((all, value) => all + value, 0);

/** Returns the units of each asset, added up over all categories. */
function unitsOf({ alloc }: LedgerState): number[] {
  return ASSET_IDS.map((one) => Object.values(alloc).reduce((sum, { a }) => sum + (a[one] ?? 0), 0));
}

describe('for any history of operations', () => {
  it('the units in all categories add up to the units held, on every day', () => {
    forAny((doc, { ledger }) => {
      for (const state of [ledger.finalState, ...doc.days.map(({ d }) => getHoldingsAtEndOfDay(ledger, d))]) {
        expect(unitsOf(state)).toEqual(ASSET_IDS.map((one) => near(state.q[one] ?? 0, state.q[one])));
      }
    });
  });

  it('a day’s value is that of its holdings, and its flow and income add up to the change since the previous day', () => {
    forAny((_, computed) => {
      for (const [place, view] of computed.views.entries()) {
        const { alloc } = getHoldingsAtEndOfDay(computed.ledger, view.d);
        const worth = Object.values(getCategoryValues(alloc, (one) => view.a?.[one]?.p ?? 0)).reduce(
          (sum, value) => sum + value,
          0,
        );
        expect(view.usd).toEqual(near(worth, worth));
        expect([view.usd, view.pnl, view.flow, view.ret].every(Number.isFinite)).toBe(true);
        const prev = computed.views[place - 1];
        if (!prev) continue;
        expect((view.pnl ?? 0) + view.flow).toEqual(near(view.usd - prev.usd, worth + view.flow));
        const moneyMoved = getNetInflowBetween(computed, prev.d, view.d) !== 0 || view.passed !== undefined;
        expect(view.ret).toEqual(near(moneyMoved || prev.usd < 1 ? view.ret : view.usd / prev.usd - 1, view.usd));
      }
    });
  });

  it('the assets ever held include those that were bought and sold within one day', () => {
    forAny((_, computed) => {
      const first = getFirstDayWithHoldings(computed, TODAY) ?? '2024-03-01';
      const days = Array.from({ length: countDaysBetween(first, TODAY) + 1 }, (_, i) => addDays(first, i));
      const held = days
        .flatMap((day) => listIntradayHoldings(computed, day) ?? [])
        .flatMap(({ q }) => ASSET_IDS.filter((one) => q[one]));
      expect(listAssetIdsEverHeld(computed, TODAY)).toEqual(new Set(held));
    });
  });

  it('changing an operation and restoring it gives the same figures as before', () => {
    forAny((doc, computed) => {
      const before = written(computed.views);
      const changed = doc.ops[0];
      if (changed) {
        doc.ops[0] = { ...changed, d: '2024-03-07', qty: 999 };
        computeDiaryOn(doc, TODAY);
        doc.ops[0] = changed;
      }
      const again = computeDiaryOn(doc, TODAY);
      expect(written(again.views)).toEqual(before);
      expect(again.ledger.finalState).toEqual(computed.ledger.finalState);
    });
  });

  it('appending a closed day gives the same figures as computing the whole diary with it', () => {
    forAny((doc, whole) => {
      const last = doc.days.pop();
      if (!last) return;
      const grown = appendClosedDayToDocument(
        computeDiaryOn(doc, TODAY),
        last as DayRecord,
        NO_BITCOIN_AND_USDC_PRICES,
        TODAY,
      );
      expect(written(grown.views)).toEqual(written(whole.views));
      expect(grown.unpricedHoldings).toEqual(whole.unpricedHoldings);
      expect(ASSET_IDS.map((one) => grown.index.getLastPrice(one))).toEqual(
        ASSET_IDS.map((one) => whole.index.getLastPrice(one)),
      );
    });
  });

  it('the holdings before each operation are known, also before one that is being moved to another day', () => {
    forAny((doc, computed) => {
      const state = copyLedgerState(computed.ledger.initialState);
      for (const { op, flow } of computed.ledger.steps.flatMap(({ entries }) => entries)) {
        expect(getHoldingsBeforeOperation(computed, op)).toEqual(state);
        expect(applyOperation(computed.index, op, state).flow).toBe(flow);
      }
      expect(state).toEqual(computed.ledger.finalState);

      const others = computeDiaryOn({ ...doc, ops: doc.ops.slice(1) }, TODAY);
      expect(getHoldingsBeforeOperation(computed, { ...doc.ops[0], d: '2024-03-13' })).toEqual(
        others.ledger.finalState,
      );
    });
  });

  it('the holdings stay the same when the device moves eight time zones west or east', () => {
    forAny((doc, { ledger }) => {
      for (const hours of [-8, 8]) {
        const ops = doc.ops.map((op) => ({ ...op, t: op.t + hours * HOUR }));
        expect(computeDiaryOn({ ...doc, ops }, TODAY).ledger.finalState).toEqual(ledger.finalState);
      }
    });
  });

  it('the current values of the categories and those of the assets add up to the portfolio’s value', () => {
    forAny((_, computed) => {
      const live = createLiveView(computed, { BTC: { p: 31 }, ETH: { p: 7 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES);
      const parts = listAssetsByCategory(computed, live);
      for (const [name, value] of Object.entries(live.cats)) {
        const { USDT = 0, BTC = 0, ETH = 0 } = computed.ledger.finalState.alloc[name]?.a ?? {};
        expect(USDT + 31 * BTC + 7 * ETH).toEqual(near(value, value));
        expect(sum((parts[name] ?? []).map(({ v }) => v))).toEqual(near(value, value));
      }
      expect(sum(Object.values(live.cats))).toEqual(near(live.usd, live.usd));
      expect(sum(listAssetRows(computed, live).map(({ v }) => v))).toEqual(near(live.usd, live.usd));
    });
  });

  it.each(['USD', 'BTC'])('the first day’s asset gains add up to the portfolio’s income, in %s', (currency) => {
    forAny((doc) => {
      const computed = computeDiaryOn({ ...doc, days: [] }, TODAY);
      const prices = { BTC: { p: 31, ch24: 0.2 }, ETH: { p: 7, ch24: -0.1 }, USDT: { p: 0.999, ch24: 0.01 } };
      const live = createLiveView(computed, prices, TODAY, NO_BITCOIN_AND_USDC_PRICES);
      const now = getDayExchangeRate(live, currency);
      // This check needs today's exchange rate. For other currencies than the dollar, it also needs the portfolio's
      // value at the start of the day.
      if (!now || (currency !== 'USD' && !live.prevUsd)) return;
      const earned = sum(listAssetRows(computed, live, currency).map(({ dayAbs }) => dayAbs ?? 0));
      expect(earned).toEqual(near((getPnlInCurrency(live, currency) ?? 0) / now, live.usd));
    });
  });

  it.each(['USD', 'KZT', 'RUB'])('today’s asset gains add up to the portfolio’s income, in %s', (currency) => {
    forAny((_, computed) => {
      const live = createLiveView(computed, { BTC: { p: 31 }, ETH: { p: 7 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES);
      const closed = getLastDayView(computed);
      const now = getDayExchangeRate(live, currency);
      // This check needs the holdings of the last close, today's exchange rate, and money that was held before or
      // deposited today.
      if (!closed?.a || !now || (closed.usd <= 0 && live.flow <= 0)) return;
      const rise = (getDayExchangeRate(closed, currency) ?? now) / now;
      const rows = [
        ...listAssetRows(computed, live, currency),
        ...listAssetsFullySoldSinceClose(computed, live, currency),
      ];
      const earned = sum(rows.map(({ dayAbs }) => dayAbs ?? 0));
      expect(earned).toEqual(
        near((getPnlInCurrency(live, currency) ?? 0) / now, Math.max(live.usd, closed.usd * rise) + live.flow),
      );
    });
  });
});
