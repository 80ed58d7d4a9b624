import '../../lang/en';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { i18n } from '../../foundation/i18n';
import type { Markup } from '../../foundation/text/markup';
import { formatUsd } from '../../foundation/text/money';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { createFlatCandle, createMinuteCandles } from '../fixture';
import { renderBarLegend, renderTradeMarksLegend } from './legend';
import { getTradeMarksByBar } from './marks-by-bar';
import { measureBetweenBars } from './measurement';
import type { PlotData } from './points';
import type { ChartData, ValueFormatter, TradeMark, ValuePoint } from './types';

function read(markup: Markup | undefined): string {
  const pieces = String(markup).split(/<[^>]+>/);
  return pieces.join(' ').replace(/\s+/g, ' ').trim();
}

function lines(rows: (number | null)[][], data: ChartData<ValuePoint> = {}): PlotData {
  const series = rows.map((row, k) => ({ name: `s${k}`, color: '#000', points: row.map((v, t) => ({ t, v })) }));
  return { shape: 'lines', data, series, points: series[0]?.points ?? [] };
}

/**
 * The value of a portfolio that starts at 100. Then 50 are deposited and 15 gained, and after that 99 are withdrawn and
 * 33 lost.
 */
const portfolio: PlotData = {
  shape: 'line',
  data: {},
  points: [
    createFlatCandle(0, 100),
    { ...createFlatCandle(1, 165), flow: 50 },
    { ...createFlatCandle(2, 33), flow: -99 },
  ],
};

function bars(values: number[], data: ChartData<ValuePoint>): PlotData {
  return { shape: 'bars', data, points: values.map((v, t) => ({ t, v })) };
}

afterEach(() => i18n.set('ru'));

it('the legend of a candle shows its prices and its change from the previous close', () => {
  const points = [{ t: 0, o: 8, h: 11, l: 7, c: 10 }, createFlatCandle(1, 10), createFlatCandle(2, 0.00001234)];
  const plotData: PlotData = { shape: 'candles', data: {}, points };
  expect(read(renderBarLegend(plotData, 0))).toBe('Откр 8,00 Макс 11,00 Мин 7,00 Закр 10,00 +2,00 (+25,00%)');
  i18n.set('en');
  expect(read(renderBarLegend(plotData, 1))).toBe('O 10.00 H 10.00 L 10.00 C 10.00 0 (0.00%)');
  expect(read(renderBarLegend({ ...plotData, shape: 'line' }, 2))).toMatch(/^0\.00001234 /);
  // Deposits and withdrawals don't count as a change.
  const told = [1, 2].map((index) => read(renderBarLegend(portfolio, index)));
  expect(told).toEqual(['165.00 +15.00 (+10.00%)', '33.00 −33.00 (−20.00%)']);
});

const dollars: ValueFormatter = (price, like) => formatUsd(price, false, like);

function change(...closes: number[]): string {
  const points = closes.map((c, t) => createFlatCandle(t, c));
  return read(renderBarLegend({ shape: 'line', data: { fmt: dollars }, points }, 1));
}

it('a change has the decimals of the prices beside it, and a tiny price has four digits', () => {
  expect([change(82_050, 82_050.5), change(223.45, 223.4513), change(0.000_003_754, 0.000_003_75)]).toEqual([
    '82 050,50 $ +0,50 $ (0,00%)',
    '223,45 $ 0,00 $ (0,00%)',
    '0,000003750 $ −0,000000004000 $ (−0,11%)',
  ]);
});

it('the legend names all lines if they are few, otherwise those with the largest values', () => {
  expect(read(renderBarLegend(lines([[1], [null]]), 0))).toBe('s0 1,00 s1 —');
  const forecast = lines([
    [1, 2, null],
    [null, 2, 3],
  ]);
  expect(read(renderBarLegend(forecast, 2, undefined, true))).toBe('s0 2,00 s1 3,00');
  const many = lines([[1], [null], [-9], [null], [null], [3], [null], [null]]);
  expect(read(renderBarLegend(many, 0))).toBe('s2 −9,00 s5 3,00 s0 1,00');
});

it('a trade mark belongs to the candle that contains its time, and is assigned again when the list of marks changes', () => {
  const marks: TradeMark[] = [-1, 1.5 * MINUTE, 3 * MINUTE - 1, 3 * MINUTE, NaN].map((t) => ({ t, side: 'buy' }));
  const chart = { data: { marks, tfMs: MINUTE } };
  const points = createMinuteCandles(0, 3);
  const placed = getTradeMarksByBar(chart, points);
  expect([...placed.keys()]).toEqual([1, 2]);
  expect(getTradeMarksByBar(chart, points)).toBe(placed);
  marks[1] = { t: 0, side: 'out' };
  expect(getTradeMarksByBar(chart, points).get(0)?.out).toHaveLength(1);
});

it('a daily candle shows the trades of its date, and the last one also those of a date without a candle yet', () => {
  const points = [1, 2].map((day) => createFlatCandle(Date.UTC(2026, 0, day), 100));
  const afterClose = { t: Date.parse('2026-01-01T16:30-08:00'), d: '2026-01-01', side: 'buy' } as const;
  const inTokyo = { t: Date.parse('2026-01-03T08:00+09:00'), d: '2026-01-03', side: 'sell' } as const;
  const placed = getTradeMarksByBar({ data: { marks: [afterClose, inTokyo], tfMs: DAY } }, points);
  expect([placed.get(0)?.buy, placed.get(1)?.sell]).toEqual([[afterClose], [inTokyo]]);
  const singapore = points.map(({ t }) => createFlatCandle(t - 8 * HOUR, 100));
  expect(getTradeMarksByBar({ data: { marks: [afterClose], tfMs: DAY } }, singapore).get(0)?.buy).toEqual([afterClose]);
});

it('the portfolio’s daily candle shows the trades of its date, also where only summer days begin at midnight in UTC', () => {
  vi.stubEnv('TZ', 'Atlantic/Azores');
  onTestFinished(() => void vi.unstubAllEnvs());
  const points = [25, 26, 27].map((day) => createFlatCandle(new Date(2025, 9, day).getTime(), 100));
  const mark = { t: new Date(2025, 9, 27, 12).getTime(), d: '2025-10-27', side: 'buy' } as const;
  expect([...getTradeMarksByBar({ data: { marks: [mark], tfMs: DAY } }, points)]).toMatchObject([[2, { buy: [mark] }]]);
});

it('the last candle before an exchange closes shows the trades of its day that have no exact time', () => {
  const points = [15, 16].map((hour) => createFlatCandle(new Date(2026, 0, 2, hour).getTime(), 100));
  const marks = [2, 3].map(
    (day) => ({ t: new Date(2026, 0, day, 23, 59).getTime(), d: `2026-01-0${day}`, side: 'buy' }) as const,
  );
  expect([...getTradeMarksByBar({ data: { marks, tfMs: HOUR } }, points)]).toMatchObject([[1, { buy: [marks[0]] }]]);
});

it('the legend names three trade marks of a candle and counts the others, and escapes HTML in their texts', () => {
  const marks = (['out', 'in', 'sell', 'buy', 'buy'] as const).map((side) => ({ t: 0, side, text: `<${side}>` }));
  expect(read(renderTradeMarksLegend({ shape: 'line', data: { marks }, points: createMinuteCandles(0, 1) }, 0))).toBe(
    '▲ &lt;buy&gt; ▲ &lt;buy&gt; ▼ &lt;sell&gt; +2',
  );
});

it.each<[string, PlotData, [number, number], RegExp]>([
  ['backwards and beyond the data', lines([[-4, 0, -2]]), [9, 0], / \+2,00 \(\+50,00%\) −4,00 → −2,00 2 св\.$/],
  [
    'on the first line that has both ends',
    lines([
      [1, null],
      [0, 5],
    ]),
    [0, 1],
    / \+5,00 0,00 → 5,00 1 св\.$/,
  ],
  ['in per cent', lines([[0.1, 0.25]], { mode: 'pct' }), [0, 1], / \+15,00% 0,10 → 0,25 1 св\.$/],
  ['a bar with itself', lines([[3]]), [0, 0], / 3,00 → 3,00$/],
  ['of a portfolio, without the money that came', portfolio, [0, 1], / \+15,00 \(\+10,00%\) 100,00 → 165,00 1 св\.$/],
  ['of a portfolio, as one candle of that length', portfolio, [0, 2], / −18,00 \(−18,00%\) 100,00 → 33,00 2 св\.$/],
  ['of incomes, which add up', bars([5, -9, 1], { signed: true }), [2, 0], /\d −3,00 3 св\.$/],
  ['of shares, which do not', bars([0.1, -0.1, 0.3], { signed: true, mode: 'pct' }), [0, 2], / \+20,00% .* 2 св\.$/],
])('a measurement %s', (_, plotData, ends, text) =>
  expect(read(measureBetweenBars(plotData, ...ends)?.html)).toMatch(text),
);
