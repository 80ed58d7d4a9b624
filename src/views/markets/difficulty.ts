/** The page about bitcoin mining: the difficulty, its next adjustment and the next halving. */
import { vc } from '../../app/vc';
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import {
  ADJUSTMENT_BLOCKS,
  type Halving,
  calculateDifficultyChanges,
  calculateNextHalving,
} from '../../market/datasets/difficulty';
import {
  formatCountdown,
  formatHashRate,
  formatTrillions,
  formatTimeLeft,
  formatDayAndTime,
} from '../../market/datasets/texts';
import type { DifficultyAdjustment, NetworkDifficulty } from '../../market/datasets/types';
import { renderMarketAlertButton, marketAlertForms } from './market-alert-form';
import { formatBlockHeight, renderDifficultyCharts, difficultyRange } from './difficulty-history';
import {
  renderMarketCard,
  renderMarketFigures,
  renderMainFigureCard,
  renderProgressBar,
  renderBoldNumberColoredBySign,
} from './kit/page-markup';
import { MarketPage } from './kit/market-page';
import { registerMarketPage } from './kit/page-session';
import { formatDate } from '../../foundation/time/date-text';
import { formatNumber, formatPercent } from '../../foundation/text/numbers';
import { getDayOfMoment } from '../../foundation/time/clock';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { isFiniteNumber } from '../../foundation/type-guards';

const renderTimeLeft = (expectedAt: number | null | undefined): MarkupPart =>
  expectedAt && T('через {t}', { t: formatTimeLeft(expectedAt - Date.now()) });

function renderToday(
  { current = {}, next }: NetworkDifficulty,
  lastAdjustment: DifficultyAdjustment | undefined,
  halving: Halving | null,
): Markup {
  const { difficulty, since, height, hashrate } = current;
  const note = renderDotSeparatedUnbreakableItems([
    formatNumber(difficulty, 0),
    since && T('с {d}', { d: formatDate(since) }),
    formatBlockHeight(height),
  ]);
  const [days, time] = halving ? formatCountdown(halving.eta - Date.now()) : ['—'];
  const figures = renderMarketFigures([
    [T('Хешрейт сети'), formatHashRate(hashrate)],
    [
      T('Прошлый пересчёт'),
      renderBoldNumberColoredBySign(formatPercent(lastAdjustment?.change)),
      formatDate(lastAdjustment?.d, 'short'),
    ],
    [T('Прогноз пересчёта'), renderBoldNumberColoredBySign(formatPercent(next?.change)), renderTimeLeft(next?.eta)],
    [T('До халвинга'), days, time],
  ]);
  return renderMainFigureCard(
    T('Текущая сложность'),
    [renderMarketAlertButton('mkDiff'), vc.helpBtn('mkdiff')],
    formatTrillions(difficulty),
    note,
    figures,
  );
}

const renderLabelledValue = (label: string, figure: MarkupPart): Markup =>
  html`<p class="mk-fact"><span>${label}</span><b class="num" data-fit="10">${figure}</b></p>`;

const renderProgress = (share: number, remainingText: string, note: MarkupPart): Markup =>
  html`${renderProgressBar(share)}<p class="mk-fact hint"><span>${remainingText}</span>${note}</p>`;

const renderDateLine = (line: MarkupPart): Markup =>
  html`<p class="mk-dated">${icon('calendar')}<span>${line}</span></p>`;

function renderForecast({
  difficulty,
  change,
  blocks,
  height,
  eta: expectedAt,
}: NonNullable<NetworkDifficulty['next']>): Markup {
  const n = formatNumber(blocks, 0);
  return renderMarketCard(T('Прогноз пересчёта'), null, [
    renderLabelledValue(T('Следующая сложность'), [
      formatTrillions(difficulty),
      isFiniteNumber(change) && vc.pctPill(change),
    ]),
    isFiniteNumber(blocks) &&
      renderProgress(
        1 - blocks / ADJUSTMENT_BLOCKS,
        T('Осталось блоков: {n} из 2016', { n }),
        formatBlockHeight(height),
      ),
    expectedAt &&
      renderDateLine(
        renderDotSeparatedUnbreakableItems([
          translateWithMarkup('Пересчёт ≈ {t}', { t: html`<b>${formatDayAndTime(expectedAt)}</b>` }),
          renderTimeLeft(expectedAt),
        ]),
      ),
  ]);
}

function renderHalving({ at, eta: expectedAt, reward, progress: share, left: blocks }: Halving): Markup {
  const rewards = `${formatNumber(reward, 4, { trim: true })} → ${formatNumber(reward / 2, 5, { trim: true })} BTC`;
  const passed = T('пройдено {p}', { p: formatPercent(share, 1, false) });
  return renderMarketCard(T('Халвинг'), html`<span class="hint">${formatBlockHeight(at)}</span>`, [
    renderLabelledValue(T('До халвинга'), formatCountdown(expectedAt - Date.now()).join(' ')),
    renderLabelledValue(T('Награда за блок'), rewards),
    renderProgress(share, T('Осталось блоков: {n}', { n: formatNumber(blocks, 0) }), passed),
    renderDateLine(translateWithMarkup('Халвинг ≈ {t}', { t: html`<b>${formatDate(getDayOfMoment(expectedAt))}</b>` })),
  ]);
}

function describeHalving({ prev, avg }: Halving): string {
  const past = prev && T('Прошлый халвинг — {d}, блок {h}.', { d: formatDate(prev.d), h: formatNumber(prev.h, 0) });
  const rule = T(
    'Каждые 210 000 блоков награда за блок уменьшается вдвое. Дата следующего считается по средней скорости блоков ({m} мин) и уточняется каждые 10 минут.',
    { m: formatNumber(avg / MINUTE, 1) },
  );
  return past ? `${past} ${rule}` : rule;
}

function openDifficultyHelp(data: NetworkDifficulty = {}): void {
  const halving = calculateNextHalving(data);
  const rows = calculateDifficultyChanges(data.history);
  const d = formatDate(rows[0]?.d);
  const paragraphs: [lead: string, text: string][] = [
    [
      T('Сложность.'),
      T(
        'Насколько трудно найти блок биткоина. Сеть пересчитывает её каждые 2016 блоков (примерно раз в две недели), чтобы блок находился в среднем за 10 минут: майнеров больше — сложность растёт, меньше — падает.',
      ),
    ],
    [T('Хешрейт.'), T('Суммарная вычислительная мощность майнеров сети (EH/s — миллион триллионов хешей в секунду).')],
    [T('Прогноз пересчёта.'), T('Считается по скорости блоков с прошлого пересчёта и уточняется с каждым блоком.')],
  ];
  if (halving) paragraphs.push([T('Халвинг.'), describeHalving(halving)]);
  if (d) paragraphs.push([T('История.'), T('История с {d}: {n} пересчётов.', { d, n: rows.length })]);
  vc.helpSheet(T('Сложность сети Bitcoin'), paragraphs);
}

registerMarketPage('mk-difficulty', (session) => {
  let showsAll = false;
  const page = new MarketPage(session, 'difficulty', (data, renderChart) => {
    const rows = calculateDifficultyChanges(data.history);
    const halving = calculateNextHalving(data);
    const forecastCards = [data.next && renderForecast(data.next), halving && renderHalving(halving)];
    return html`<div class="win">${renderToday(data, rows.at(-1), halving)}</div><div class="win mk-pair">${forecastCards}</div>${renderDifficultyCharts(data, rows, showsAll, renderChart)}`;
  });
  page.handleClicks({
    help: () => openDifficultyHelp(page.data),
    mkbell: () => marketAlertForms.form('mkDiff', () => page.render()),
    fold: () => (showsAll = !showsAll),
    range: difficultyRange.choose,
  });
  session.runEvery(SECOND, () => document.hidden || page.render());
});
