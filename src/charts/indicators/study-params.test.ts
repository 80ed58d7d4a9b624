import { describe, expect, it, vi } from 'vitest';
import { openTestDiary } from './fixture';
import { startPaintFrameCache } from './frame-cache';
import { convertToHexColor } from './study-palette';
import { resetStudyPalette, setStudyParams, getStudyName, getStudyParams } from './study-params';
import {
  getVisibleStudies,
  listHiddenStudies,
  setStudyHidden,
  storeEnabledStudies,
  listEnabledStudies,
  setStudyEnabled,
} from './enabled-studies';

describe('stored indicator parameters', () => {
  it.each([
    ['sma20', { period: 12.5, width: 5, source: 'constructor' }, { period: 20, width: 1.6, source: 'close' }, 'SMA 20'],
    ['bb', { mult: 2.5, period: '30', fill: 0 }, { fill: true }, 'Bollinger 30, 2.5'],
    ['rsi', { lower: 80, upper: 70, ma: true, maPeriod: 9 }, { lower: 30, upper: 70 }, 'RSI 14 · SMA 9'],
    ['stoch', { lower: 80, color: 'red' }, { lower: 20, upper: 80, color: '#3D8BFF' }, 'Stochastic 14, 3'],
    ['macd', { fast: 26, signal: 5, color: '#abc' }, { color: '#AABBCC' }, 'MACD 12, 26, 5'],
    ['volume', { maType: 'ema' }, { height: 22 }, 'Volume · EMA 20'],
    ['bigtrades', { min: null }, { min: 100_000 }, 'Big Trades'],
    ['atr', 'damaged', { period: 14 }, 'ATR 14'],
  ])('of %s: invalid values in %j are replaced by defaults', (id, patch, read, name) => {
    openTestDiary({ chartStudyParams: { [id]: patch } });
    expect(getStudyParams(id)).toMatchObject(read);
    expect(getStudyName(id)).toBe(name);
  });

  it.each([
    [{ fast: 30 }, { signal: 5, hist: false, color: '#112233' }],
    [
      { slow: 26, hist: 'no', source: 'close', foreign: 1 },
      { slow: 26, signal: 5, hist: false, color: '#112233' },
    ],
    [
      { signal: 0, hist: true, color: null, upColor: 'rgb(47, 128, 300)', width: 2 },
      { upColor: '#2F80FF', width: 2 },
    ],
    [{}, undefined],
  ])('are checked when they are changed by %j', (change, stored) => {
    const { settings } = openTestDiary({ chartStudyParams: { macd: { signal: 5, hist: false, color: '#112233' } } });
    setStudyParams('macd', change);
    expect(settings.chartStudyParams).toEqual({ macd: stored });
  });

  it('keep all values except the colours when the colours are reset', () => {
    openTestDiary({ chartStudyParams: { rsi: { period: 7, color: '#112233' } } });
    startPaintFrameCache();
    expect(getStudyParams('rsi').color).toBe('#112233');
    resetStudyPalette('rsi');
    expect(getStudyParams('rsi')).toMatchObject({ period: 7, color: '#5AA2FF' });
    expect(['rgba(47 128 255 / 0.5)', 'hsl(1, 2%, 3%)', '#12345'].map(convertToHexColor)).toEqual([
      '#2F80FF',
      null,
      null,
    ]);
  });

  it('are saved once after several quick changes', () => {
    vi.useFakeTimers();
    const { saves } = openTestDiary();
    for (const period of [5, 6, 7]) {
      setStudyParams('atr', { period }, true);
      vi.advanceTimersByTime(599);
    }
    expect(saves).not.toHaveBeenCalled();
    vi.runAllTimers();
    expect(saves).toHaveBeenCalledOnce();
    vi.useRealTimers();
  });
});

it('only enabled indicators that are not hidden are drawn; one that is enabled again comes last and is visible', () => {
  const { settings } = openTestDiary({ chartStudies: 'damaged' });
  expect(listEnabledStudies()).toEqual([]);
  storeEnabledStudies(['rsi', 'rsi', 'constructor', 'macd']);
  setStudyHidden('rsi', true);
  expect([listEnabledStudies(), getVisibleStudies('tv:X')]).toEqual([['rsi', 'macd'], ['macd']]);
  setStudyEnabled('rsi', false);
  setStudyEnabled('rsi', true);
  expect([listHiddenStudies(), getVisibleStudies('tv:X')]).toEqual([[], ['macd', 'rsi']]);
  settings.chartKit = { hideStudies: true };
  expect(getVisibleStudies('tv:X')).toEqual([]);
});
