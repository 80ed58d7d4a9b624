/** What the indicators of one chart remember. How they are set lies in the settings, for all charts alike. */
import type { Bubbles, Dots } from '../../market/events/buckets';
import type { EventSeries } from '../../market/events/events';
import type { Candle, Chart, Layout, Range } from '../model/types';
import type { Bands } from './maths/averages';
import type { HeatLevels } from './maths/heat-levels';
import type { Macd, Stochastic } from './maths/oscillators';
import type { Column } from './maths/table';
import type { Volumes } from './maths/volumes';

/** An indicator's values. `main` is the series that stands for it in its chip, its head and its tag on the scale. */
export type StudyValue =
  | { form: 'line'; main: Column }
  | ({ form: 'band'; main: Column } & Bands)
  | { form: 'rsi'; main: Column; ma: Column | null }
  | ({ form: 'macd'; main: Column } & Macd)
  | ({ form: 'stoch'; main: Column } & Stochastic)
  | ({ form: 'volume'; main: Column } & Volumes)
  | { form: 'heat'; main?: never; heat: HeatLevels }
  | { form: 'dots'; main?: never; at: (Dots | null)[] }
  | { form: 'bubbles'; main?: never; at: Bubbles['at'] };

export type ValueOf<Form extends StudyValue['form']> = Extract<StudyValue, { form: Form }>;

/** Values that follow one list of candles. */
export interface Tracked {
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
  tracked: Tracked[];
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
export interface Band {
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
  paneScales: Map<string, Range & Band>;
}

/** One frame's painting of the candles `i0` to `i1`. */
export interface Scene {
  ctx: CanvasRenderingContext2D;
  layout: Layout;
  points: readonly Candle[];
  i0: number;
  i1: number;
}
