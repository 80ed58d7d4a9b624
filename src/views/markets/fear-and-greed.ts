/** The page about the fear and greed index, with a gauge and the index's history. */
import { vc } from '../../app/vc';
import { getChartColors } from '../../charts/paint/theme-colours';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { SECOND } from '../../foundation/time/durations';
import {
  findFearAndGreedDaysAgo,
  FEAR_AND_GREED_ZONES,
  getFearAndGreedColor,
  getFearAndGreedName,
} from '../../market/datasets/fear-and-greed';
import { findLowestAndHighest, filterByRange } from '../../market/datasets/chart-range';
import { formatTimeLeft } from '../../market/datasets/texts';
import type { DayValue, FearAndGreed } from '../../market/datasets/types';
import { HISTORY_RANGES, createLinePlot, createDailyChartPoints } from './kit/daily-plots';
import { renderMarketCard, type LabelledFigure, renderMarketFigures, renderChoiceButtons } from './kit/page-markup';
import { type ChartRenderer, MarketPage } from './kit/market-page';
import { createChoiceSetting, registerMarketPage, type PlotOptions } from './kit/page-session';
import { formatNumber } from '../../foundation/text/numbers';
import { formatDate, formatDateWithYearUnlessCurrent } from '../../foundation/time/date-text';
import { sum } from '../../foundation/lists';
import { clamp } from '../../foundation/helpers';
import { isFiniteNumber } from '../../foundation/type-guards';

const historyRange = createChoiceSetting('mkFngRange', HISTORY_RANGES, '1Y');
const EARLIER_DAYS = [
  ['Вчера', 1],
  ['Неделю назад', 7],
  ['Месяц назад', 30],
  ['Год назад', 365],
] as const;
/** Half of the gap between two zones of the gauge, in points of the index. */
const ZONE_GAP = 0.7;

/**
 * Renders a value of the index in the color of its zone, such as fear or greed. A zone that the data source has named
 * takes precedence over the one that contains the value.
 */
export function renderColoredFearAndGreedValue(value: number, zoneNameFromSource?: string): Markup {
  return html`<b class="num zoned" style="--c:${getFearAndGreedColor(value, zoneNameFromSource)}">${value}</b>`;
}

function getGaugePoint(value: number, radius: number): string {
  const angle = Math.PI * (1 - value / 100);
  return `${(100 + radius * Math.cos(angle)).toFixed(1)} ${(92 - radius * Math.sin(angle)).toFixed(1)}`;
}

function renderGauge({ v, c }: NonNullable<FearAndGreed['now']>): Markup {
  const arcs = FEAR_AND_GREED_ZONES.map(({ upTo, color }, i) => {
    const from = FEAR_AND_GREED_ZONES[i - 1]?.upTo ?? 0;
    return html`<path d="M${getGaugePoint(from + ZONE_GAP, 80)}A80 80 0 0 1 ${getGaugePoint(upTo - ZONE_GAP, 80)}" stroke="${color}"></path>`;
  });
  const needle =
    isFiniteNumber(v) &&
    html`<path class="needle" d="M100 92L${getGaugePoint(clamp(v, 0, 100), 58)}"></path><circle cx="100" cy="92" r="6"></circle>`;
  return html`<div class="mk-gauge"><svg viewBox="0 0 200 100" aria-hidden="true">${arcs}${needle}</svg>
    <p class="mk-figure fig">${isFiniteNumber(v) ? renderColoredFearAndGreedValue(v, c) : '—'}</p><p>${isFiniteNumber(v) && getFearAndGreedName(v, c)}</p></div>`;
}

function renderToday(data: FearAndGreed): Markup {
  const now = data.now ?? {};
  const msUntilNext = (now.next ?? 0) - Date.now();
  const next =
    msUntilNext > 0 &&
    html`<p class="mk-note mk-due">${T('Следующее значение через {t}', { t: formatTimeLeft(msUntilNext) })}</p>`;
  const earlier = EARLIER_DAYS.map(([label, days]): LabelledFigure => {
    const earlierValue = findFearAndGreedDaysAgo(data, days);
    return [
      T(label),
      earlierValue
        ? html`${renderColoredFearAndGreedValue(earlierValue.v)} <small>${getFearAndGreedName(earlierValue.v)}</small>`
        : '—',
    ];
  });
  return renderMarketCard(T('Индекс страха и жадности'), vc.helpBtn('mkfng'), [
    renderGauge(now),
    next,
    renderMarketFigures(earlier),
  ]);
}

function formatIndexValue(value: number): string {
  const whole = clamp(Math.round(value), 0, 100);
  return `${whole} · ${getFearAndGreedName(whole)}`;
}

function createIndexPlot(rows: readonly DayValue[]): PlotOptions {
  const refLines = [
    { v: 25, color: getFearAndGreedColor(0), noLabel: true },
    { v: 75, color: getFearAndGreedColor(100), noLabel: true },
  ];
  const series = { name: T('Индекс'), color: getChartColors().accent, points: createDailyChartPoints(rows) };
  return createLinePlot(series, {
    fmt: formatIndexValue,
    scaleFmt: (value) => formatNumber(value, 0),
    bounds: [0, 100],
    refLines,
  });
}

const renderValueWithDay = ([day, value]: DayValue): Markup =>
  html`${renderColoredFearAndGreedValue(value)} · ${formatDateWithYearUnlessCurrent(day)}`;

function renderStatistics(rows: readonly DayValue[]): Markup | false {
  if (rows.length === 0) return false;
  const { lowest, highest } = findLowestAndHighest(rows);
  const average = Math.round(sum(rows, ([, value]) => value) / rows.length);
  return html`<p class="mk-facts"><span>${T('Среднее')} ${renderColoredFearAndGreedValue(average)}</span><span>${T('Минимум')} ${renderValueWithDay(lowest)}</span><span>${T('Максимум')} ${renderValueWithDay(highest)}</span></p>`;
}

function renderPage(data: FearAndGreed, renderChart: ChartRenderer): Markup {
  const rows = filterByRange(data.history ?? [], historyRange.now());
  const history = [
    renderChart('index', 'lines', historyRange.now(), () => createIndexPlot(rows)),
    renderStatistics(rows),
  ];
  return html`<div class="win mk-mood">${renderToday(data)}${renderMarketCard(T('История индекса'), renderChoiceButtons(historyRange, 'range'), history)}</div>`;
}

function openIndexHelp({ history = [] }: FearAndGreed = {}): void {
  const d = formatDate(history[0]?.[0]);
  vc.helpSheet(T('Индекс страха и жадности'), [
    [
      T('Индекс.'),
      T(
        'Настроение криптовалютного рынка от 0 до 100: чем ниже, тем сильнее страх, чем выше — тем сильнее жадность. Alternative.me считает его раз в день по волатильности и объёмам торгов Bitcoin, соцсетям, доле Bitcoin на рынке и поисковым запросам.',
      ),
    ],
    [
      T('Как читать.'),
      T(
        '0–25 — крайний страх, 26–46 — страх, 47–54 — нейтрально, 55–75 — жадность, 76–100 — крайняя жадность. Крайний страх часто бывает на распродажах, крайняя жадность — на перегретом рынке. Это не сигнал к сделке.',
      ),
    ],
    ...(d ? [[T('История.'), T('История с {d}: {n} дней.', { d, n: formatNumber(history.length, 0) })] as const] : []),
  ]);
}

registerMarketPage('mk-fng', (session) => {
  const page = new MarketPage(session, 'fng', renderPage);
  page.handleClicks({ help: () => openIndexHelp(page.data), range: historyRange.choose });
  session.runEvery(30 * SECOND, () => page.render());
});
