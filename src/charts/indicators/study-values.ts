/**
 * Computes and caches the values of a chart's indicators. They are needed several times per frame, and only what has
 * changed is computed again.
 */
import { readNestedSettings } from '../model/chart-settings';
import type { Candle } from '../model/types';
import { createStudyValues } from './create-study-values';
import { loadTradesAndLiquidations, createTradeOrLiquidationValues } from './trades-and-liquidations';
import { cachePerFrame } from './frame-cache';
import type { ValueColumn } from './maths/formula-table';
import { getVisibleStudies } from './enabled-studies';
import type { ChartStudyState, StudyValues, StudyValueCache } from './types';

function createValueCache(
  studyState: ChartStudyState,
  pts: readonly Candle[],
  visibleStudies: readonly string[],
  sig: string,
): StudyValueCache {
  const cache: StudyValueCache = { pts, sig, end: '', length: 0, updatableValues: [], v: new Map() };
  for (const id of visibleStudies) {
    const tracked =
      id === 'bigtrades' || id === 'liqmap'
        ? createTradeOrLiquidationValues(studyState, id, pts)
        : createStudyValues(id, pts);
    if (!tracked) continue;
    cache.updatableValues.push(tracked);
    cache.v.set(id, tracked.value);
  }
  return cache;
}

/**
 * Returns the values of the visible indicators by indicator id, in the order of painting. Also requests large trades
 * and liquidations if an indicator shows them. The caller can add candles to the list and change its last candle, but
 * must pass a new list after any other change.
 */
export function getVisibleStudyValues(
  studyState: ChartStudyState,
  points: readonly Candle[],
): ReadonlyMap<string, StudyValues> {
  const visibleStudies = getVisibleStudies(studyState.key);
  loadTradesAndLiquidations(studyState, points, visibleStudies);
  const patches = cachePerFrame('patches', () => JSON.stringify(readNestedSettings('chartStudyParams')));
  const sig = [points[0]?.t, visibleStudies, patches, studyState.eventVersion].join('|');
  let { cache } = studyState;
  if (cache?.pts !== points || cache.sig !== sig || cache.length > points.length)
    cache = studyState.cache = createValueCache(studyState, points, visibleStudies, sig);

  const last = points.at(-1);
  const forming = studyState.chart.data?.playback?.forming;
  const end = [points.length, last?.t, last?.o, last?.h, last?.l, last?.c, last?.v, forming].join();
  if (cache.end !== end) {
    for (const tracked of cache.updatableValues) tracked.update();
    Object.assign(cache, { end, length: points.length });
  }
  return cache.v;
}

export function findLastValue(column: ValueColumn): number | null {
  return column.findLast((value) => value != null) ?? null;
}
