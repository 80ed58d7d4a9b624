/** The structure of the overview. The figures are added with the first price update. */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

function headLink(label: string, page: string): Markup {
  return html`<button type="button" class="link" data-nav="${page}">${T(label)}${icon('chevR')}</button>`;
}

function card(title: string, link: Markup, content: Markup, id = ''): Markup {
  return html`<section class="card" ${id && html`id="${id}"`}><div class="card-head"><h2 class="title" data-fit="13">${T(title)}</h2>${link}</div>${content}</section>`;
}

const line = (id: string): Markup => html`<div class="spark" id="${id}"><canvas></canvas></div>`;
const openLine = (id: string): Markup => html`<div class="spark days" id="${id}"><canvas></canvas><i hidden></i></div>`;

const TOTAL = html`<section class="sky kpi-hero" id="kpi-total"><div id="kpi-total-in"></div>${openLine('kpi-total-days')}</section>`;

const RETURN = html`<section class="card kpi" id="kpi-ret"><div id="kpi-ret-in"></div>${line('kpi-ret-spark')}<div class="kpi-p" data-either id="kpi-ret-seg"></div></section>`;

const CATEGORY = html`<section class="card kpi" id="kpi-fund"><div id="kpi-fund-in"></div>${line('kpi-fund-spark')}</section>`;

/** The card that contains both the total and the return, used when market tiles are shown beside the portfolio. */
const TOTAL_WITH_RETURN = html`<section class="sky kpi-hero" id="kpi-total"><div id="kpi-total-in"></div>
  <div id="kpi-ret"><div id="kpi-ret-in"></div>${openLine('kpi-ret-spark')}</div></section>`;

const tile = (id: string, page: string): Markup =>
  html`<button type="button" class="card kpi tile" id="${id}" data-page="${page}"></button>`;

function figures(hasMarketTiles: boolean): Markup {
  const row = html`<div class="kpis" id="ov-kpis">${hasMarketTiles ? TOTAL_WITH_RETURN : TOTAL}
    <div class="win">${hasMarketTiles ? tile('mkt-cap', 'mk-mcap') : RETURN}${CATEGORY}</div></div>`;
  return hasMarketTiles
    ? html`${row}<div class="win market" id="ov-mkt">${tile('mkt-liq', 'mk-liq')}${tile('mkt-fng', 'mk-fng')}${tile('mkt-etf', 'mk-etf')}</div>`
    : row;
}

function structure(): Markup {
  const details = app.categoriesOn() ? 'portfolio' : 'assets';
  return card(
    'Структура портфеля',
    headLink('Детализация', details),
    html`<div id="ov-struct"></div>`,
    'ov-struct-card',
  );
}

function assets(): Markup {
  return card(
    'Активы',
    headLink('Все активы', 'assets'),
    html`<div id="ov-sort"></div><div id="ov-assets"></div>`,
    'ov-assets-card',
  );
}

function quotes(): Markup {
  const edit = html`<button type="button" class="link" data-quotes>${T('Изменить')}${icon('edit')}</button>`;
  return card('Котировки', edit, html`<div class="rows" id="ov-quotes"></div>`);
}

function operations(): Markup {
  return card(
    'Последние операции',
    headLink('Все операции', 'operations'),
    html`<div class="rows" id="ov-ops"></div>`,
    'ov-ops-card',
  );
}

/** The chart renders its own title, because the title is on one line with the chart's controls. */
const DYNAMICS = html`<section class="card" id="ov-chart-card"></section>`;

/** Renders the structure. With `hasMarketTiles`, tiles about the market are shown beside the portfolio. */
export function layout({ market: hasMarketTiles }: { market: boolean }): Markup {
  const columns = html`<div class="win">${DYNAMICS}${assets()}</div><div class="win">${structure()}${quotes()}${operations()}</div>`;
  return html`<div id="ov-banner"></div>${figures(hasMarketTiles)}<div class="cols">${columns}</div>`;
}
