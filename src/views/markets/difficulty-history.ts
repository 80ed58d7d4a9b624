/** Charts of bitcoin's mining difficulty and hash rate, and a list of the past difficulty adjustments. */
import { vc } from '../../app/vc';
import type { ChartLineSeries } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { WEEK } from '../../foundation/time/durations';
import { getRangeStartDay } from '../../market/datasets/chart-range';
import { formatHashRate, formatTrillions } from '../../market/datasets/texts';
import type { DifficultyAdjustment, DayValue, NetworkDifficulty } from '../../market/datasets/types';
import { createLinePlot, createDailyChartPoints, createFullRangePlot } from './kit/daily-plots';
import { renderMarketCard, renderChoiceButtons } from './kit/page-markup';
import type { ChartRenderer } from './kit/market-page';
import { createChoiceSetting, type PlotOptions } from './kit/page-session';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { formatPercent, formatNumber } from '../../foundation/text/numbers';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { isFiniteNumber } from '../../foundation/type-guards';

const INITIAL_ROWS = 8;

export const difficultyRange = createChoiceSetting(
  'mkDiffRange',
  [
    ['1Y', '1 год'],
    ['4Y', '4 года'],
    ['ALL', 'Вся история'],
  ],
  'ALL',
);

export const formatBlockHeight = (height: number | null | undefined): string =>
  height ? T('блок {h}', { h: formatNumber(height, 0) }) : '';

function createDifficultyPlot(rows: readonly DifficultyAdjustment[], next: NetworkDifficulty['next']): PlotOptions {
  const past = createDailyChartPoints(
    rows.map(({ d, difficulty }) => [d, difficulty]),
    1e12,
  );
  const forecastPoints =
    next?.difficulty && next.eta ? createDailyChartPoints([[getDayOfMoment(next.eta), next.difficulty]], 1e12) : [];
  const points = [...past, ...forecastPoints.map(({ t }) => ({ t, v: null }))];
  const series: ChartLineSeries[] = [{ name: T('Сложность'), color: '#F7931A', area: true, points }];
  if (forecastPoints.length > 0) {
    const onlyLast = past.map(({ t, v }, i) => ({ t, v: i === past.length - 1 ? v : null }));
    series.push({ name: T('Прогноз'), color: '#9AA9C7', width: 2, points: [...onlyLast, ...forecastPoints] });
  }
  return createFullRangePlot({ series, forecast: true, tfMs: 2 * WEEK, fmt: (value) => formatTrillions(value * 1e12) });
}

function createChangesPlot(rows: readonly DifficultyAdjustment[]): PlotOptions {
  const points = createDailyChartPoints(
    rows.flatMap(({ d, change }): DayValue[] => (isFiniteNumber(change) ? [[d, change]] : [])),
  );
  return createFullRangePlot({
    points,
    mode: 'pct',
    fmt: formatPercent,
    label: T('Изменение'),
    signed: true,
    tfMs: 2 * WEEK,
  });
}

function createHashratePlot(rows: readonly DayValue[]): PlotOptions {
  const first = getRangeStartDay(difficultyRange.now());
  const points = createDailyChartPoints(
    rows.filter(([day]) => day >= first),
    1e18,
  );
  const series = { name: T('Хешрейт'), color: '#2F80FF', area: true, points };
  return createLinePlot(series, { tfMs: WEEK, fmt: (value) => formatHashRate(value * 1e18) });
}

function renderAdjustments(rows: readonly DifficultyAdjustment[], showsAll: boolean): Markup {
  const items = (showsAll ? rows : rows.slice(-INITIAL_ROWS))
    .toReversed()
    .map(
      ({ d, difficulty, height, change }) =>
        html`<li class="row"><span><span class="row-t">${formatDate(d)}</span><span class="row-s">${renderDotSeparatedUnbreakableItems([formatTrillions(difficulty), formatBlockHeight(height)])}</span></span>${isFiniteNumber(change) && vc.pctPill(change)}</li>`,
    );
  const toggleText = showsAll ? T('Свернуть') : T('Вся история ({n})', { n: rows.length });
  return html`<ul class="rows mk-adjustments">${items}</ul>${rows.length > INITIAL_ROWS && html`<button type="button" class="link more" data-fold>${toggleText}</button>`}`;
}

export function renderDifficultyCharts(
  { next, hashHist = [] }: NetworkDifficulty,
  rows: readonly DifficultyAdjustment[],
  showsAllAdjustments: boolean,
  renderChart: ChartRenderer,
): Markup {
  const selectedRange = difficultyRange.now();
  const first = getRangeStartDay(selectedRange);
  const rowsInRange = rows.filter(({ d }) => d >= first);
  const plottedRows = rowsInRange.length > 0 ? rowsInRange : rows.slice(-2);
  const difficulty = renderChart('difficulty', 'lines', selectedRange, () => createDifficultyPlot(plottedRows, next));
  const hash = hashHist.length > 2 && renderChart('hash', 'lines', selectedRange, () => createHashratePlot(hashHist));
  const changes = [
    renderChart('changes', 'bars', selectedRange, () => createChangesPlot(plottedRows)),
    renderAdjustments(rows, showsAllAdjustments),
  ];
  return html`<div class="win mk-pair">${renderMarketCard(T('График сложности'), renderChoiceButtons(difficultyRange, 'range'), difficulty)}${hash && renderMarketCard(T('Хешрейт сети'), null, hash)}</div>
    <div class="win">${renderMarketCard(T('Изменения сложности'), null, changes)}</div>`;
}
