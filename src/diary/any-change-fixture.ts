/** Generators of random changes that a user or the app may make in the open diary, for property tests. */
import { type Arbitrary, boolean, constantFrom, integer, option, tuple } from 'fast-check';
import { vi } from 'vitest';
import { QZ } from '../foundation/qz';
import { DAY } from '../foundation/time/durations';
import { addDays, getToday } from '../foundation/time/days';
import { engine } from './engine';
import { getMomentAtTimeOfDay } from './document/moments';
import { createClosedDay } from './fixture';
import { anyHistory, anyClosedDay, ASSET_IDS, anyOperation, TODAY } from './any-history-fixture';
import type { Diary, Operation, PriceTable } from './types';

const createTestPrices = (p: number): PriceTable => ({
  BTC: { p: 30 + p / 7, ch24: 0.1 },
  ETH: { p: 7 + p / 3, ch24: -0.1 },
});

export type DiaryChange = (doc: Diary) => void;
const anyIndex = integer({ min: 0, max: 99 });
const anyDay = integer({ min: 0, max: 26 }).map((n) => addDays('2024-02-27', n));
const pickAt = <T>(list: readonly T[], at: number): T | undefined => list[at % Math.max(1, list.length)];

const CHANGE_GENERATORS = {
  add: tuple(anyOperation, anyDay).map(([op, d]): DiaryChange => () => {
    engine.addOp({ ...op, d, t: getMomentAtTimeOfDay(d, op.time), id: '' });
  }),
  // This change adds an operation with an id that another one already has, as a merge of two copies of a diary may do.
  again: tuple(anyOperation, anyDay, anyIndex).map(([op, d, at]): DiaryChange => ({ ops }) => {
    const old = pickAt(ops, at);
    if (old) engine.addOp({ ...op, d, t: getMomentAtTimeOfDay(d, op.time), id: old.id });
  }),
  edit: tuple(anyOperation, anyDay, anyIndex).map(([op, d, at]): DiaryChange => ({ ops }) => {
    const old = pickAt(ops, at);
    if (old) engine.updateOp({ ...op, d, id: old.id });
  }),
  redate: tuple(anyDay, anyIndex).map(([d, at]): DiaryChange => ({ ops }) => {
    const old = pickAt(ops, at);
    if (old) engine.updateOp({ ...old, d });
  }),
  editInPlace: tuple(integer({ min: 1, max: 50 }), anyIndex).map(([qty, at]): DiaryChange => ({ ops }) => {
    const old = pickAt(ops, at);
    if (old) engine.updateOp(Object.assign(old, { qty }));
  }),
  remove: anyIndex.map((at): DiaryChange => ({ ops }) => {
    const old = pickAt(ops, at);
    if (old) engine.removeOp(old.id);
  }),
  rename: tuple(constantFrom('BTC', 'ETH', 'Валютный фонд'), anyIndex).map(([from, n]): DiaryChange => () => {
    engine.renameCategory(from, `${from} ${n}`);
  }),
  // A share's ticker may be a number. JavaScript lists numeric keys of an object before all others, which changes the
  // order of the assets.
  newAsset: tuple(anyOperation, constantFrom('SOL', '600519'), boolean()).map(
    ([op, ticker, cash]): DiaryChange =>
      () => {
        const { id } = engine.addAsset({ ticker, cat: 'ETH', kind: cash ? 'cash' : 'market' });
        engine.addOp({ ...op, id: '', asset: id });
      },
  ),
  changedAsset: tuple(constantFrom('BTC', 'ETH'), constantFrom('BTC', 'ETH', 'Прочее'), boolean()).map(
    ([id, cat, cash]): DiaryChange =>
      () => {
        const one = engine.asset(id);
        if (one) Object.assign(one, { cat: engine.ensureCategory(cat).name, kind: cash ? 'cash' : 'market' });
        engine.rebuild();
      },
  ),
  deletedCategory: tuple(constantFrom('BTC', 'ETH', 'Валютный фонд'), constantFrom('BTC', 'ETH')).map(
    ([name, heir]): DiaryChange =>
      (doc) => {
        if (name === heir || !engine.category(name) || !engine.category(heir)) return;
        const { assets } = doc;
        const own = assets.filter(({ cat }) => cat === name);
        const fund = engine.category(name)?.fund;
        doc.formerCats ??= [];
        doc.formerCats.push({
          name,
          heir,
          d: getToday(),
          t: Date.now(),
          ...(fund && { fund }),
          assets: own.map(({ id }) => id),
          manual: engine.manualCats(),
        });
        for (const asset of own) asset.cat = heir;
        Object.assign(engine.category(heir) ?? {}, fund && { fund });
        doc.categories = doc.categories.filter((one) => one.name !== name);
        engine.replay();
      },
  ),
  currencies: constantFrom(['USD'], ['USD', 'KZT'], ['USD', 'EUR', 'KZT', 'USDC']).map(
    (curList): DiaryChange =>
      ({ settings }) => {
        settings.curList = [...curList];
        engine.rebuild();
      },
  ),
  close: tuple(anyClosedDay, anyIndex).map(([{ assets, fxs }, at]): DiaryChange => () => {
    const d = pickAt(engine.missingDays(), at);
    if (d)
      engine.closeDay(d, { BTC: assets?.['BTC']?.p, ETH: assets?.['ETH']?.p }, { src: 'auto', ...(fxs && { fxs }) });
  }),
  improve: tuple(integer({ min: 1, max: 50 }), boolean()).map(([p, final]): DiaryChange => () => {
    engine.improveCloses(engine.missingCloses().map(({ d, id }) => ({ d, id, p, final })));
  }),
  doubt: constantFrom('BTC', 'ETH').map((wrong): DiaryChange => () => {
    engine.doubtCloses((id) => id === wrong);
  }),
  doubtOldDays: constantFrom((): void => engine.doubtOldDays()),
  // This change adds prices and exchanger quotes that this device received on a day which another device has closed.
  seen: tuple(integer({ min: 1, max: 50 }), anyIndex).map(([p, at]): DiaryChange => (doc) => {
    const d = pickAt(doc.days, at)?.d;
    if (!d) return;
    doc.live ??= { d: getToday(), prices: {}, ts: 0, fx: null, btcPx: null, fxs: null };
    doc.live.ended = { [d]: { BTC: p, ETH: p } };
    doc.settings.heard = { [d]: { RUB: { rate: 90 + p, buy: 89 + p } } };
    engine.offerSeen();
  }),
  midnight: integer({ min: 1, max: 2 }).map((days): DiaryChange => () => {
    vi.setSystemTime(Date.now() + days * DAY);
    // The app's live loop rebuilds the diary under the same conditions.
    if (engine.stakesStale() || engine.closedTooEarly()) engine.rebuild();
  }),
  quotes: integer({ min: 0, max: 50 }).map((p): DiaryChange => () => {
    QZ.app = { prices: createTestPrices(p) } as unknown as typeof QZ.app;
    const prices = QZ.app?.prices ?? {};
    engine.trackLive(engine.liveView(prices), prices);
  }),
  rate: option(integer({ min: 1, max: 500 })).map((value): DiaryChange => () => {
    engine.setFxLive('KZT', 'cb', { value: value ?? 0 });
  }),
  ownRate: integer({ min: 1, max: 500 }).map((manual): DiaryChange => () => {
    engine.setFiatCfg('RUB', { manual });
  }),
  ownPrice: tuple(constantFrom('BTC', 'ETH'), option(integer({ min: 1, max: 50 }))).map(
    ([id, avg]): DiaryChange =>
      () => {
        engine.setEntryPrice(id, avg);
      },
  ),
  stake: tuple(anyDay, constantFrom(...ASSET_IDS)).map(([start, asset]): DiaryChange => () => {
    engine.saveStake({ asset, qty: 10, start, apr: 36.5, term: 0, payout: 'D' });
  }),
  unstake: anyIndex.map((at): DiaryChange => ({ stakes }) => {
    const old = pickAt(stakes, at);
    if (old) engine.removeStake(old.id);
  }),
  report: tuple(anyDay, boolean()).map(([d, counted]): DiaryChange => () => {
    const assets = { USDT: { p: 1, q: 300.3 }, BTC: { p: 20.2, q: 3.1 } };
    if (d < '2024-03-05')
      engine.applyImport({ days: [{ d, usd: 450, pnl: 3, fx: 95, ...(counted && { assets }) }], assets: [] });
  }),
  reopened: boolean().map((): DiaryChange => (doc) => {
    engine.set(structuredClone(doc));
  }),
} as const;

/**
 * Adds a trade and a closed day for each of the hundred days up to 27 February 2024, before the random history begins.
 * The diary is then long enough for calculations that store checkpoints.
 */
function addOldHistory(doc: Diary): void {
  const days = Array.from({ length: 100 }, (_, i) => addDays('2023-11-20', i));
  doc.ops.push(
    ...days.map((d, i): Operation => {
      const trade = { asset: i % 3 ? 'BTC' : 'ETH', qty: 1 + i / 7, price: 3 + i / 9, fund: i % 5 ? 'USDT' : 'ext' };
      return { id: `old${i}`, d, t: getMomentAtTimeOfDay(d) + i, type: i % 4 ? 'buy' : 'sell', ...trade };
    }),
  );
  doc.days.push(...days.map((d, i) => createClosedDay(d, { BTC: 3 + i / 11 }, { fx: 90 + i / 3 })));
}

export const anyNewOperation: Arbitrary<DiaryChange> = CHANGE_GENERATORS.add;
export const anyDiaryChange: Arbitrary<DiaryChange> = constantFrom(
  ...Object.values(CHANGE_GENERATORS),
  CHANGE_GENERATORS.add,
  CHANGE_GENERATORS.add,
  CHANGE_GENERATORS.edit,
  CHANGE_GENERATORS.remove,
).chain((one) => one);

/** Generates random diaries. About half of them have a hundred additional days before March 2024. */
export const anyDiary: Arbitrary<Diary> = tuple(anyHistory, boolean()).map(([doc, long]) => {
  if (long) addOldHistory(doc);
  return doc;
});

/** Opens a copy of a diary at noon of `TODAY`. The test must use fake timers. */
export function openDiaryOnToday(doc: Diary): Diary {
  vi.setSystemTime(new Date(`${TODAY}T12:00:00`));
  QZ.app = { prices: createTestPrices(1) } as unknown as typeof QZ.app;
  return engine.set(structuredClone(doc));
}
