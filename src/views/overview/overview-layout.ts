/** The structure of the overview without its figures, which `overview.ts` fills in. */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

function renderHeaderLink(label: string, page: string): Markup {
  return html`<button type="button" class="link" data-nav="${page}">${T(label)}${icon('chevR')}</button>`;
}

function renderCard(title: string, link: Markup, content: Markup, id = ''): Markup {
  return html`<section class="card" ${id && html`id="${id}"`}><div class="card-head"><h2 class="title" data-fit="13">${T(title)}</h2>${link}</div>${content}</section>`;
}

const renderSparklineFrame = (id: string): Markup => html`<div class="spark" id="${id}"><canvas></canvas></div>`;
const renderSparklineFrameWithEndDot = (id: string): Markup =>
  html`<div class="spark days" id="${id}"><canvas></canvas><i hidden></i></div>`;

const TOTAL_CARD = html`<section class="sky kpi-hero" id="kpi-total"><div id="kpi-total-in"></div>${renderSparklineFrameWithEndDot('kpi-total-days')}</section>`;

const RETURN_CARD = html`<section class="card kpi" id="kpi-ret"><div id="kpi-ret-in"></div>${renderSparklineFrame('kpi-ret-spark')}<div class="kpi-p" data-either id="kpi-ret-seg"></div></section>`;

const CATEGORY_CARD = html`<section class="card kpi" id="kpi-fund"><div id="kpi-fund-in"></div>${renderSparklineFrame('kpi-fund-spark')}</section>`;

/** The card that contains both the total and the return, used when market tiles are shown beside the portfolio. */
const TOTAL_AND_RETURN_CARD = html`<section class="sky kpi-hero" id="kpi-total"><div id="kpi-total-in"></div>
  <div id="kpi-ret"><div id="kpi-ret-in"></div>${renderSparklineFrameWithEndDot('kpi-ret-spark')}</div></section>`;

const renderMarketTile = (id: string, page: string): Markup =>
  html`<button type="button" class="card kpi tile" id="${id}" data-page="${page}"></button>`;

function renderKeyFigures(hasMarketTiles: boolean): Markup {
  const row = html`<div class="kpis" id="ov-kpis">${hasMarketTiles ? TOTAL_AND_RETURN_CARD : TOTAL_CARD}
    <div class="win">${hasMarketTiles ? renderMarketTile('mkt-cap', 'mk-mcap') : RETURN_CARD}${CATEGORY_CARD}</div></div>`;
  return hasMarketTiles
    ? html`${row}<div class="win market" id="ov-mkt">${renderMarketTile('mkt-liq', 'mk-liq')}${renderMarketTile('mkt-fng', 'mk-fng')}${renderMarketTile('mkt-etf', 'mk-etf')}</div>`
    : row;
}

function renderStructureCard(): Markup {
  const details = app.categoriesOn() ? 'portfolio' : 'assets';
  return renderCard(
    'Структура портфеля',
    renderHeaderLink('Детализация', details),
    html`<div id="ov-struct"></div>`,
    'ov-struct-card',
  );
}

function renderAssetsCard(): Markup {
  return renderCard(
    'Активы',
    renderHeaderLink('Все активы', 'assets'),
    html`<div id="ov-sort"></div><div id="ov-assets"></div>`,
    'ov-assets-card',
  );
}

function renderQuotesCard(): Markup {
  const edit = html`<button type="button" class="link" data-quotes>${T('Изменить')}${icon('edit')}</button>`;
  return renderCard('Котировки', edit, html`<div class="rows" id="ov-quotes"></div>`);
}

function renderOperationsCard(): Markup {
  return renderCard(
    'Последние операции',
    renderHeaderLink('Все операции', 'operations'),
    html`<div class="rows" id="ov-ops"></div>`,
    'ov-ops-card',
  );
}

/**
 * The card for the portfolio's chart. It has no title here, because the chart renders its title itself, on one line
 * with its controls.
 */
const CHART_CARD = html`<section class="card" id="ov-chart-card"></section>`;

/**
 * Renders the overview's cards without their figures. If `market` is true, tiles about the crypto market are shown
 * beside the portfolio's key figures.
 */
export function renderOverviewLayout({ market: hasMarketTiles }: { market: boolean }): Markup {
  const columns = html`<div class="win">${CHART_CARD}${renderAssetsCard()}</div><div class="win">${renderStructureCard()}${renderQuotesCard()}${renderOperationsCard()}</div>`;
  return html`<div id="ov-banner"></div>${renderKeyFigures(hasMarketTiles)}<div class="cols">${columns}</div>`;
}
