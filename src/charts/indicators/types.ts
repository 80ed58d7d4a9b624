/** The values of indicators, and the state that they have on one chart. */
import type { TradeBubbles, LiquidationDots } from '../../market/events/events-by-candle';
import type { EventSeries } from '../../market/events/events';
import type { Candle, Chart, ChartLayout, ValueRange } from '../model/types';
import type { BollingerBands } from './maths/averages';
import type { LiquidationLevels } from './maths/liquidation-levels';
import type { Macd, Stochastic } from './maths/oscillators';
import type { ValueColumn } from './maths/formula-table';
import type { VolumeColumns } from './maths/volumes';

/**
 * The values of an indicator. `main` is the series whose value is shown next to the indicator's name and on the scale.
 * Heat maps, dots and bubbles have no such series.
 */
export type StudyValues =
  | { form: 'line'; main: ValueColumn }
  | ({ form: 'band'; main: ValueColumn } & BollingerBands)
  | { form: 'rsi'; main: ValueColumn; ma: ValueColumn | null }
  | ({ form: 'macd'; main: ValueColumn } & Macd)
  | ({ form: 'stoch'; main: ValueColumn } & Stochastic)
  | ({ form: 'volume'; main: ValueColumn } & VolumeColumns)
  | { form: 'heat'; main?: never; heat: LiquidationLevels }
  | { form: 'dots'; main?: never; at: (LiquidationDots | null)[] }
  | { form: 'bubbles'; main?: never; at: TradeBubbles['at'] };

export type StudyValuesOf<Form extends StudyValues['form']> = Extract<StudyValues, { form: Form }>;

/**
 * The values of an indicator, together with a function that updates them when the last candle changes or candles are
 * added.
 */
export interface UpdatableStudyValues {
  value: StudyValues;
  /** Updates the values after the last candle has changed or new candles were added. */
  update(): void;
}

export interface StudyValueCache {
  pts: readonly Candle[];
  /** The inputs from which the values were computed, as text. If this text changes, all values are computed again. */
  sig: string;
  /**
   * The number of candles, the newest candle, and the open time of a replay's incomplete candle at the previous update,
   * as text. The indicators' values are updated only if this text has changed since.
   */
  end: string;
  length: number;
  updatableValues: UpdatableStudyValues[];
  /** The values of the visible indicators by indicator id, in the order of painting. */
  v: Map<string, StudyValues>;
}

export type EventStudyId = 'bigtrades' | 'liqmap';

export interface StudyEventRequest {
  /** The instrument and the options for which large trades or liquidations were requested, as text. */
  sig: string;
  from: number;
  at: number;
  pending: boolean;
}

/** A horizontal band of the canvas, which is as wide as the plot. */
export interface HorizontalBand {
  top: number;
  height: number;
}

/**
 * The state that the indicators keep on one chart. The chart's plugin for indicators and drawings implements this
 * interface.
 */
export interface ChartStudyState {
  readonly chart: Chart;
  /** The key of the chart's instrument, under which the diary stores its drawings and the heights of its panes. */
  readonly key: string;
  cache: StudyValueCache | null;
  eventData: Partial<Record<EventStudyId, EventSeries>>;
  eventVersion: number;
  eventRequest: StudyEventRequest | null;
  /** The scale of each pane in the last frame, by indicator id. */
  paneScales: Map<string, ValueRange & HorizontalBand>;
}

/** What is needed to paint indicators on the candles from `i0` to `i1`. */
export interface StudyFrame {
  ctx: CanvasRenderingContext2D;
  layout: ChartLayout;
  points: readonly Candle[];
  i0: number;
  i1: number;
}
