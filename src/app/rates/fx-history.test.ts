import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../diary/fixture';
import { DAYS_AWAY_WITHOUT_QUOTE } from '../../diary/days/merge-day-records';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { diaryForStorage } from '../../diary/portfolios/for-storage';
import { setCachedRegistry } from '../../diary/registry/portfolio-registry';
import type { DayRecord, Diary } from '../../diary/types';
import { createTestNotes } from '../../foundation/storage/tab/notes-fixture';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { yahoo } from '../../market/shares/yahoo';
import { backfillExchangeRates } from './fx-history';

const source = vi.hoisted(() => ({ isSilent: false, slow: '', asked: 0, beside: 0, isHeard: false }));
vi.mock('./past-rates', () => ({
  createCheckForMoreReliableRate: (code: string) => (day: DayRecord) =>
    source.isHeard && day.fxAway?.[code] === DAYS_AWAY_WITHOUT_QUOTE,
  isAwaitingExchangerQuotes: () => false,
  fetchPastExchangeRates: async (code: string, days: readonly string[]) => {
    source.asked++;
    if (code === source.slow) await new Promise(() => {});
    return new Map(
      source.isSilent
        ? []
        : days.map((day) => [
            day,
            source.beside ? { rate: source.beside, away: DAYS_AWAY_WITHOUT_QUOTE } : { rate: 81.5, away: 0 },
          ]),
    );
  },
}));
vi.mock('../save', () => ({ saveDiaryLater: vi.fn<() => void>() }));

test('exchange rates that arrive late are stored, also when they are the first change after a start', async () => {
  const files = new Map<string, string>();
  const file = JSON.stringify(
    createDiary({
      ops: [createOperation('2026-03-02', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [createClosedDay('2026-03-02', {}, { fx: null })],
    }),
  );
  const start = () => {
    const [doc, notes] = [JSON.parse(file) as Diary, createTestNotes(files, diaryForStorage)];
    notes.applyNotesOnLoad(doc);
    return { doc, notes };
  };
  const { doc, notes } = start();
  engine.set(doc);
  expect(await backfillExchangeRates(true)).toBeGreaterThan(0);
  notes.recordChanges(requireOpenDiary());
  expect(start().doc.days).toMatchObject([{ fx: 81.5 }]);
});

test('a currency that isn’t displayed gets exchange rates from the day on which an asset quoted in it was bought', async () => {
  const bought = createOperation('2026-03-03', 'buy', { asset: 'SAP', qty: 1, price: 100, fund: 'ext' });
  engine.set(
    createDiary({
      assets: [USDT, createCoin('SAP', { source: 'tv', tv: 'XETR:SAP', cur: 'EUR' })],
      ops: [createOperation('2026-03-02', 'deposit', { asset: 'USDT', qty: 1 }), bought],
      days: ['2026-03-02', '2026-03-03', '2026-03-04'].map((day) => createClosedDay(day, {})),
    }),
  );
  await backfillExchangeRates(true);
  expect(requireOpenDiary().days.map(({ fxs }) => fxs?.['EUR'])).toEqual([undefined, 81.5, 81.5]);
});

test('a data source that didn’t respond is asked again after a minute', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  engine.set(
    createDiary({
      ops: [createOperation('2026-03-05', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [createClosedDay('2026-03-05', {}, { fx: null })],
    }),
  );
  source.isSilent = true;
  expect(await backfillExchangeRates()).toBe(0);
  source.isSilent = false;
  expect(await backfillExchangeRates()).toBe(0);
  vi.advanceTimersByTime(61_000);
  expect(await backfillExchangeRates()).toBe(1);
});

test('no second request is sent while the first one is still running', async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    source.slow = '';
  });
  const deposit = createOperation('2026-03-07', 'deposit', { asset: 'USDT', qty: 1 });
  engine.set(createDiary({ ops: [deposit], days: [createClosedDay('2026-03-07', {}, { fx: null })] }));
  Object.assign(source, { slow: 'RUB', asked: 0 });
  void backfillExchangeRates();
  vi.advanceTimersByTime(14_000);
  expect([await backfillExchangeRates(), source.asked]).toEqual([0, 1]);
});

test('a day shows an exchange rate as soon as it arrives, even if another currency’s data source doesn’t respond', async () => {
  engine.set(
    createDiary({
      settings: { ...createDiary({}).settings, curList: ['RUB', 'EUR'] },
      ops: [createOperation('2026-03-06', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [createClosedDay('2026-03-05', {}, { fx: 80 }), createClosedDay('2026-03-06', {}, { fx: null })],
    }),
  );
  expect(engine.fiatCodes()).toContain('EUR');
  source.slow = 'EUR';
  void backfillExchangeRates(true);
  await vi.waitFor(() => expect(requireOpenDiary().days.at(-1)?.fx).toBe(81.5));
  expect(engine.view('2026-03-06')?.fx).toBe(81.5);
});

const bought = (d: string) => createOperation(d, 'buy', { asset: 'ETH', qty: 1, price: 100, fund: 'ext' });
const known = () => requireOpenDiary().settings.ratesBefore;
function moveTo(d: string): void {
  for (const first of requireOpenDiary().ops.slice(0, 1)) engine.updateOp({ ...first, d });
}

describe('the exchange rate of an operation before the first closed day', () => {
  beforeEach(() => {
    vi.useFakeTimers({ now: new Date('2026-03-10T12:00') });
    onTestFinished(() => void vi.useRealTimers());
    Object.assign(source, { isSilent: false, slow: '', asked: 0, beside: 0, isHeard: false });
    const day = { t: Date.parse('2021-09-10'), o: 1, h: 1, l: 1, c: 50_000, v: 1 };
    vi.spyOn(ex, 'klinesRange').mockResolvedValue([day]);
    vi.spyOn(yahoo, 'history').mockRejectedValue(new Error('silent'));
    engine.set(
      createDiary({
        // The day of the last operation will still be closed and gets its exchange rates then, so the tests expect none
        // for it here.
        ops: ['2021-09-10', '2023-01-05', '2026-03-01'].map(bought),
        days: [createClosedDay('2026-03-09', { ETH: 100 })],
      }),
    );
  });

  test('is requested once, also in bitcoin and in a currency that is chosen later', async () => {
    await backfillExchangeRates();
    const both = { RUB: { rate: 81.5 }, BTC: { rate: 1 / 50_000 } };
    expect(known()).toEqual({ '2021-09-10': both, '2023-01-05': { RUB: both.RUB } });
    expect(source.asked).toBe(1);
    await backfillExchangeRates();
    expect(source.asked).toBe(1);
    requireOpenDiary().settings.curList.push('KZT');
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toEqual({ RUB: both.RUB, KZT: both.RUB });
  });

  test('is requested for each day on which something was paid, and only in the chosen currencies', async () => {
    const doc = requireOpenDiary();
    doc.assets.push(createCoin('SAP', { source: 'tv', tv: 'XETR:SAP', cur: 'EUR' }));
    doc.ops.push(
      createOperation('2019-02-03', 'note', { note: 'a thought' }),
      createOperation('2020-01-02', 'buy', { asset: 'SAP', qty: 1 }),
    );
    // A stake's reward in dollars counts as a payment, but a reward in coins doesn't.
    const stake = { qty: 1000, apr: 10, term: 0, payout: 'M', ended: '2022-04-10' };
    doc.stakes.push(
      { ...stake, id: 'one', asset: 'USDT', start: '2022-02-05' },
      { ...stake, id: 'two', asset: 'ETH', start: '2022-02-07' },
    );
    engine.rebuild();
    await backfillExchangeRates();
    const days = ['2020-01-02', '2021-09-10', '2022-03-05', '2022-04-05', '2022-04-10', '2023-01-05'];
    expect(Object.keys(known() ?? {}).toSorted()).toEqual(days);
    expect(known()?.['2020-01-02']).toEqual({ RUB: { rate: 81.5 } });
  });

  test('is requested in bitcoin also for days before exchanges have prices, but not before any data source has them', async () => {
    const asked = vi.spyOn(yahoo, 'history').mockResolvedValue([
      [Date.parse('2016-05-02'), 1, 1, 1, 400, 1],
      [Date.parse('2021-09-10'), 1, 1, 1, 7, 1],
    ]);
    requireOpenDiary().ops.push(bought('2016-05-02'), bought('2012-05-02'));
    engine.rebuild();
    await backfillExchangeRates();
    const bitcoins = ['2012-05-02', '2016-05-02', '2021-09-10'].map((d) => known()?.[d]?.['BTC']?.rate);
    expect(bitcoins).toEqual([undefined, 1 / 400, 1 / 50_000]);
    expect(asked.mock.lastCall).toEqual(['BTC-USD', '1D', Date.parse('2016-05-02'), Date.parse('2023-01-06')]);
  });

  test('isn’t a manual rate that was entered later, and is requested once an automatic source is chosen again', async () => {
    engine.setFiatCfg('RUB', { src: 'manual', manual: 970 });
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toBeUndefined();
    engine.setFiatCfg('RUB', { src: 'cbr' });
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toEqual({ RUB: { rate: 81.5 } });
  });

  test('is requested again if its portfolio was closed before the response arrived', async () => {
    const doc = requireOpenDiary();
    const answer = backfillExchangeRates();
    engine.set(createDiary({}));
    await answer;
    engine.set(doc);
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toEqual({ RUB: { rate: 81.5 } });
  });

  test('stays unknown while no data source returns it, and is requested again', async () => {
    source.isSilent = true;
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toBeUndefined();
    source.isSilent = false;
    vi.advanceTimersByTime(MINUTE);
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toEqual({ RUB: { rate: 81.5 } });
  });

  test('is replaced once exchanger quotes make a more reliable one possible, as that of a closed day is', async () => {
    source.beside = 80;
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']?.['RUB']?.rate).toBe(80);
    Object.assign(source, { beside: 0, isHeard: true });
    await backfillExchangeRates();
    expect(known()?.['2023-01-05']).toEqual({ RUB: { rate: 81.5 } });
  });

  test('is removed with its operation, unless another portfolio may have an operation on that day', async () => {
    await backfillExchangeRates();
    moveTo('2022-02-02');
    await backfillExchangeRates();
    expect(Object.keys(known() ?? {})).toEqual(['2023-01-05', '2022-02-02']);
    setCachedRegistry({ v: 1, current: 'main', list: ['main', 'other'].map((id) => ({ id, name: id, created: 0 })) });
    onTestFinished(() => setCachedRegistry(null));
    moveTo('2022-02-03');
    await backfillExchangeRates();
    expect(Object.keys(known() ?? {})).toEqual(['2023-01-05', '2022-02-02', '2022-02-03']);
  });
});
