/** The overview, which is the app's first screen. It shows the portfolio's value, its return and its assets. */
import { app } from '../../app/app';
import { isDiaryEmptyExceptNotes } from '../../app/is-diary-empty';
import { VisibleElementUpdater } from '../../app/kit/visible-element-updater';
import { quoteForms } from '../../app/quotes/quotes-editor';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { hasPortfolioTradeMarks } from '../../charts/widgets/annotations/trade-marks';
import { PortfolioChart } from '../../charts/widgets/portfolio-chart';
import { engine } from '../../diary/engine';
import type { Diary, LiveView } from '../../diary/types';
import { forms } from '../../forms/forms';
import { i18n, T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { waitForPaint } from '../../foundation/time/waiting';
import { drawKeyFigureSparklines, updateKeyFigures } from './key-figure-cards';
import { openCategoryPicker } from './category-picker';
import { showWelcomeCardAndAlignBackdrop } from './welcome-card';
import { DEFAULT_ROW_COUNT, countFittingAssetRows } from './visible-rows';
import { keepBackdropAlignedToCard } from './align-backdrop';
import { renderOverviewLayout } from './overview-layout';
import { updateAssetTable, updateRecentOperations, updateQuoteListIfChanged } from './overview-lists';
import { renderMarketTiles, startMarketTileUpdates } from './market-tiles';
import { saveReturnPeriod, openReturnPeriodMenu } from './return-card';
import './overview.css';
import { hideSparklineTooltip } from '../../foundation/ui/tips/sparkline-tooltips';
import { $, setHtml, vibrate } from '../../foundation/ui/elements';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

interface OverviewScreen {
  host: HTMLElement;
  /** The diary for which the page was rendered. When another diary is open, the page must be rendered again. */
  doc: Diary;
  /**
   * Describes everything that decides the page's layout, such as the window's width, the settings and the language.
   * When it changes, the page must be rendered again.
   */
  layoutKey: string;
  donut: ReturnType<typeof vc.StructDonut> | null;
  chart: PortfolioChart | null;
  /** Updates the asset table only while it is visible, because the table is the slowest part of a price update. */
  assetTable: VisibleElementUpdater;
  cleanups: (() => void)[];
}

let currentScreen: OverviewScreen | null = null;
let stopAligningBackdrop: (() => void) | null = null;
/**
 * The number of rows that the asset table shows. It is kept when the user leaves the screen, because the same number
 * will probably fit again.
 */
let visibleRowCount = DEFAULT_ROW_COUNT;

/**
 * Whether the overview has been painted for the first time since the app started. The asset table is drawn only
 * afterwards, because it is slow: it needs the cost basis, which is calculated from the whole journal.
 */
let hasStarted = false;

/**
 * Whether an update is scheduled for the next frame, and whether it must also draw the small charts of the quotes.
 * Everything that measures elements waits for this frame, so that the browser computes the layout only once.
 */
const pendingUpdates = { frame: false, quotes: false };

function finishUpdate(): void {
  pendingUpdates.frame = false;
  const { live } = app;
  if (!currentScreen || !live) return;
  const { host, donut } = currentScreen;
  donut?.update(live);
  const fittingRows = countFittingAssetRows(host);
  if (fittingRows !== null && fittingRows !== visibleRowCount) {
    visibleRowCount = fittingRows;
    updateAssetTable(host, live, visibleRowCount);
  }
  fitMarkedTexts(host);
  drawKeyFigureSparklines(host, live);
  if (pendingUpdates.quotes) vc.drawSparks(host);
  pendingUpdates.quotes = false;
}

function scheduleFinish(): void {
  if (pendingUpdates.frame) return;
  pendingUpdates.frame = true;
  requestAnimationFrame(finishUpdate);
}

function redrawCards(): void {
  if (!currentScreen || !app.live) return;
  updateKeyFigures(currentScreen.host, app.live);
  scheduleFinish();
}

function drawAssetTable(): void {
  if (!currentScreen || !app.live || !hasStarted) return;
  updateAssetTable(currentScreen.host, app.live, visibleRowCount);
  scheduleFinish();
}

function drawTableAfterStart(): void {
  hasStarted = true;
  currentScreen?.assetTable.update();
}

function update(live: LiveView): void {
  if (!currentScreen) return;
  updateKeyFigures(currentScreen.host, live);
  currentScreen.assetTable.update();
  scheduleFinish();
  pendingUpdates.quotes = updateQuoteListIfChanged(currentScreen.host) || pendingUpdates.quotes;
  updateRecentOperations(currentScreen.host);
  currentScreen.chart?.live(live);
}

function openCategory(): void {
  if (app.categoriesOn()) app.go('portfolio');
  else openCategoryPicker(redrawCards);
}

function openFeaturePage(id: string, options?: { dir: 1 }): void {
  vibrate();
  app.openFeature(id, options);
}

/** The handlers of clicks by selector. Only the first one that matches is called. */
const CLICK_HANDLERS: readonly (readonly [selector: string, answer: (element: HTMLElement) => unknown])[] = [
  ['[data-cur]', () => vc.cycleCur()],
  ['[data-ret]', ({ dataset }) => saveReturnPeriod(dataset['ret'] ?? '', redrawCards)],
  ['[data-retpick]', (button) => openReturnPeriodMenu(button, redrawCards)],
  ['[data-page]', ({ dataset }) => openFeaturePage(dataset['page'] ?? '', { dir: 1 })],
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
      vibrate();
      openCategoryPicker(redrawCards);
    },
  ],
  ['#kpi-ret-spark', () => openFeaturePage('analytics')],
  ['[data-category], #kpi-fund-spark', openCategory],
];

function handleClick(event: Event): void {
  for (const [selector, handler] of CLICK_HANDLERS) {
    const element = findClosestTarget(event, selector);
    if (!element) continue;
    handler(element);
    return;
  }
}

function getLayoutKey(): string {
  const hasMarketTiles = native.desktop && vc.wide();
  return [hasMarketTiles, app.categoriesOn(), hasPortfolioTradeMarks(), engine.curList(), i18n.wording].join(' ');
}

/**
 * Updates the open page after an edit instead of rendering it again, so that the chart keeps its position. Returns
 * false if the page must be rendered again.
 */
function updateAfterEdit(live: LiveView): boolean {
  const doc = engine.get();
  if (
    !currentScreen ||
    !doc ||
    isDiaryEmptyExceptNotes(doc) ||
    currentScreen.doc !== doc ||
    currentScreen.layoutKey !== getLayoutKey()
  )
    return false;
  currentScreen.chart?.reloadAfterEdit();
  update(live);
  return true;
}

function render(host: HTMLElement): void {
  const doc = engine.get();
  if (!doc || isDiaryEmptyExceptNotes(doc)) {
    stopAligningBackdrop = showWelcomeCardAndAlignBackdrop(host);
    QZ.cond?.mountBanner($('#ov-banner', host));
    return;
  }
  const hasMarketTiles = native.desktop && vc.wide();
  setHtml(host, renderOverviewLayout({ market: hasMarketTiles }));
  const donutElement = $('#ov-struct', host);
  const donut = donutElement && vc.StructDonut(donutElement, { size: 150, thick: 20 });
  const chartElement = $('#ov-chart-card', host);
  const chart = chartElement && new PortfolioChart(chartElement, { tall: true, heading: T('Динамика портфеля') });
  const assetTable = new VisibleElementUpdater(() => $('#ov-assets tbody', host), drawAssetTable);
  currentScreen = {
    host,
    doc,
    layoutKey: getLayoutKey(),
    donut,
    chart,
    assetTable,
    cleanups: [keepBackdropAlignedToCard(host, $('#kpi-total', host))],
  };
  host.addEventListener('click', handleClick);
  if (hasMarketTiles) currentScreen.cleanups.push(startMarketTileUpdates(host));
  QZ.cond?.mountBanner($('#ov-banner', host));
  const assets = $('#ov-assets-card', host);
  if (assets) vc.bindSort(assets, drawAssetTable);
  if (!app.live) return;
  if (!hasStarted) void waitForPaint().then(drawTableAfterStart);
  // The page is filled at once and not in the next frame, because it needs its full height for the previous scroll
  // position to be restored.
  donut?.update(app.live);
  update(app.live);
}

function destroy(): void {
  stopAligningBackdrop?.();
  stopAligningBackdrop = null;
  if (!currentScreen) return;
  const { chart, donut, assetTable, cleanups } = currentScreen;
  currentScreen = null;
  chart?.destroy();
  donut?.destroy();
  assetTable.destroy();
  for (const cleanup of cleanups) cleanup();
  hideSparklineTooltip();
}

views['overview'] = {
  render,
  update,
  follow: updateAfterEdit,
  redraw() {
    pendingUpdates.quotes = true;
    currentScreen?.chart?.redraw();
    if (currentScreen) renderMarketTiles(currentScreen.host);
    if (app.live) update(app.live);
  },
  destroy,
};

/**
 * Animated themes send this event when their word for the market's mood may have changed. The card with the total shows
 * this word.
 */
on('weather', redrawCards);
