/** The page about the total value of all cryptocurrencies, with a list of the hundred largest. */
import { vc } from '../../app/vc';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { findLowestAndHighest, filterByRange } from '../../market/datasets/chart-range';
import { downloadOlderMarketCapHistory, addOlderMarketCapHistory } from '../../market/datasets/older-capitalisation';
import { formatLargeDollars } from '../../market/datasets/texts';
import type { Capitalisation, DayValue } from '../../market/datasets/types';
import { HISTORY_RANGES, createLinePlot, createDailyChartPoints } from './kit/daily-plots';
import {
  renderMarketCard,
  type LabelledFigure,
  renderMarketFigures,
  renderChoiceButtons,
  renderMainFigureCard,
  renderBoldNumberColoredBySign,
} from './kit/page-markup';
import { type ChartRenderer, MarketPage } from './kit/market-page';
import { createChoiceSetting, registerMarketPage, type PlotOptions } from './kit/page-session';
import { TopCoinsCard, openTopCoinsHelp } from './top-coins-card';
import { formatPercent, formatNumber } from '../../foundation/text/numbers';
import { formatDate, formatDateWithYearUnlessCurrent } from '../../foundation/time/date-text';
import { isFiniteNumber } from '../../foundation/type-guards';

const historyRange = createChoiceSetting('mkCapRange', HISTORY_RANGES, 'ALL');

function renderToday({ now = {} }: Capitalisation): Markup {
  const { cap, ch24, chDay, vol, btcD, ethD, coins } = now;
  const change = ch24 ?? chDay;
  const since = isFiniteNumber(ch24) ? T('Изменение за 24 часа') : T('Изменение с начала дня (UTC)');
  const facts: LabelledFigure[] = [
    [T('Объём за 24 ч'), formatLargeDollars(vol)],
    [T('Доля Bitcoin'), formatPercent(btcD, 1, false)],
    [T('Доля Ether'), formatPercent(ethD, 1, false)],
    [T('Монет'), formatNumber(coins || null, 0)],
  ];
  const figure = [formatLargeDollars(cap), isFiniteNumber(change) && vc.pctPill(change)];
  const knownFigures = renderMarketFigures(facts.filter(([, text]) => text !== '—'));
  return renderMainFigureCard(
    T('Капитализация рынка'),
    vc.helpBtn('mkcap'),
    figure,
    isFiniteNumber(change) && since,
    knownFigures,
  );
}

function renderStatistics(rows: readonly DayValue[]): Markup | false {
  const [first, last] = [rows[0], rows.at(-1)];
  if (!first || !last || rows.length < 2) return false;
  const [day, most] = findLowestAndHighest(rows).highest;
  const since = historyRange.now() === 'ALL' && html`<span>${T('История с {d}', { d: formatDate(first[0]) })}</span>`;
  return html`<p class="mk-facts"><span>${T('За период')} ${renderBoldNumberColoredBySign(formatPercent(last[1] / first[1] - 1))}</span>
    <span>${T('Максимум')} <b class="num">${formatLargeDollars(most * 1e9)}</b> · ${formatDateWithYearUnlessCurrent(day)}</span>${since}</p>`;
}

function createCapitalisationPlot(rows: readonly DayValue[]): PlotOptions {
  const series = { name: T('Капитализация'), color: '#16C784', area: true, points: createDailyChartPoints(rows, 1000) };
  return createLinePlot(series, { fmt: (trillions) => formatLargeDollars(trillions * 1e12) });
}

function createBitcoinSharePlot(rows: readonly DayValue[]): PlotOptions {
  const series = { name: T('Доля Bitcoin'), color: '#F7931A', points: createDailyChartPoints(rows, 100) };
  return createLinePlot(series, { mode: 'pct', fmt: (share) => formatPercent(share, 1, false) });
}

function renderHistories({ history = [], dom = [] }: Capitalisation, renderChart: ChartRenderer): Markup {
  const rows = filterByRange(history, historyRange.now());
  // The length is part of the version, because the history of earlier years arrives later than the other data.
  const plotVersion = `${historyRange.now()} ${history.length}`;
  const capitalisationContent = [
    renderChart('worth', 'lines', plotVersion, () => createCapitalisationPlot(rows)),
    renderStatistics(rows),
  ];
  const shareContent =
    dom.length > 2 &&
    renderChart('share', 'lines', plotVersion, () => createBitcoinSharePlot(filterByRange(dom, historyRange.now())));
  return html`<div class="win mk-pair">${renderMarketCard(T('Капитализация'), renderChoiceButtons(historyRange, 'range'), capitalisationContent)}${shareContent && renderMarketCard(T('Доля Bitcoin'), null, shareContent)}</div>`;
}

function describeHistory(data: Capitalisation): string {
  const historySource = data.histSource ?? data.source;
  const isExtended = addOlderMarketCapHistory(data).history?.length !== data.history?.length;
  return [
    historySource && T('Графики — по данным {s}.', { s: historySource.name }),
    isExtended && T('Ранние годы — по дневным закрытиям TradingView (CRYPTOCAP:TOTAL и BTC.D).'),
  ]
    .filter(Boolean)
    .join(' ');
}

function openCapitalisationHelp(data: Capitalisation = {}): void {
  const history = describeHistory(data);
  vc.helpSheet(T('Капитализация рынка'), [
    [
      T('Капитализация.'),
      T(
        'Стоимость всех криптовалют вместе: цена каждой монеты, умноженная на число монет в обращении. Сейчас — по данным CoinGecko, сервер обновляет её каждые 10 минут.',
      ),
    ],
    [
      T('Доля Bitcoin.'),
      T(
        'Какая часть капитализации всего рынка приходится на Bitcoin. Растёт, когда деньги уходят из альткоинов в Bitcoin, падает — когда наоборот.',
      ),
    ],
    ...(history ? [[T('История.'), history] as const] : []),
  ]);
}

registerMarketPage('mk-mcap', (session) => {
  const topCoinsCard = new TopCoinsCard(session, () => page.render());
  const page = new MarketPage(
    session,
    'mcap',
    (data, renderChart) =>
      html`<div class="win">${renderToday(data)}</div>${renderHistories(addOlderMarketCapHistory(data), renderChart)}<div class="win">${topCoinsCard.render()}</div>`,
  );
  page.handleClicks({
    help: (id) => (id === 'mktop' ? openTopCoinsHelp() : openCapitalisationHelp(page.data)),
    range: historyRange.choose,
    ...topCoinsCard.clickHandlers,
  });
  void downloadOlderMarketCapHistory().then(() => page.render());
});
