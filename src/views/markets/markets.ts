/** The overview of the market pages. Each page has a tile with its current figure. */
import { app } from '../../app/app';
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { MINUTE } from '../../foundation/time/durations';
import { getFearAndGreedName } from '../../market/datasets/fear-and-greed';
import { fetchDatasetList, getCachedDataset, findDatasetSummary } from '../../market/datasets/dataset-cache';
import { formatMillions, formatTrillions, formatLargeDollars, formatTimeLeft } from '../../market/datasets/texts';
import type { MarketDatasetId, DatasetSummaries } from '../../market/datasets/types';
import { liq } from '../../market/liq';
import './capitalisation';
import './difficulty';
import './etf';
import { renderColoredFearAndGreedValue } from './fear-and-greed';
import { renderBoldNumberColoredBySign } from './kit/page-markup';
import { COLLECTING_RETRY } from './kit/market-page';
import { registerMarketPage, bindClickHandlers } from './kit/page-session';
import './markets.css';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { formatDate } from '../../foundation/time/date-text';
import { formatPercent } from '../../foundation/text/numbers';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { isFiniteNumber } from '../../foundation/type-guards';

function createSummaryRenderer<Id extends MarketDatasetId>(
  id: Id,
  renderSummary: (summary: DatasetSummaries[Id]) => MarkupPart,
): () => MarkupPart {
  return () => {
    const summary = findDatasetSummary(getCachedDataset('list')?.items, id);
    return summary && renderSummary(summary);
  };
}

const MARKET_PAGES = [
  {
    view: 'mk-mcap',
    icon: 'globe',
    colour: '#16C784',
    title: 'Капитализация рынка',
    about: 'Стоимость всех криптовалют, объём торгов и доля Bitcoin — сейчас и за всю историю',
    line: createSummaryRenderer('mcap', ({ cap, ch24, chDay, btcD }) => {
      const change = ch24 ?? chDay;
      const figure = html`<b>${formatLargeDollars(cap)}</b> ${isFiniteNumber(change) && renderBoldNumberColoredBySign(formatPercent(change))}`;
      return (
        isFiniteNumber(cap) &&
        renderDotSeparatedUnbreakableItems([figure, isFiniteNumber(btcD) && `BTC ${formatPercent(btcD, 1, false)}`])
      );
    }),
  },
  {
    view: 'mk-fng',
    icon: 'smile',
    colour: '#F5A524',
    title: 'Индекс страха и жадности',
    about: 'Настроение криптовалютного рынка от 0 до 100 — сегодня и каждый день с 2018 года',
    line: createSummaryRenderer(
      'fng',
      ({ v, c, prev }) =>
        isFiniteNumber(v) &&
        renderDotSeparatedUnbreakableItems([
          renderColoredFearAndGreedValue(v, c),
          getFearAndGreedName(v, c),
          isFiniteNumber(prev) && T('вчера {v}', { v: prev }),
        ]),
    ),
  },
  {
    view: 'mk-difficulty',
    icon: 'pickaxe',
    colour: '#F7931A',
    title: 'Сложность сети Bitcoin',
    about: 'Сложность майнинга, её изменения и прогноз следующего пересчёта',
    line: createSummaryRenderer('difficulty', ({ difficulty, next }) => {
      const timeLeft = next?.eta && ` ${T('через {t}', { t: formatTimeLeft(next.eta - Date.now()) })}`;
      const forecast = isFiniteNumber(next?.change) && [
        translateWithMarkup('прогноз {c}', { c: renderBoldNumberColoredBySign(formatPercent(next.change)) }),
        timeLeft,
      ];
      return renderDotSeparatedUnbreakableItems([html`<b>${formatTrillions(difficulty)}</b>`, forecast]);
    }),
  },
  {
    view: 'mk-etf',
    icon: 'bank',
    colour: '#2F80FF',
    title: 'Притоки в спотовые Bitcoin-ETF',
    about: 'Сколько денег пришло в биржевые фонды биткоина в США — по дням и по фондам',
    line: createSummaryRenderer(
      'etf',
      ({ d, total }) =>
        d &&
        translateWithMarkup('{a}: {b}', {
          a: formatDate(d, 'short'),
          b: renderBoldNumberColoredBySign(formatMillions(total)),
        }),
    ),
  },
  {
    view: 'mk-liq',
    icon: 'zap',
    colour: '#FF4D5E',
    title: 'Ликвидации',
    about:
      'Принудительные закрытия позиций на Binance, Bybit, OKX, Bitget, HTX и Gate — в реальном времени, с фильтрами и уведомлениями',
    line: liq.tileLine,
  },
];

function renderTile(item: (typeof MARKET_PAGES)[number]): Markup | false {
  const { visible = true, hidden = false } = QZ.cond?.feature(item.view) ?? {};
  const hiddenMark =
    hidden && html`<span class="mk-unseen" title="${T('Пользователи не видят')}">${icon('eyeOff')}</span>`;
  return (
    visible &&
    html`<button type="button" class="card mk-tile" data-page="${item.view}"><span class="op-ic" style="--c:${item.colour}">${icon(item.icon)}</span>
    <span class="mk-tile-n"><span class="title">${T(item.title)}${hiddenMark}</span><span class="mk-note">${T(item.about)}</span></span>
    <span class="mk-tile-v">${item.line()}</span>${icon('chevR')}</button>`
  );
}

registerMarketPage('markets', (session) => {
  let collectingRetries = 0;
  const render = (): unknown =>
    session.isClosed || reconcileHtml(session.host, html`<div class="win">${MARKET_PAGES.map(renderTile)}</div>`);

  async function refresh(): Promise<void> {
    void liq.refreshTile().then(render);
    const list = await fetchDatasetList().catch(() => null);
    const isCollecting = list?.items.some(({ summary, failAt }) => !summary && !failAt);
    if (isCollecting && collectingRetries++ < COLLECTING_RETRY.times) session.runAfter(COLLECTING_RETRY.delay, refresh);
    render();
  }

  bindClickHandlers(session.host, { page: (view) => app.openFeature(view, { dir: 1 }) });
  render();
  void refresh();
  session.runEvery(MINUTE, refresh);
});
