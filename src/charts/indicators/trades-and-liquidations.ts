/** Loads large trades and liquidations for a chart and assigns them to its candles. */
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, SECOND } from '../../foundation/time/durations';
import { chartEvents, type EventOptions, type LoadedEvents } from '../../market/chartEvents';
import { combineTradesToBubbles, combineLiquidationsToDots } from '../../market/events/events-by-candle';
import { type EventSeries, createEmptyEventSeries } from '../../market/events/events';
import { countPointsBefore } from '../model/points';
import type { Candle } from '../model/types';
import { getStudyParams } from './study-params';
import type { EventStudyId, StudyEventRequest, ChartStudyState, UpdatableStudyValues, StudyValuesOf } from './types';

const TRADES_REFRESH_INTERVAL = 12 * SECOND;
const LIQUIDATIONS_REFRESH_INTERVAL = 30 * SECOND;

function getCandleLength({ chart }: ChartStudyState): number {
  return chart.data?.tfMs || DAY;
}

function getEventOptions(studyState: ChartStudyState, visibleStudies: readonly string[]): EventOptions {
  const options: EventOptions = {};
  if (visibleStudies.includes('bigtrades')) options.bigtrades = { min: getStudyParams('bigtrades').min };
  if (visibleStudies.includes('liqmap')) {
    const { min, scope } = getStudyParams('liqmap');
    const exchange = studyState.chart.data?.exchange;
    options.liquidations = {
      min,
      tf: Math.min(getCandleLength(studyState), DAY),
      ...(scope === 'venue' ? { scope, ...(exchange && { ex: exchange }) } : { scope: 'all' }),
    };
  }
  return options;
}

function createUnavailableEvents(options: EventOptions): LoadedEvents {
  const unavailable = { ...createEmptyEventSeries('unavailable'), message: T('Источник данных недоступен') };
  return Object.fromEntries(Object.keys(options).map((name) => [name, unavailable]));
}

function setTradesAndLiquidations(studyState: ChartStudyState, { bigtrades, liquidations }: LoadedEvents): void {
  studyState.eventData = { ...(bigtrades && { bigtrades }), ...(liquidations && { liqmap: liquidations }) };
  studyState.eventVersion += 1;
}

/**
 * Loads the large trades and liquidations that the visible indicators show. New ones are requested at most once per
 * refresh interval. Older history, and the data for changed indicator settings, are requested immediately. Called while
 * a chart is painted, so that charts outside the screen load nothing.
 */
export function loadTradesAndLiquidations(
  studyState: ChartStudyState,
  points: readonly Candle[],
  visibleStudies: readonly string[],
): void {
  const [first, last] = [points[0], points.at(-1)];
  const options = getEventOptions(studyState, visibleStudies);
  if (!first || !last || !(options.bigtrades || options.liquidations)) return;

  const sig = `${studyState.key}:${JSON.stringify(options)}`;
  const current = studyState.eventRequest;
  if (current?.sig === sig) {
    const isRecent = !isOlderThan(
      current.at,
      options.bigtrades ? TRADES_REFRESH_INTERVAL : LIQUIDATIONS_REFRESH_INTERVAL,
    );
    if (first.t >= current.from && (current.pending || isRecent)) return;
  } else if (current) setTradesAndLiquidations(studyState, {});

  const request: StudyEventRequest = { sig, from: first.t, at: Date.now(), pending: true };
  studyState.eventRequest = request;
  const showEvents = (events: LoadedEvents): void => {
    if (studyState.eventRequest !== request || studyState.chart.dead) return;
    request.pending = false;
    setTradesAndLiquidations(studyState, events);
    studyState.chart.render();
  };
  void chartEvents
    .load(
      studyState.key,
      first.t,
      studyState.chart.data?.playback?.until ?? last.t + getCandleLength(studyState),
      options,
    )
    .then(showEvents, () => showEvents(createUnavailableEvents(options)));
}

/**
 * Creates the values of an indicator that shows large trades or liquidations. An update recomputes only the values of
 * the last candle and of new candles.
 */
export function createTradeOrLiquidationValues(
  studyState: ChartStudyState,
  id: EventStudyId,
  points: readonly Candle[],
): UpdatableStudyValues {
  const { min } = getStudyParams(id);
  const events = studyState.eventData[id]?.events.filter(({ usd }) => usd >= min) ?? [];
  const length = getCandleLength(studyState);

  const createUpdate =
    <Cell>(at: Cell[], bucket: (series: EventSeries, candles: Candle[]) => Cell[]) =>
    (): void => {
      const from = Math.max(0, at.length - 1);
      const candles = points.slice(from);
      const since = candles[0]?.t ?? Infinity;
      const knownCount = countPointsBefore(events, studyState.chart.data?.playback?.forming ?? Infinity);
      const series = {
        ...createEmptyEventSeries('unavailable'),
        events: events.slice(countPointsBefore(events, since), knownCount),
      };
      bucket(series, candles).forEach((cell, index) => (at[from + index] = cell));
    };

  if (id === 'liqmap') {
    const value: StudyValuesOf<'dots'> = { form: 'dots', at: [] };
    return {
      value,
      update: createUpdate(value.at, (series, candles) => combineLiquidationsToDots(series, candles, length)),
    };
  }
  const value: StudyValuesOf<'bubbles'> = { form: 'bubbles', at: [] };
  return {
    value,
    update: createUpdate(value.at, (series, candles) => combineTradesToBubbles(series, candles, length).at),
  };
}
