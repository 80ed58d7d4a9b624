/** The overview, which is the app's first screen. It shows the portfolio's value, its return and its assets. */
import { app } from '../../app/app';
import { isEmpty } from '../../app/empty';
import { UpdateWhenVisible } from '../../app/kit/update-when-visible';
import { quoteForms } from '../../app/quotes/quotes-editor';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { hasPortfolioMarks } from '../../charts/widgets/notes/marks';
import { PortfolioChart } from '../../charts/widgets/portfolio-chart';
import { engine } from '../../diary/engine';
import type { Diary, LiveView } from '../../diary/types';
import { forms } from '../../forms/forms';
import { i18n, T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { waitForPaint } from '../../foundation/time/waiting';
import { drawKeyFigureLines, updateKeyFigures } from './cards';
import { pickCategory } from './category-picker';
import { showFirstStep } from './first-step';
import { DEFAULT_ROW_COUNT, calculateVisibleRows } from './fit-assets';
import { alignBackdropToCard } from './horizon';
import { layout } from './layout';
import { updateAssetTable, updateRecentOperations, updateQuoteList } from './lists';
import { renderMarketTiles, startMarketTileUpdates } from './market-tiles';
import { choosePeriod, openPeriodMenu } from './return-card';
import './overview.css';
import { sparkTipHide } from '../../foundation/ui/tips/sparkline-tooltips';
import { $, setHtml, haptic } from '../../foundation/ui/elements';
import { fitAll } from '../../foundation/ui/fit-text';
import { closestTarget } from '../../foundation/ui/click-delegation';

/** The state of the open screen. */
interface Shown {
  host: HTMLElement;
  /** The diary that is shown. `layoutKey` contains everything else that decides the page's layout. */
  doc: Diary;
  form: string;
  ring: ReturnType<typeof vc.StructDonut> | null;
  chart: PortfolioChart | null;
  /** The table is updated only while it is visible, because it is the slowest part of a price update. */
  table: UpdateWhenVisible;
  leave: (() => void)[];
}

let shown: Shown | null = null;
let leaveFirstStep: (() => void) | null = null;
/**
 * The number of rows that the asset table shows. It is kept when the user leaves the screen, because the same number
 * will probably fit again.
 */
let rows = DEFAULT_ROW_COUNT;

/**
 * Whether the asset table may be drawn. It waits until the app has started, because it needs the cost basis of the
 * whole journal and lies below the visible part of the page.
 */
let started = false;

/**
 * Work that is postponed to the next frame: everything that measures elements, and drawings that depend on their size.
 * The browser then computes the layout only once.
 */
const due = { frame: false, quotes: false };

function settle(): void {
  due.frame = false;
  const { live } = app;
  if (!shown || !live) return;
  const { host, ring: donut } = shown;
  donut?.update(live);
  const fittingRows = calculateVisibleRows(host);
  if (fittingRows !== null && fittingRows !== rows) {
    rows = fittingRows;
    updateAssetTable(host, live, rows);
  }
  fitAll(host);
  drawKeyFigureLines(host, live);
  if (due.quotes) vc.drawSparks(host);
  due.quotes = false;
}

function settleSoon(): void {
  if (due.frame) return;
  due.frame = true;
  requestAnimationFrame(settle);
}

function redrawCards(): void {
  if (!shown || !app.live) return;
  updateKeyFigures(shown.host, app.live);
  settleSoon();
}

function listAssets(): void {
  if (!shown || !app.live || !started) return;
  updateAssetTable(shown.host, app.live, rows);
  settleSoon();
}

function finishStart(): void {
  started = true;
  shown?.table.renew();
}

function update(live: LiveView): void {
  if (!shown) return;
  updateKeyFigures(shown.host, live);
  shown.table.renew();
  settleSoon();
  due.quotes = updateQuoteList(shown.host) || due.quotes;
  updateRecentOperations(shown.host);
  shown.chart?.live(live);
}

function openCategory(): void {
  if (app.categoriesOn()) app.go('portfolio');
  else pickCategory(redrawCards);
}

function openPage(id: string, options?: { dir: 1 }): void {
  haptic();
  app.openFeature(id, options);
}

/** The handlers of clicks by selector. Only the first one that matches is called. */
const PRESSES: readonly (readonly [selector: string, answer: (element: HTMLElement) => unknown])[] = [
  ['[data-cur]', () => vc.cycleCur()],
  ['[data-ret]', ({ dataset }) => choosePeriod(dataset['ret'] ?? '', redrawCards)],
  ['[data-retpick]', (button) => openPeriodMenu(button, redrawCards)],
  ['[data-page]', ({ dataset }) => openPage(dataset['page'] ?? '', { dir: 1 })],
  ['[data-quotes]', () => quoteForms.quotesEditor()],
  [
    '[data-quote]',
    ({ dataset }) => {
      const item = app.quoteList()[Number(dataset['quote'])];
      if (item) vc.quoteSheet(item);
    },
  ],
  ['[data-asset]', ({ dataset }) => forms.assetDetail(dataset['asset'] ?? '')],
  ['[data-stakeend]', ({ dataset }) => QZ.staking?.detail(dataset['stakeend'] ?? '')],
  ['[data-op]', ({ dataset }) => forms.opForm(null, dataset['op'])],
  [
    '[data-kpipick]',
    () => {
      haptic();
      pickCategory(redrawCards);
    },
  ],
  ['#kpi-ret-spark', () => openPage('analytics')],
  ['[data-category], #kpi-fund-spark', openCategory],
];

function press(event: Event): void {
  for (const [selector, handler] of PRESSES) {
    const element = closestTarget(event, selector);
    if (!element) continue;
    handler(element);
    return;
  }
}

function formNow(): string {
  const hasMarketTiles = native.desktop && vc.wide();
  return [hasMarketTiles, app.categoriesOn(), hasPortfolioMarks(), engine.curList(), i18n.wording].join(' ');
}

/**
 * Updates the open page after an edit instead of rendering it again, so that the chart keeps its position. Returns
 * false if the page must be rendered again.
 */
function follow(live: LiveView): boolean {
  const doc = engine.get();
  if (!shown || !doc || isEmpty(doc) || shown.doc !== doc || shown.form !== formNow()) return false;
  shown.chart?.follow();
  update(live);
  return true;
}

function render(host: HTMLElement): void {
  const doc = engine.get();
  if (!doc || isEmpty(doc)) {
    leaveFirstStep = showFirstStep(host);
    QZ.cond?.mountBanner($('#ov-banner', host));
    return;
  }
  const hasMarketTiles = native.desktop && vc.wide();
  setHtml(host, layout({ market: hasMarketTiles }));
  const donutElement = $('#ov-struct', host);
  const donut = donutElement && vc.StructDonut(donutElement, { size: 150, thick: 20 });
  const chartElement = $('#ov-chart-card', host);
  const chart = chartElement && new PortfolioChart(chartElement, { tall: true, heading: T('Динамика портфеля') });
  const assetTable = new UpdateWhenVisible(() => $('#ov-assets tbody', host), listAssets);
  shown = {
    host,
    doc,
    form: formNow(),
    ring: donut,
    chart,
    table: assetTable,
    leave: [alignBackdropToCard(host, $('#kpi-total', host))],
  };
  host.addEventListener('click', press);
  if (hasMarketTiles) shown.leave.push(startMarketTileUpdates(host));
  QZ.cond?.mountBanner($('#ov-banner', host));
  const assets = $('#ov-assets-card', host);
  if (assets) vc.bindSort(assets, listAssets);
  if (!app.live) return;
  if (!started) void waitForPaint().then(finishStart);
  // The page is filled at once and not in the next frame, because it needs its full height for the previous scroll
  // position to be restored.
  donut?.update(app.live);
  update(app.live);
}

function destroy(): void {
  leaveFirstStep?.();
  leaveFirstStep = null;
  if (!shown) return;
  const { chart, ring: donut, table: assetTable, leave: cleanups } = shown;
  shown = null;
  chart?.destroy();
  donut?.destroy();
  assetTable.destroy();
  for (const cleanup of cleanups) cleanup();
  sparkTipHide();
}

views['overview'] = {
  render,
  update,
  follow,
  redraw() {
    due.quotes = true;
    shown?.chart?.redraw();
    if (shown) renderMarketTiles(shown.host);
    if (app.live) update(app.live);
  },
  destroy,
};

/** The animated theme shows the market's mood as a word on the card with the total. */
QZ.on('weather', redrawCards);
