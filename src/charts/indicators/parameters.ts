/** All parameters of indicators, with the values that each accepts. */

export interface NumberRule {
  kind: 'number';
  label: string;
  min: number;
  max: number;
  /** With a step of 1 only whole numbers are valid. */
  step: number;
  /**
   * Whether the value is a large amount, which users type with thousands separators. A browser's number field can't
   * read those.
   */
  sum?: true;
}

export interface SwitchRule {
  kind: 'switch';
  label: string;
}

export interface ChoiceRule {
  kind: 'choice';
  label: string;
  options: readonly (readonly [value: string, label: string])[];
}

export type ParameterRule = NumberRule | SwitchRule | ChoiceRule;

function number(label: string, min: number, max: number, step = 1): NumberRule {
  return { kind: 'number', label, min, max, step };
}

function sum(label: string, max: number): NumberRule {
  return { ...number(label, 0, max), sum: true };
}

function onOff(label: string): SwitchRule {
  return { kind: 'switch', label };
}

function choice(label: string, options: Record<string, string>): ChoiceRule {
  return { kind: 'choice', label, options: Object.entries(options) };
}

export const PARAMS = {
  period: number('Период', 1, 500),
  mult: number('Отклонение', 0.1, 10, 0.1),
  fast: number('Быстрый период', 1, 499),
  slow: number('Медленный период', 2, 500),
  signal: number('Сигнальный период', 1, 500),
  smooth: number('Сглаживание', 1, 100),
  lower: number('Нижний уровень', 0, 99),
  middle: number('Средний уровень', 1, 99),
  upper: number('Верхний уровень', 1, 100),
  min: sum('Минимальная сумма, $', 1e9),
  height: number('Высота объёма, % графика', 5, 60),
  maPeriod: number('Период средней', 1, 500),
  lookback: number('Глубина расчёта, свечей', 50, 2000),
  opacity: number('Непрозрачность, %', 10, 100),
  hlOpacity: number('Яркость подсветки, %', 5, 100),
  ma: onOff('Скользящая средняя'),
  overlay: onOff('Объём на графике цены'),
  bands: onOff('Линии уровней'),
  fill: onOff('Заливка между уровнями'),
  highlight: onOff('Подсветка выхода за уровни'),
  hist: onOff('Гистограмма'),
  mid: onOff('Средняя линия'),
  midline: onOff('Средняя линия'),
  labels: onOff('Суммы на пузырях'),
  lev10: onOff('Плечо 10×'),
  lev25: onOff('Плечо 25×'),
  lev50: onOff('Плечо 50×'),
  lev100: onOff('Плечо 100×'),
  levelLabels: onOff('Значения уровней на шкале'),
  lastLabel: onOff('Последнее значение на шкале'),
  zero: onOff('Нулевая линия'),
  source: choice('Источник', {
    close: 'Закрытие',
    open: 'Открытие',
    high: 'Максимум',
    low: 'Минимум',
    hl2: '(H + L) / 2',
    hlc3: '(H + L + C) / 3',
    ohlc4: '(O + H + L + C) / 4',
  }),
  style: choice('Вид линии', { solid: 'Сплошная', dashed: 'Штрих', dotted: 'Точки' }),
  maType: choice('Тип средней', { sma: 'SMA', ema: 'EMA' }),
  scope: choice('Биржи', { all: 'Все биржи', venue: 'Биржа графика' }),
};

/** All indicators have a line width in addition to their own parameters. */
export const LINE_WIDTH_RULE = number('Толщина', 1, 4, 0.1);
export const DEFAULT_LINE_WIDTH = 1.6;

export type ParamKey = keyof typeof PARAMS;
type ValueOf<R extends ParameterRule> = { number: number; switch: boolean; choice: string }[R['kind']];
export type ParamValues = { [Key in ParamKey]: ValueOf<(typeof PARAMS)[Key]> };

function validNumber({ min, max, step }: NumberRule, value: unknown): number | undefined {
  if (typeof value !== 'number' && (typeof value !== 'string' || value.trim() === '')) return undefined;
  const parsed = Number(value);
  return parsed >= min && parsed <= max && (step !== 1 || Number.isInteger(parsed)) ? parsed : undefined;
}

/** Returns the value if the rule accepts it, and undefined otherwise. */
export function valid(rule: ParameterRule, value: unknown): number | boolean | string | undefined {
  if (rule.kind === 'number') return validNumber(rule, value);
  if (rule.kind === 'switch') return typeof value === 'boolean' ? value : undefined;
  return rule.options.find(([option]) => option === value)?.[0];
}

/** The first value of each pair must be less than the second. */
const ORDERED = [
  ['fast', 'slow'],
  ['lower', 'upper'],
] as const;

/** Returns the pair of parameters that is in the wrong order, or an empty list. */
export function findDisorderedPair(values: Readonly<Record<string, unknown>>): readonly ParamKey[] {
  return ORDERED.find(([first, second]) => Number(values[first]) >= Number(values[second])) ?? [];
}
