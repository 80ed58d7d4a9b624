/**
 * All indicators that a price chart offers, with their default parameters and how each is drawn. The code also calls
 * them studies.
 */
import { PARAMETER_RULES, type ParamKey, type ParamValues, type ParameterRule } from './parameter-rules';

/**
 * How an indicator is drawn: as a line or bands over the prices, in a pane of its own, as bubbles or dots on the
 * candles, or as a heat map under them.
 */
export type StudyKind = 'line' | 'band' | 'pane' | 'bubbles' | 'dots' | 'heat';

export const STUDY_GROUPS = [
  ['trend', 'Тренд'],
  ['osc', 'Осцилляторы'],
  ['volume', 'Объём'],
  ['events', 'Сделки и ликвидации'],
] as const;

export interface StudyDefinition {
  id: string;
  /** The indicator's name, which is the same in every language. */
  name: string;
  /** The first part of a name that continues with the parameters, such as "SMA" in "SMA 20". */
  family?: string;
  group: (typeof STUDY_GROUPS)[number][0];
  kind: StudyKind;
  /**
   * The indicator's parameters with their default values. The settings form shows them in this order, but switches come
   * last.
   */
  defaults: Partial<ParamValues>;
  /** The CSS variable of the theme that holds the indicator's main colour. */
  token: `--${string}`;
  /** If set, the indicator is only available for instruments of this data source. */
  only?: string;
}

function createMovingAverage(family: 'SMA' | 'EMA', period: number, token: StudyDefinition['token']): StudyDefinition {
  return {
    id: `${family.toLowerCase()}${period}`,
    name: `${family} ${period}`,
    family,
    group: 'trend',
    kind: 'line',
    defaults: { period, source: 'close', style: 'solid', lastLabel: true },
    token,
  };
}

export const STUDIES: readonly StudyDefinition[] = [
  createMovingAverage('SMA', 20, '--warn'),
  createMovingAverage('SMA', 50, '--accent'),
  createMovingAverage('SMA', 200, '--text2'),
  createMovingAverage('EMA', 21, '--accent2'),
  createMovingAverage('EMA', 55, '--pos'),
  {
    id: 'bb',
    name: 'Bollinger 20, 2',
    family: 'Bollinger',
    group: 'trend',
    kind: 'band',
    token: '--flat',
    defaults: {
      period: 20,
      mult: 2,
      source: 'close',
      maType: 'sma',
      fill: true,
      mid: true,
      style: 'solid',
      lastLabel: false,
    },
  },
  {
    id: 'vwap',
    name: 'VWAP · UTC',
    group: 'volume',
    kind: 'line',
    token: '--warn',
    defaults: { style: 'solid', lastLabel: false },
  },
  {
    id: 'rsi',
    name: 'RSI 14',
    family: 'RSI',
    group: 'osc',
    kind: 'pane',
    token: '--accent2',
    defaults: {
      period: 14,
      source: 'close',
      lower: 30,
      middle: 50,
      upper: 70,
      bands: true,
      midline: true,
      levelLabels: true,
      fill: true,
      highlight: true,
      hlOpacity: 55,
      ma: false,
      maPeriod: 14,
      maType: 'sma',
      lastLabel: true,
    },
  },
  {
    id: 'macd',
    name: 'MACD 12, 26, 9',
    family: 'MACD',
    group: 'osc',
    kind: 'pane',
    token: '--accent',
    defaults: { fast: 12, slow: 26, signal: 9, source: 'close', hist: true, zero: true, lastLabel: true },
  },
  {
    id: 'stoch',
    name: 'Stochastic 14, 3',
    family: 'Stochastic',
    group: 'osc',
    kind: 'pane',
    token: '--pos',
    defaults: {
      period: 14,
      smooth: 3,
      lower: 20,
      middle: 50,
      upper: 80,
      bands: true,
      midline: false,
      levelLabels: true,
      highlight: false,
      hlOpacity: 55,
      lastLabel: true,
    },
  },
  {
    id: 'atr',
    name: 'ATR 14',
    family: 'ATR',
    group: 'osc',
    kind: 'pane',
    token: '--warn',
    defaults: { period: 14, style: 'solid', lastLabel: true },
  },
  {
    id: 'volume',
    name: 'Volume',
    group: 'volume',
    kind: 'pane',
    token: '--accent',
    defaults: { period: 20, ma: true, maType: 'sma', overlay: true, height: 22 },
  },
  {
    id: 'obv',
    name: 'OBV',
    group: 'volume',
    kind: 'pane',
    token: '--pos',
    defaults: { style: 'solid', lastLabel: true },
  },
  {
    id: 'bigtrades',
    name: 'Big Trades',
    group: 'events',
    kind: 'bubbles',
    token: '--warn',
    defaults: { min: 100_000, labels: true },
  },
  {
    id: 'liqheat',
    name: 'Liquidation Heatmap',
    group: 'events',
    kind: 'heat',
    token: '--pos',
    defaults: { lookback: 600, opacity: 80, lev10: true, lev25: true, lev50: true, lev100: true },
  },
  {
    id: 'liqmap',
    name: 'Liquidation Dots',
    group: 'events',
    kind: 'dots',
    token: '--neg',
    defaults: { min: 10_000, scope: 'all' },
  },
];

const STUDIES_BY_ID = new Map<unknown, StudyDefinition>(STUDIES.map((one) => [one.id, one]));

export function findStudyDefinition(id: unknown): StudyDefinition | undefined {
  return STUDIES_BY_ID.get(id);
}

/** Returns the indicator's parameters, each with the values that it accepts. */
export function getParameterRules({ defaults }: StudyDefinition): [key: ParamKey, rule: ParameterRule][] {
  return (Object.keys(defaults) as ParamKey[]).map((key) => [key, PARAMETER_RULES[key]]);
}
