/** The page about liquidations, with a summary of a period, a chart, tables and a list of single liquidations. */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { SECOND } from '../../foundation/time/durations';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { isServerConfigured } from '../../market/requests/app-server';
import { liq } from '../../market/liq';
import {
  updateLiquidationFilterWithoutSaving,
  getLiquidationFilter,
  PAGE_SIZES,
  SUMMARY_PERIODS,
  resetLiquidationFilterKeepingSummaryPeriod,
} from '../../market/liquidations/filter';
import { loadStoredUnfilteredSummary, fetchFilteredSummary } from '../../market/liquidations/page-summary';
import { PagedLiquidationFeed } from '../../market/liquidations/paged-feed';
import { refreshLiquidatedCoins } from '../../market/liquidations/requests';
import { renderEmptyOrLoadingState, renderSingleCard } from '../markets/kit/page-markup';
import { updateScrollShadows, bindEnterKeyAndScrollShadows } from '../markets/kit/table';
import {
  registerMarketPage,
  bindClickHandlers,
  getOverridableDurationMs,
  type MarketPageSession,
} from '../markets/kit/page-session';
import { LiquidationChart } from './liquidation-chart';
import { renderLiquidationFeed } from './liquidation-feed';
import { openLiquidationFilter } from './filter-sheet';
import { openLiquidationOnChart } from './open-on-chart';
import { openLiquidationAlerts, openLiquidationAlertForm } from './liquidation-alerts';
import { renderLiquidationSummaryCard, renderLiquidationSummaryTables } from './summary';
import './liquidations.css';
import { setHtml, $ } from '../../foundation/ui/elements';
import { openDropdownMenu } from '../../foundation/ui/menus/menus';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

const SUMMARY_INTERVAL = 30 * SECOND;

const LAYOUT = html`<div class="liq-page"><div class="mk-page"><div class="win"><section class="card" id="liq-sum"></section><section class="card" id="liq-chart"></section></div>
  <div class="win" id="liq-tables"></div></div><div class="win"><section class="card" id="liq-feed"></section></div></div>`;

class LiquidationsPage {
  private summary = loadStoredUnfilteredSummary(getLiquidationFilter());
  /** Whether the visible summary still belongs to the previous filter or period. */
  private isOutdated = false;
  private hasFailed = false;
  private latestRequest = 0;
  private feed: PagedLiquidationFeed;
  private readonly chart: LiquidationChart;

  constructor(private readonly session: MarketPageSession) {
    setHtml(session.host, LAYOUT);
    this.chart = new LiquidationChart(session, this.getElement('chart'));
    this.feed = this.createFeed();
    void this.feed.start();
    void this.loadSummary();
    void refreshLiquidatedCoins();
    bindClickHandlers(session.host, this.createClickHandlers());
    bindEnterKeyAndScrollShadows(session.host);
    session.runEvery(
      getOverridableDurationMs('QZ_LIQ_POLL_MS', 3 * SECOND),
      () => document.hidden || this.feed.loadNewRows(),
    );
    session.onClose(() => this.feed.stop());
  }

  private getElement(name: string): HTMLElement {
    return $(`#liq-${name}`, this.session.host) ?? this.session.host;
  }

  private createFeed(): PagedLiquidationFeed {
    return new PagedLiquidationFeed(
      getLiquidationFilter(),
      () => renderLiquidationFeed(this.getElement('feed'), this.feed),
      getOverridableDurationMs('QZ_LIQ_RETRY_MS', 5 * SECOND),
    );
  }

  private drawSummary(): void {
    if (this.session.isClosed) return;
    const { host } = this.session;
    reconcileHtml(
      this.getElement('sum'),
      renderLiquidationSummaryCard(getLiquidationFilter(), this.summary, this.hasFailed),
    );
    reconcileHtml(
      this.getElement('tables'),
      this.summary ? renderLiquidationSummaryTables(this.summary, host.clientWidth) : html``,
    );
    host.classList.toggle('liq-outdated', this.isOutdated);
    fitMarkedTexts(host);
    updateScrollShadows(host);
  }

  private async loadSummary(): Promise<void> {
    const request = ++this.latestRequest;
    this.drawSummary();
    this.session.runAfter(SUMMARY_INTERVAL, () => request === this.latestRequest && this.loadSummary());
    const response = await fetchFilteredSummary(getLiquidationFilter()).catch(() => null);
    if (request !== this.latestRequest) return;
    if (response || this.isOutdated) this.summary = response;
    this.hasFailed = !response;
    this.isOutdated = false;
    this.drawSummary();
  }

  private reloadSummary(): void {
    app.save();
    this.isOutdated = true;
    this.hasFailed = false;
    void this.loadSummary();
  }

  private reloadFeed(): void {
    app.save();
    this.feed.stop();
    this.feed = this.createFeed();
    void this.feed.load(1);
  }

  private applyFilter(): void {
    // The page may have been drawn again while the filter was open.
    if (this.session.isClosed) {
      app.save();
      if (app.view === 'mk-liq') app.rerender();
      return;
    }
    this.reloadSummary();
    this.reloadFeed();
    this.chart.showRange();
  }

  private openChoiceMenu(name: string, button: HTMLElement): void {
    if (name === 'period')
      openDropdownMenu(button, SUMMARY_PERIODS, getLiquidationFilter().h, (periodHours) => {
        updateLiquidationFilterWithoutSaving({ h: periodHours });
        this.reloadSummary();
      });
    else
      openDropdownMenu(
        button,
        PAGE_SIZES.map((size) => [`${size}`, `${size}`]),
        `${getLiquidationFilter().size}`,
        (size) => {
          updateLiquidationFilterWithoutSaving({ size });
          this.reloadFeed();
        },
      );
  }

  private createClickHandlers(): ClickHandlers {
    return {
      coin: (ticker) => {
        updateLiquidationFilterWithoutSaving({ sym: ticker === getLiquidationFilter().sym ? '' : ticker });
        this.applyFilter();
      },
      reset: () => {
        resetLiquidationFilterKeepingSummaryPeriod();
        this.applyFilter();
      },
      filter: () => openLiquidationFilter(this.summary, () => this.applyFilter()),
      uipick: (name, button) => this.openChoiceMenu(name, button),
      page: (index) => {
        if (Number(index) + 1 === this.feed.page) return;
        void this.feed.load(Number(index) + 1);
        this.getElement('feed').scrollIntoView({ behavior: 'smooth', block: 'start' });
      },
      rules: () => openLiquidationAlerts(() => this.drawSummary()),
      liq: (id, _, event) =>
        openLiquidationOnChart(
          this.feed.items.find((item) => `${item.id}` === id),
          event,
        ),
      biggest: (_value, _pressed, event) => openLiquidationOnChart(this.summary?.biggest, event),
    };
  }
}

registerMarketPage('mk-liq', (session) =>
  isServerConfigured()
    ? new LiquidationsPage(session)
    : setHtml(
        session.host,
        renderSingleCard(
          renderEmptyOrLoadingState(
            T('Ликвидации берут данные с сервера приложения — в этой сборке он не настроен.'),
            'cloud',
          ),
        ),
      ),
);

/** The functions that this page adds to the module `liq`. */
export const liquidationPageFunctions = {
  openOnChart: openLiquidationOnChart,
  openRules: openLiquidationAlerts,
  ruleForm: openLiquidationAlertForm,
};
Object.assign(liq, liquidationPageFunctions);
