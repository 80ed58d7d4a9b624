/**
 * Computes and caches the values of a chart's indicators. They are needed several times per frame, and only what has
 * changed is computed again.
 */
import { readSettingsRecord } from '../model/chart-settings';
import type { Candle } from '../model/types';
import { createStudyValue } from './create-study-value';
import { loadStudyEvents, createEventStudyValue } from './study-events';
import { cachePerFrame } from './frame-cache';
import type { ValueColumn } from './maths/column-calculator';
import { getVisibleStudies } from './enabled-studies';
import type { StudyHost, StudyValue, StudyValueCache } from './types';

function createValueCache(
  host: StudyHost,
  pts: readonly Candle[],
  visibleStudies: readonly string[],
  sig: string,
): StudyValueCache {
  const cache: StudyValueCache = { pts, sig, end: '', length: 0, updatableValues: [], v: new Map() };
  for (const id of visibleStudies) {
    const tracked =
      id === 'bigtrades' || id === 'liqmap' ? createEventStudyValue(host, id, pts) : createStudyValue(id, pts);
    if (!tracked) continue;
    cache.updatableValues.push(tracked);
    cache.v.set(id, tracked.value);
  }
  return cache;
}

/**
 * Returns the values by indicator id, in the order of painting. The list of candles may grow and its last candle may
 * change; any other change needs a new list.
 */
export function getStudyValues(host: StudyHost, points: readonly Candle[]): ReadonlyMap<string, StudyValue> {
  const visibleStudies = getVisibleStudies(host.key);
  loadStudyEvents(host, points, visibleStudies);
  const patches = cachePerFrame('patches', () => JSON.stringify(readSettingsRecord('chartStudyParams')));
  const sig = [points[0]?.t, visibleStudies, patches, host.eventVersion].join('|');
  let { cache } = host;
  if (cache?.pts !== points || cache.sig !== sig || cache.length > points.length)
    cache = host.cache = createValueCache(host, points, visibleStudies, sig);

  const last = points.at(-1);
  const forming = host.chart.data?.playback?.forming;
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
