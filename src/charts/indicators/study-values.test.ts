import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { HOUR } from '../../foundation/time/durations';
import { chartEvents, type LoadedEvents } from '../../market/chartEvents';
import { type EventSeries, createEmptyEventSeries } from '../../market/events/events';
import type { Candle } from '../model/types';
import { STUDIES } from './catalogue';
import { createStudyHost, openTestDiary, createRandomCandles } from './fixture';
import { setStudyParams } from './study-params';
import { getVisibleStudyValues } from './study-values';

const ALL = STUDIES.map(({ id }) => id);
const EXPONENTIAL = {
  rsi: { ma: true, maType: 'ema' },
  bb: { maType: 'ema', source: 'hlc3' },
  volume: { maType: 'ema' },
};

function eventsAt(candles: readonly Candle[]): EventSeries {
  const events = candles.map(({ t, h }) => ({
    id: `${t}`,
    t: t + 1000,
    side: 'sell' as const,
    price: h * 1.001,
    usd: 200_000,
    ex: 'okx',
    sym: '',
  }));
  return { ...createEmptyEventSeries('unavailable'), state: 'partial', events };
}

/** The requests for events, each with the functions that settle it. */
let asked: { answer(events: LoadedEvents): void; fail(): void }[];

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  vi.spyOn(chartEvents, 'load').mockImplementation(() => new Promise((answer, fail) => asked.push({ answer, fail })));
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.cond;
});

/** Returns how often one price update reads from a list of `length` candles. */
function looksOfOneTick(length: number): number {
  let looks = 0;
  const candles = createRandomCandles(length);
  const points = new Proxy(candles, { get: (list, key) => (looks++, Reflect.get(list, key)) });
  const studyState = createStudyHost();
  getVisibleStudyValues(studyState, points);
  Object.assign(candles.at(-1) ?? {}, { c: 1 });
  looks = 0;
  getVisibleStudyValues(studyState, points);
  return looks;
}

describe('a price update', () => {
  it.each([{}, EXPONENTIAL])(
    'gives every indicator the same values as a complete computation (%j)',
    (chartStudyParams) => {
      openTestDiary({ chartStudies: ALL, chartStudyParams });
      const coming = createRandomCandles(230);
      const eventData = { bigtrades: eventsAt(coming), liqmap: eventsAt(coming) };
      const points = coming.splice(0, 3);
      const studyState = { ...createStudyHost(), eventData };
      for (const [index, candle] of coming.entries()) {
        points.push({ ...candle, h: candle.h * 2, c: candle.c * 2, v: null });
        // The values aren't computed after every change, because some candles begin and close between two frames.
        if (index % 3 > 0) getVisibleStudyValues(studyState, points);
        points[points.length - 1] = candle;
        if (index % 2 > 0) getVisibleStudyValues(studyState, points);
      }
      expect([...getVisibleStudyValues(studyState, points).keys()]).toEqual(ALL);
      expect(getVisibleStudyValues(studyState, points)).toEqual(
        getVisibleStudyValues({ ...createStudyHost(), eventData }, points),
      );
    },
  );

  it('reads the same number of candles whatever the length of the history', () => {
    openTestDiary({ chartStudies: ALL, chartStudyParams: EXPONENTIAL });
    expect(looksOfOneTick(20_000)).toBe(looksOfOneTick(1000));
  });
});

it('indicator values follow changed parameters and removed candles, without indicators that the server owner disabled', () => {
  openTestDiary({ chartStudies: ['sma20', 'liqheat'] });
  const studyState = createStudyHost();
  const points = createRandomCandles(30);
  const firstKnown = (): number | undefined =>
    getVisibleStudyValues(studyState, points)
      .get('sma20')
      ?.main?.findIndex((value) => value !== null);
  expect(firstKnown()).toBe(19);
  setStudyParams('sma20', { period: 5 });
  expect(firstKnown()).toBe(4);
  points.splice(0, 2);
  expect(getVisibleStudyValues(studyState, points)).toEqual(getVisibleStudyValues(createStudyHost(), points));
  QZ.cond = { feature: (id: string) => ({ visible: id !== 'ind-liqheat' }) } as NonNullable<typeof QZ.cond>;
  expect([...getVisibleStudyValues(studyState, points).keys()]).toEqual(['sma20']);
});

describe('big trades and liquidations', () => {
  it.each([
    ['bigtrades', 12_000],
    ['liqmap', 30_000],
  ] as const)('%s are kept when new candles arrive, and are requested again after %i ms', async (id, every) => {
    openTestDiary({ chartStudies: [id] });
    const studyState = createStudyHost();
    const coming = createRandomCandles(12);
    const points = coming.splice(0, 10);
    getVisibleStudyValues(studyState, points);
    points.push(...coming.splice(0, 1));
    getVisibleStudyValues(studyState, points);
    asked[0]?.answer({ bigtrades: eventsAt(points), liquidations: eventsAt(points) });
    await vi.advanceTimersByTimeAsync(every - 1);
    points.push(...coming);
    expect(getVisibleStudyValues(studyState, points).get(id)).toMatchObject({
      at: [...Array(11).fill(expect.anything()), null],
    });
    expect(asked).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    getVisibleStudyValues(studyState, points);
    expect(asked).toHaveLength(2);
    expect(studyState.eventData[id]?.events).toHaveLength(11);
  });

  it.each(['bigtrades', 'liqmap'])('%s of a replayed candle appear only when the candle has ended', async (id) => {
    openTestDiary({ chartStudies: [id] });
    const points = createRandomCandles(3);
    const playback = { forming: points[2]?.t ?? null, until: Date.UTC(2026, 1, 1) };
    const studyState = createStudyHost({ data: { tfMs: HOUR, playback } });
    getVisibleStudyValues(studyState, points);
    expect(vi.mocked(chartEvents.load).mock.lastCall?.[2]).toBe(playback.until);
    asked[0]?.answer({ bigtrades: eventsAt(points), liquidations: eventsAt(points) });
    await vi.advanceTimersByTimeAsync(0);
    expect(getVisibleStudyValues(studyState, points).get(id)).toMatchObject({
      at: [expect.anything(), expect.anything(), null],
    });
    playback.forming = null;
    expect(getVisibleStudyValues(studyState, points).get(id)).toMatchObject({ at: Array(3).fill(expect.anything()) });
  });

  it('are requested at once for older history, cleared when their options change, and ignored if they arrive too late', async () => {
    openTestDiary({ chartStudies: ['bigtrades'] });
    const studyState = createStudyHost();
    const points = createRandomCandles(10);
    getVisibleStudyValues(studyState, points.slice(5));
    asked[0]?.answer({ bigtrades: eventsAt(points) });
    await vi.advanceTimersByTimeAsync(0);
    getVisibleStudyValues(studyState, points);
    expect(chartEvents.load).toHaveBeenLastCalledWith(studyState.key, points[0]?.t, Number(points[9]?.t) + HOUR, {
      bigtrades: { min: 100_000 },
    });
    expect(studyState.eventData.bigtrades).toBeDefined();

    setStudyParams('bigtrades', { min: 5 });
    getVisibleStudyValues(studyState, points);
    asked[1]?.answer({ bigtrades: eventsAt(points) });
    await vi.advanceTimersByTimeAsync(0);
    expect(studyState.eventData).toEqual({});
    asked[2]?.fail();
    await vi.advanceTimersByTimeAsync(0);
    expect(studyState.eventData).toMatchObject({ bigtrades: { state: 'unavailable', events: [] } });
  });
});
