/**
 * The rules for the parameters that users can set on chart indicators: which parameters there are, and which values
 * each of them accepts.
 */

export interface NumberRule {
  kind: 'number';
  label: string;
  min: number;
  max: number;
  /** The step of the number field. With a step of 1 only whole numbers are valid. */
  step: number;
  /**
   * Whether the value is a large amount, which users type with thousands separators. A browser's number field can't
   * read those.
   */
  isAmount?: true;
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

function createNumberRule(label: string, min: number, max: number, step = 1): NumberRule {
  return { kind: 'number', label, min, max, step };
}

function createAmountRule(label: string, max: number): NumberRule {
  return { ...createNumberRule(label, 0, max), isAmount: true };
}

function createSwitchRule(label: string): SwitchRule {
  return { kind: 'switch', label };
}

function createChoiceRule(label: string, options: Record<string, string>): ChoiceRule {
  return { kind: 'choice', label, options: Object.entries(options) };
}

export const PARAMETER_RULES = {
  period: createNumberRule('Период', 1, 500),
  mult: createNumberRule('Отклонение', 0.1, 10, 0.1),
  fast: createNumberRule('Быстрый период', 1, 499),
  slow: createNumberRule('Медленный период', 2, 500),
  signal: createNumberRule('Сигнальный период', 1, 500),
  smooth: createNumberRule('Сглаживание', 1, 100),
  lower: createNumberRule('Нижний уровень', 0, 99),
  middle: createNumberRule('Средний уровень', 1, 99),
  upper: createNumberRule('Верхний уровень', 1, 100),
  min: createAmountRule('Минимальная сумма, $', 1e9),
  height: createNumberRule('Высота объёма, % графика', 5, 60),
  maPeriod: createNumberRule('Период средней', 1, 500),
  lookback: createNumberRule('Глубина расчёта, свечей', 50, 2000),
  opacity: createNumberRule('Непрозрачность, %', 10, 100),
  hlOpacity: createNumberRule('Яркость подсветки, %', 5, 100),
  ma: createSwitchRule('Скользящая средняя'),
  overlay: createSwitchRule('Объём на графике цены'),
  bands: createSwitchRule('Линии уровней'),
  fill: createSwitchRule('Заливка между уровнями'),
  highlight: createSwitchRule('Подсветка выхода за уровни'),
  hist: createSwitchRule('Гистограмма'),
  mid: createSwitchRule('Средняя линия'),
  midline: createSwitchRule('Средняя линия'),
  labels: createSwitchRule('Суммы на пузырях'),
  lev10: createSwitchRule('Плечо 10×'),
  lev25: createSwitchRule('Плечо 25×'),
  lev50: createSwitchRule('Плечо 50×'),
  lev100: createSwitchRule('Плечо 100×'),
  levelLabels: createSwitchRule('Значения уровней на шкале'),
  lastLabel: createSwitchRule('Последнее значение на шкале'),
  zero: createSwitchRule('Нулевая линия'),
  source: createChoiceRule('Источник', {
    close: 'Закрытие',
    open: 'Открытие',
    high: 'Максимум',
    low: 'Минимум',
    hl2: '(H + L) / 2',
    hlc3: '(H + L + C) / 3',
    ohlc4: '(O + H + L + C) / 4',
  }),
  style: createChoiceRule('Вид линии', { solid: 'Сплошная', dashed: 'Штрих', dotted: 'Точки' }),
  maType: createChoiceRule('Тип средней', { sma: 'SMA', ema: 'EMA' }),
  scope: createChoiceRule('Биржи', { all: 'Все биржи', venue: 'Биржа графика' }),
};

/** All indicators have a line width in addition to their own parameters. */
export const LINE_WIDTH_RULE = createNumberRule('Толщина', 1, 4, 0.1);
export const DEFAULT_LINE_WIDTH = 1.6;

export type ParamKey = keyof typeof PARAMETER_RULES;
type ValueOf<R extends ParameterRule> = { number: number; switch: boolean; choice: string }[R['kind']];
export type ParamValues = { [Key in ParamKey]: ValueOf<(typeof PARAMETER_RULES)[Key]> };

function parseNumber({ min, max, step }: NumberRule, value: unknown): number | undefined {
  if (typeof value !== 'number' && (typeof value !== 'string' || value.trim() === '')) return undefined;
  const parsed = Number(value);
  return parsed >= min && parsed <= max && (step !== 1 || Number.isInteger(parsed)) ? parsed : undefined;
}

/**
 * Returns the value if the rule accepts it, and undefined otherwise. A number can also be given as text and is then
 * converted.
 */
export function parseStudyParameter(rule: ParameterRule, value: unknown): number | boolean | string | undefined {
  if (rule.kind === 'number') return parseNumber(rule, value);
  if (rule.kind === 'switch') return typeof value === 'boolean' ? value : undefined;
  return rule.options.find(([option]) => option === value)?.[0];
}

/** Pairs of an indicator's parameters of which the first must be less than the second. */
const ORDERED_PAIRS = [
  ['fast', 'slow'],
  ['lower', 'upper'],
] as const;

/**
 * Returns a pair of parameters whose values are in the wrong order, such as "fast" and "slow" if the fast one isn't
 * less than the slow one. Returns an empty list if all pairs are in order.
 */
export function findParametersInWrongOrder(values: Readonly<Record<string, unknown>>): readonly ParamKey[] {
  return ORDERED_PAIRS.find(([first, second]) => Number(values[first]) >= Number(values[second])) ?? [];
}
