/** The page about liquidations, with a summary of a period, a chart, tables and a list of the newest ones. */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { SECOND } from '../../foundation/time/durations';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { serverOn } from '../../market/requests/app-server';
import { liq } from '../../market/liq';
import {
  updateLiquidationFilter,
  filt,
  PAGE_SIZES,
  PERIODS,
  resetLiquidationFilter,
} from '../../market/liquidations/filter';
import { loadStoredSummary, fetchFilteredSummary } from '../../market/liquidations/page-summary';
import { PagedFeed } from '../../market/liquidations/paged-feed';
import { refreshStoredCoins } from '../../market/liquidations/requests';
import { renderMissingData, renderSingleCard } from '../markets/kit/pieces';
import { updateScrollShadows, bindTableEvents } from '../markets/kit/table';
import {
  registerMarketPage,
  bindClickHandlers,
  getTimingOverride,
  type PageSession,
} from '../markets/kit/page-session';
import { LiqChart } from './chart';
import { renderLiquidationFeed } from './feed';
import { openLiquidationFilter } from './filter-sheet';
import { openOnChart } from './open-on-chart';
import { openRules, ruleForm } from './rules';
import { renderSummaryCard, renderSummaryTables } from './summary';
import './liquidations.css';
import { setHtml, $ } from '../../foundation/ui/elements';
import { menu } from '../../foundation/ui/menus/menus';
import { fitAll } from '../../foundation/ui/fit-text';
import { renew } from '../../foundation/ui/reconcile-html';

const SUMMARY_EVERY = 30 * SECOND;

const LAYOUT = html`<div class="liq-page"><div class="mk-page"><div class="win"><section class="card" id="liq-sum"></section><section class="card" id="liq-chart"></section></div>
  <div class="win" id="liq-tables"></div></div><div class="win"><section class="card" id="liq-feed"></section></div></div>`;

class LiquidationsPage {
  private sum = loadStoredSummary(filt());
  /** Whether the visible summary still belongs to the previous filter. */
  private outdated = false;
  private failed = false;
  private request = 0;
  private feed: PagedFeed;
  private readonly chart: LiqChart;

  constructor(private readonly visit: PageSession) {
    setHtml(visit.host, LAYOUT);
    this.chart = new LiqChart(visit, this.part('chart'));
    this.feed = this.newFeed();
    void this.feed.start();
    void this.loadSummary();
    void refreshStoredCoins();
    bindClickHandlers(visit.host, this.presses());
    bindTableEvents(visit.host);
    visit.every(getTimingOverride('QZ_LIQ_POLL_MS', 3 * SECOND), () => document.hidden || this.feed.tick());
    visit.onEnd(() => this.feed.stop());
  }

  private part(name: string): HTMLElement {
    return $(`#liq-${name}`, this.visit.host) ?? this.visit.host;
  }

  private newFeed(): PagedFeed {
    return new PagedFeed(
      filt(),
      () => renderLiquidationFeed(this.part('feed'), this.feed),
      getTimingOverride('QZ_LIQ_RETRY_MS', 5 * SECOND),
    );
  }

  private drawSummary(): void {
    if (this.visit.over) return;
    const { host } = this.visit;
    renew(this.part('sum'), renderSummaryCard(filt(), this.sum, this.failed));
    renew(this.part('tables'), this.sum ? renderSummaryTables(this.sum, host.clientWidth) : html``);
    host.classList.toggle('liq-outdated', this.outdated);
    fitAll(host);
    updateScrollShadows(host);
  }

  private async loadSummary(): Promise<void> {
    const request = ++this.request;
    this.drawSummary();
    this.visit.after(SUMMARY_EVERY, () => request === this.request && this.loadSummary());
    const response = await fetchFilteredSummary(filt()).catch(() => null);
    if (request !== this.request) return;
    if (response || this.outdated) this.sum = response;
    this.failed = !response;
    this.outdated = false;
    this.drawSummary();
  }

  private renewSummary(): void {
    app.save();
    this.outdated = true;
    this.failed = false;
    void this.loadSummary();
  }

  private renewFeed(): void {
    app.save();
    this.feed.stop();
    this.feed = this.newFeed();
    void this.feed.load(1);
  }

  private applyFilter(): void {
    // The page may have been drawn again while the filter was open.
    if (this.visit.over) {
      app.save();
      if (app.view === 'mk-liq') app.rerender();
      return;
    }
    this.renewSummary();
    this.renewFeed();
    this.chart.showRange();
  }

  private pick(name: string, button: HTMLElement): void {
    if (name === 'period')
      menu(button, PERIODS, filt().h, (periodHours) => {
        updateLiquidationFilter({ h: periodHours });
        this.renewSummary();
      });
    else
      menu(
        button,
        PAGE_SIZES.map((size) => [`${size}`, `${size}`]),
        `${filt().size}`,
        (size) => {
          updateLiquidationFilter({ size });
          this.renewFeed();
        },
      );
  }

  private presses(): ClickHandlers {
    return {
      coin: (ticker) => {
        updateLiquidationFilter({ sym: ticker === filt().sym ? '' : ticker });
        this.applyFilter();
      },
      reset: () => {
        resetLiquidationFilter();
        this.applyFilter();
      },
      filter: () => openLiquidationFilter(this.sum, () => this.applyFilter()),
      uipick: (name, button) => this.pick(name, button),
      page: (index) => {
        if (Number(index) + 1 === this.feed.page) return;
        void this.feed.load(Number(index) + 1);
        this.part('feed').scrollIntoView({ behavior: 'smooth', block: 'start' });
      },
      rules: () => openRules(() => this.drawSummary()),
      liq: (id, _, event) =>
        openOnChart(
          this.feed.items.find((item) => `${item.id}` === id),
          event,
        ),
      biggest: (_value, _pressed, event) => openOnChart(this.sum?.biggest, event),
    };
  }
}

registerMarketPage('mk-liq', (visit) =>
  serverOn()
    ? new LiquidationsPage(visit)
    : setHtml(
        visit.host,
        renderSingleCard(
          renderMissingData(T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.'), 'cloud'),
        ),
      ),
);

/** The members that this page adds to the module `liq`. */
export const liqScreens = { openOnChart, openRules, ruleForm };
Object.assign(liq, liqScreens);
