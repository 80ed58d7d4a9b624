/** For tests: a small diary, and the context of an operation in it. */
import { computeDiaryOn, createCoin, createDiary, createOperation, USDT } from '../diary/fixture';
import { getHoldingsBeforeOperation } from '../diary/ledger/ledger';
import { getMomentAtTimeOfDay } from '../diary/document/moments';
import { listCategoriesAt } from '../diary/document/category-roles';
import type { Diary, Operation } from '../diary/types';
import type { OperationDraft, OperationContext } from './draft/operation-draft';
import { fillInOperationDefaults } from './draft/draft-defaults';
import { resolveOperationTime } from './draft/operation-time';

export const FUND = 'Валютный фонд';
export const TODAY = '2026-03-10';
export const NOW = getMomentAtTimeOfDay(TODAY, '15:20') + 30_000;
const PRICES: Record<string, number> = { BTC: 60_000, ETH: 2000, DAI: 0.99 };

/**
 * Creates a diary with coins in their categories, stablecoins in the cash fund, a category that is valued by hand, an
 * archived coin and a coin without a price.
 */
export function createTestDiary(ops: Operation[] = []): Diary {
  const doc = createDiary({
    ops: [
      createOperation('2026-03-01', 'deposit', { asset: 'USDT', qty: 10_000, price: 1 }),
      createOperation('2026-03-02', 'deposit', { asset: 'BTC', qty: 0.5, price: 50_000 }),
      createOperation('2026-03-03', 'deposit', { asset: 'ETH', qty: 1.23456789, price: 2000 }),
      createOperation('2026-03-04', 'deposit', { asset: 'USDT', qty: 60, price: 1, cat: 'ETH' }),
      ...ops,
    ],
  });
  doc.categories.push({ name: 'Трейдинг', plan: 0, color: '#000000', manual: true });
  doc.assets.push(
    createCoin('DAI', { cat: FUND }),
    createCoin('OLD', { cat: 'ETH', archived: true }),
    createCoin('NEW', { cat: 'ETH' }),
    { ...USDT, id: 'USDC', ticker: 'USDC' },
    createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }),
  );
  return doc;
}

export interface ContextOptions {
  doc?: Diary;
  catsOn?: boolean;
  edited?: Operation;
  now?: number;
}

/**
 * Creates the data with which the form checks a draft: the diary, its holdings and its prices at the draft's time.
 * `edited` is the stored operation that the draft changes.
 */
export function createOperationContext(
  draft: OperationDraft,
  { doc = createTestDiary(), catsOn = true, edited, now = NOW }: ContextOptions = {},
): OperationContext {
  const { d, time } = draft;
  const at = resolveOperationTime({ d, time }, now, edited && { d: edited.d, time: edited.time ?? '', t: edited.t });
  const price = (id: string): number | null =>
    id.startsWith('USD') ? 1 : d < TODAY ? (PRICES[id] ?? 0) / 2 || null : (PRICES[id] ?? null);
  const computed = computeDiaryOn(doc, TODAY);
  const context: OperationContext = {
    doc,
    catsOn,
    now,
    at,
    fund: FUND,
    cats: listCategoriesAt(doc, { d, t: at }),
    fresh: [],
    builtins: [],
    before: getHoldingsBeforeOperation(computed, { id: edited?.id, d, t: at }),
    latest: getHoldingsBeforeOperation(computed, { id: edited?.id, d: TODAY, t: now }),
    atDayEnd: () => getHoldingsBeforeOperation(computed, { id: edited?.id, d, t: Infinity }),
    price,
    dayPrices: (id) => [price(id), null],
    offer: price,
  };
  if (!edited) return context;
  const opened: OperationDraft = { ...edited, time: edited.time ?? '' };
  return {
    ...context,
    edited: {
      stored: edited,
      opened: fillInOperationDefaults({ ...context, edited: { stored: edited, opened } }, opened),
    },
  };
}

export function createTestDraft(type: OperationDraft['type'], fields: Partial<OperationDraft> = {}): OperationDraft {
  return { type, d: TODAY, time: '15:20', ...fields };
}
