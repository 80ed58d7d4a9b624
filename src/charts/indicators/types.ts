/** What the indicators of one chart remember. How they are set lies in the settings, for all charts alike. */
import type { TradeBubbles, LiquidationDots } from '../../market/events/events-by-candle';
import type { EventSeries } from '../../market/events/events';
import type { Candle, Chart, ChartLayout, ValueRange } from '../model/types';
import type { BollingerBands } from './maths/averages';
import type { HeatLevels } from './maths/heat-levels';
import type { Macd, Stochastic } from './maths/oscillators';
import type { ValueColumn } from './maths/column-calculator';
import type { VolumeColumns } from './maths/volumes';

/** An indicator's values. `main` is the series that stands for it in its chip, its head and its tag on the scale. */
export type StudyValue =
  | { form: 'line'; main: ValueColumn }
  | ({ form: 'band'; main: ValueColumn } & BollingerBands)
  | { form: 'rsi'; main: ValueColumn; ma: ValueColumn | null }
  | ({ form: 'macd'; main: ValueColumn } & Macd)
  | ({ form: 'stoch'; main: ValueColumn } & Stochastic)
  | ({ form: 'volume'; main: ValueColumn } & VolumeColumns)
  | { form: 'heat'; main?: never; heat: HeatLevels }
  | { form: 'dots'; main?: never; at: (LiquidationDots | null)[] }
  | { form: 'bubbles'; main?: never; at: TradeBubbles['at'] };

export type StudyValueOf<Form extends StudyValue['form']> = Extract<StudyValue, { form: Form }>;

/** Values that follow one list of candles. */
export interface TrackedValues {
  value: StudyValue;
  /** The last candle has changed, or new ones follow it. */
  update(): void;
}

export interface ValueCache {
  pts: readonly Candle[];
  /** What the values were made for, and how the list ended when they were last brought up to date. */
  sig: string;
  end: string;
  length: number;
  tracked: TrackedValues[];
  /** By id, in the order of drawing. */
  v: Map<string, StudyValue>;
}

export type EventId = 'bigtrades' | 'liqmap';

export interface EventRequest {
  /** The instrument and the options. */
  sig: string;
  from: number;
  at: number;
  pending: boolean;
}

/** A stretch of the canvas's height. */
export interface VerticalBand {
  top: number;
  height: number;
}

export interface StudyHost {
  readonly chart: Chart;
  /** The instrument. */
  readonly key: string;
  cache: ValueCache | null;
  eventData: Partial<Record<EventId, EventSeries>>;
  eventVersion: number;
  eventRequest: EventRequest | null;
  /** The scale with which each pane was painted last. */
  paneScales: Map<string, ValueRange & VerticalBand>;
}

/** One frame's painting of the candles `i0` to `i1`. */
export interface StudyFrame {
  ctx: CanvasRenderingContext2D;
  layout: ChartLayout;
  points: readonly Candle[];
  i0: number;
  i1: number;
}
