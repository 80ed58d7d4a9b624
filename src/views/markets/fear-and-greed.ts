/** The page about the fear and greed index, with a gauge and the index's history. */
import { vc } from '../../app/vc';
import { theme } from '../../charts/paint/colours';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { SECOND } from '../../foundation/time/durations';
import { findIndexDaysAgo, FNG_ZONES, fngColor, fngName } from '../../market/documents/fear-and-greed';
import { findLowestAndHighest, inRange } from '../../market/documents/history';
import { isKnownNumber, left } from '../../market/documents/texts';
import type { DayValue, FearAndGreed } from '../../market/documents/types';
import { HISTORY_RANGES, createLinePlot, toChartPoints } from './kit/day-plots';
import { card, type LabelledFigure, cells, choices } from './kit/pieces';
import { type ChartRenderer, SourcePage } from './kit/source-page';
import { createChoiceSetting, registerMarketPage, type PlotOptions } from './kit/page-session';
import { num } from '../../foundation/text/numbers';
import { fmtDate } from '../../foundation/time/date-text';
import { sum } from '../../foundation/lists';
import { clamp } from '../../foundation/helpers';

const range = createChoiceSetting('mkFngRange', HISTORY_RANGES, '1Y');
const EARLIER = [
  ['Вчера', 1],
  ['Неделю назад', 7],
  ['Месяц назад', 30],
  ['Год назад', 365],
] as const;
/** Half of the gap between two zones of the gauge, in points of the index. */
const GAP = 0.7;

/** Renders a value of the index in the color of its zone. */
export function renderIndexValue(value: number, sourceName?: string): Markup {
  return html`<b class="num zoned" style="--c:${fngColor(value, sourceName)}">${value}</b>`;
}

function onGauge(value: number, radius: number): string {
  const angle = Math.PI * (1 - value / 100);
  return `${(100 + radius * Math.cos(angle)).toFixed(1)} ${(92 - radius * Math.sin(angle)).toFixed(1)}`;
}

function gauge({ v, c }: NonNullable<FearAndGreed['now']>): Markup {
  const arcs = FNG_ZONES.map(({ upTo, color }, i) => {
    const from = FNG_ZONES[i - 1]?.upTo ?? 0;
    return html`<path d="M${onGauge(from + GAP, 80)}A80 80 0 0 1 ${onGauge(upTo - GAP, 80)}" stroke="${color}"></path>`;
  });
  const needle =
    isKnownNumber(v) &&
    html`<path class="needle" d="M100 92L${onGauge(clamp(v, 0, 100), 58)}"></path><circle cx="100" cy="92" r="6"></circle>`;
  return html`<div class="mk-gauge"><svg viewBox="0 0 200 100" aria-hidden="true">${arcs}${needle}</svg>
    <p class="mk-figure fig">${isKnownNumber(v) ? renderIndexValue(v, c) : '—'}</p><p>${isKnownNumber(v) && fngName(v, c)}</p></div>`;
}

function today(data: FearAndGreed): Markup {
  const now = data.now ?? {};
  const msUntilNext = (now.next ?? 0) - Date.now();
  const next =
    msUntilNext > 0 &&
    html`<p class="mk-note mk-due">${T('Следующее значение через {t}', { t: left(msUntilNext) })}</p>`;
  const earlier = EARLIER.map(([label, days]): LabelledFigure => {
    const earlierValue = findIndexDaysAgo(data, days);
    return [
      T(label),
      earlierValue ? html`${renderIndexValue(earlierValue.v)} <small>${fngName(earlierValue.v)}</small>` : '—',
    ];
  });
  return card(T('Индекс страха и жадности'), vc.helpBtn('mkfng'), [gauge(now), next, cells(earlier)]);
}

function named(value: number): string {
  const whole = clamp(Math.round(value), 0, 100);
  return `${whole} · ${fngName(whole)}`;
}

function plot(rows: readonly DayValue[]): PlotOptions {
  const refLines = [
    { v: 25, color: fngColor(0), noLabel: true },
    { v: 75, color: fngColor(100), noLabel: true },
  ];
  const series = { name: T('Индекс'), color: theme().accent, points: toChartPoints(rows) };
  return createLinePlot(series, { fmt: named, scaleFmt: (value) => num(value, 0), bounds: [0, 100], refLines });
}

const onDay = ([day, value]: DayValue): Markup => html`${renderIndexValue(value)} · ${fmtDate(day, 'short')}`;

function statistics(rows: readonly DayValue[]): Markup | false {
  if (rows.length === 0) return false;
  const { lowest, highest } = findLowestAndHighest(rows);
  const average = Math.round(sum(rows, ([, value]) => value) / rows.length);
  return html`<p class="mk-facts"><span>${T('Среднее')} ${renderIndexValue(average)}</span><span>${T('Минимум')} ${onDay(lowest)}</span><span>${T('Максимум')} ${onDay(highest)}</span></p>`;
}

function draw(data: FearAndGreed, renderChart: ChartRenderer): Markup {
  const rows = inRange(data.history ?? [], range.now());
  const history = [renderChart('index', 'lines', range.now(), () => plot(rows)), statistics(rows)];
  return html`<div class="win mk-mood">${today(data)}${card(T('История индекса'), choices(range, 'range'), history)}</div>`;
}

function help({ history = [] }: FearAndGreed = {}): void {
  const d = fmtDate(history[0]?.[0]);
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
    ...(d ? [[T('История.'), T('История с {d}: {n} дней.', { d, n: num(history.length, 0) })] as const] : []),
  ]);
}

registerMarketPage('mk-fng', (session) => {
  const page = new SourcePage(session, 'fng', draw);
  page.onPress({ help: () => help(page.data), range: range.choose });
  session.every(30 * SECOND, () => page.paint());
});
