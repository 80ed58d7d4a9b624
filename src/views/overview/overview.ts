/** The first screen: what the portfolio is worth, how it goes and what it is made of. */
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

/** What lives as long as the screen shows. */
interface Shown {
  host: HTMLElement;
  /** The diary, and all by which the page is laid out. */
  doc: Diary;
  form: string;
  ring: ReturnType<typeof vc.StructDonut> | null;
  chart: PortfolioChart | null;
  /** Laying out the table is the dearest part of a tick. */
  table: UpdateWhenVisible;
  leave: (() => void)[];
}

let shown: Shown | null = null;
let leaveFirstStep: (() => void) | null = null;
/** Outlives the screen: the next one begins with as many rows as fitted last. */
let rows = DEFAULT_ROW_COUNT;

/** The table lies below the first screen, and needs the costs of the whole journal: the app's start doesn't wait for it. */
let started = false;

/** What waits for the next frame, which lays the page out anyway: all that measures, and all that is drawn to measure. */
const due = { frame: false, quotes: false };

function settle(): void {
  due.frame = false;
  const { live } = app;
  if (!shown || !live) return;
  const { host, ring } = shown;
  ring?.update(live);
  const fitting = calculateVisibleRows(host);
  if (fitting !== null && fitting !== rows) {
    rows = fitting;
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

/** The first row that is meant answers. */
const PRESSES: readonly (readonly [selector: string, answer: (pressed: HTMLElement) => unknown])[] = [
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
  for (const [selector, answer] of PRESSES) {
    const meant = closestTarget(event, selector);
    if (!meant) continue;
    answer(meant);
    return;
  }
}

function formNow(): string {
  const market = native.desktop && vc.wide();
  return [market, app.categoriesOn(), hasPortfolioMarks(), engine.curList(), i18n.wording].join(' ');
}

/** An entry changes figures and rows: the page that they stand on stays, and the chart keeps its place. */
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
  const market = native.desktop && vc.wide();
  setHtml(host, layout({ market }));
  const structure = $('#ov-struct', host);
  const ring = structure && vc.StructDonut(structure, { size: 150, thick: 20 });
  const dynamics = $('#ov-chart-card', host);
  const chart = dynamics && new PortfolioChart(dynamics, { tall: true, heading: T('Динамика портфеля') });
  const table = new UpdateWhenVisible(() => $('#ov-assets tbody', host), listAssets);
  shown = { host, doc, form: formNow(), ring, chart, table, leave: [alignBackdropToCard(host, $('#kpi-total', host))] };
  host.addEventListener('click', press);
  if (market) shown.leave.push(startMarketTileUpdates(host));
  QZ.cond?.mountBanner($('#ov-banner', host));
  const assets = $('#ov-assets-card', host);
  if (assets) vc.bindSort(assets, listAssets);
  if (!app.live) return;
  if (!started) void waitForPaint().then(finishStart);
  // Now, not with the next frame: the page is put back where it was scrolled to, and needs its full height.
  ring?.update(app.live);
  update(app.live);
}

function destroy(): void {
  leaveFirstStep?.();
  leaveFirstStep = null;
  if (!shown) return;
  const { chart, ring, table, leave } = shown;
  shown = null;
  chart?.destroy();
  ring?.destroy();
  table.destroy();
  for (const stop of leave) stop();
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

/** The living theme has another mood, and a word for it on the main card. */
QZ.on('weather', redrawCards);
