// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { HOUR } from '../../foundation/time/durations';
import { startTestApp } from '../test-app-fixture';

/**
 * Without an offset the text is read as local time, so '06T09:00' is nine in the morning on 6
 * March wherever the test runs. The candle rows further down use UTC midnights instead.
 */
const at = (text: string): number => new Date(`2024-03-${text}`).getTime();
const SHARE = createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null });
/**
 * The new quantity is 50 because 5 shares are split into ten each. The time 00:00 places the
 * operation at the very start of its day.
 */
const putIn = (d: string) => createOperation(d, 'adjust', { asset: 'AAPL', value: 50, times: 10, time: '00:00' });

beforeEach(() => void vi.useFakeTimers({ now: at('05T09:00') }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Creates a diary with five shares at 200 dollars each, before each of them is split into ten on 6 March. */
function holding() {
  const bought = createOperation('2024-03-04', 'deposit', { asset: 'AAPL', qty: 5, price: 200 });
  const doc = createDiary({ ops: [bought], days: [createClosedDay('2024-03-04', { AAPL: 200 })] });
  doc.assets = [{ ...SHARE }];
  Object.assign(doc.settings, { fxMode: 'cbr', curList: ['USD'] });
  return doc;
}

describe('a split causes no income on any day or at any hour after it was entered', () => {
  // After the title, each row gives the time when the quote falls to 20, the time when the split
  // is entered and, in the last row, a separate time when the archive receives it. Elsewhere the
  // archive is updated in the same step as the entry.
  it.each([
    ['the quote follows in the afternoon', '06T16:30', '06T09:00'],
    ['the quote was first', '06T11:00', '06T18:00'],
    ['the quote was first on the evening before', '05T19:00', '05T21:00'],
    ['the quote was first on the evening before, and the person a day later', '05T19:00', '06T12:00'],
    ['somebody puts it in only on the day after', '06T04:00', '07T10:00'],
    [
      'the market had closed in new units, and somebody counts his shares the day after',
      '06T04:00',
      '07T10:00',
      '07T00:00',
    ],
  ])('%s', async (_, quoted, entered, archived = entered) => {
    const doc = holding();
    const { app, engine, market, QZ } = await startTestApp(doc);
    const { candleArchive } = await import('../../market/archive/device-archive');
    const key = 'tv:NASDAQ:AAPL';
    const wrong: unknown[] = [];
    let [isPutIn, isArchived] = [false, false];
    // Steps fall on the half hour, from 09:30 on 5 March to 08:30 on 8 March. A change set for
    // 11:00 therefore first shows at 11:30.
    for (let now = at('05T09:30'); now < at('08T09:00'); now += HOUR) {
      vi.setSystemTime(now);
      market.sharePrice = now < at(quoted) ? 200 : 20;
      await app.tvTick();
      if (!isArchived && now >= at(archived)) {
        isArchived = true;
        // A day gets a candle once its following midnight has passed: at 09:30 on 6 March these
        // are days 4 and 5, at 00:30 on 7 March also day 6.
        const days = [4, 5, 6].filter((day) => at(`0${day + 1}T00:00`) <= now);
        // All prices in the archive are adjusted for the split, including those of the days before it.
        candleArchive.mergeRows(
          key,
          '1D',
          days.map((n) => [Date.UTC(2024, 2, n), 20, 20, 20, 20]),
        );
        Object.assign(candleArchive.getSeries(key, '1D'), { splits: [[Date.UTC(2024, 2, 6), 10]], sync: now });
        QZ.emit('candles');
      }
      if (!isPutIn && now >= at(entered)) {
        isPutIn = true;
        // With a separate archive time the operation is dated 7 March, the day of the count. In
        // the other rows it is dated 6 March, even if it is entered a day later.
        engine.addOp(putIn(archived === entered ? '2024-03-06' : '2024-03-07'));
        app.mapPrices();
      }
      await app.closeMissing();
      await app.fillDayPrices();
      app.refreshLive();
      const all = engine.allViews(app.live);
      // Both 5 × 200 and 50 × 20 make 1000, so a correct view shows that total and no gain. The
      // tolerance absorbs rounding.
      const isTrue = all.every(({ usd, pnl }) => Math.abs(usd - 1000) < 1e-6 && Math.abs(pnl ?? 0) < 1e-6);
      // Hours before the entry aren't judged, since 5 shares at the new quote of 20 would count as
      // 100. Collecting the failures shows every wrong hour in one run.
      if (isPutIn && !isTrue) wrong.push([new Date(now).toString().slice(8, 21), ...all.map(({ usd }) => usd)]);
    }
    expect(wrong).toEqual([]);
    expect(engine.views().map(({ d }) => d)).toEqual(['04', '05', '06', '07'].map((day) => `2024-03-${day}`));
  });
});
