/**
 * A page that shows one of the server's datasets. The cached data is shown immediately, and the current data when it
 * arrives.
 */
import { T } from '../../../foundation/i18n';
import { openLink } from '../../../foundation/network/open-link';
import { html, type Markup } from '../../../foundation/text/markup';
import { MINUTE, SECOND } from '../../../foundation/time/durations';
import type { ClickHandlers } from '../../../foundation/ui/click-delegation';
import { isServerConfigured } from '../../../market/requests/app-server';
import { fetchDataset, getCachedDataset } from '../../../market/datasets/dataset-cache';
import type { StoredMarketDataset, MarketDatasetId, MarketDatasets } from '../../../market/datasets/types';
import { renderEmptyOrLoadingState, renderSingleCard, renderOfflineNotice } from './page-markup';
import { renderDatasetStatusFooter } from './source-footer';
import { updateScrollShadows, bindEnterKeyAndScrollShadows } from './table';
import { bindClickHandlers, type PlotOptions, getOverridableDurationMs, type MarketPageSession } from './page-session';
import { $ } from '../../../foundation/ui/elements';
import { fitMarkedTexts } from '../../../foundation/ui/fit-text';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';

/**
 * How many times a market page requests its data again while the server is still collecting it, and the delay before
 * each request in milliseconds.
 */
export const COLLECTING_RETRY = { times: 6, delay: 5 * SECOND };
const RETRY_DELAY = 8 * SECOND;

/**
 * Renders the element for a chart. The chart is updated only when its data or `choice` changes, so that it keeps the
 * user's zoom and position otherwise.
 */
export type ChartRenderer = (name: string, kind: 'bars' | 'lines', choice: string, plot: () => PlotOptions) => Markup;

function renderNoData(record: StoredMarketDataset | null, isOffline: boolean): Markup {
  if (!isServerConfigured())
    return renderEmptyOrLoadingState(
      T('Рынки берут данные с сервера приложения — в этой сборке он не настроен.'),
      'cloud',
    );
  if (isOffline) return renderOfflineNotice();
  return renderEmptyOrLoadingState(
    record?.failAt && !record.okAt
      ? T('Источник данных сейчас не отвечает — сервер повторяет попытку каждые пару минут. Страница обновится сама.')
      : T('Сервер собирает данные…'),
  );
}

export class MarketPage<Id extends MarketDatasetId> {
  private failureCount = 0;
  private collectingRetries = 0;
  private readonly drawnPlots = new WeakMap<HTMLElement, { version: string; content: string }>();

  constructor(
    private readonly session: MarketPageSession,
    private readonly id: Id,
    private readonly renderContent: (data: MarketDatasets[Id], chart: ChartRenderer) => Markup,
  ) {
    bindEnterKeyAndScrollShadows(session.host);
    this.render();
    void this.fetchDocument();
    session.runEvery(getOverridableDurationMs('QZ_MK_POLL_MS', MINUTE), () => this.fetchDocument());
  }

  private get record(): StoredMarketDataset<MarketDatasets[Id]> | null {
    return getCachedDataset(this.id) as StoredMarketDataset<MarketDatasets[Id]> | null;
  }

  get data(): MarketDatasets[Id] | undefined {
    return this.record?.data;
  }

  /** Handles clicks on the page. After each click outside a chart, the page is rendered again. */
  handleClicks(handlers: ClickHandlers): void {
    bindClickHandlers(this.session.host, {
      source(url, _, event) {
        event.preventDefault();
        openLink(url);
      },
      ...handlers,
    });
    this.session.host.addEventListener('click', ({ target }) => target instanceof HTMLCanvasElement || this.render());
  }

  /** Renders the page and changes only the elements that differ. */
  render(): void {
    const { session, record } = this;
    if (session.isClosed) return;
    // A single failed request doesn't mean that the connection is lost.
    const isOffline = this.failureCount > 1;
    const charts: Parameters<ChartRenderer>[] = [];
    const renderPlaceholder: ChartRenderer = (...chart) => {
      charts.push(chart);
      return html`<div class="short" data-plot="${chart[0]}"></div>`;
    };
    const content = record?.data
      ? [this.renderContent(record.data, renderPlaceholder), renderDatasetStatusFooter(record, this.id, isOffline)]
      : renderSingleCard(renderNoData(record, isOffline));
    reconcileHtml(session.host, html`<div class="mk-page">${content}</div>`);
    for (const chart of charts) this.drawPlot(...chart);
    fitMarkedTexts(session.host);
    updateScrollShadows(session.host);
  }

  private drawPlot(...[name, kind, choice, createPlot]: Parameters<ChartRenderer>): void {
    const container = $(`[data-plot="${name}"]`, this.session.host);
    const version = `${this.record?.changedAt ?? this.record?.okAt}|${choice}`;
    const previousPlot = container && this.drawnPlots.get(container);
    if (!container || previousPlot?.version === version) return;
    const { data, view } = createPlot();
    // The dataset's version also changes when the server has only read the same data again, so the content is
    // compared, too.
    const content = JSON.stringify([choice, data]);
    this.drawnPlots.set(container, { version, content });
    if (previousPlot?.content !== content) this.session.getOrCreateChart(container, { kind }).set(data, view);
  }

  private async fetchDocument(): Promise<void> {
    const response = await fetchDataset(this.id).catch(() => null);
    this.failureCount = response ? 0 : this.failureCount + 1;
    if (this.failureCount === 1) this.session.runAfter(RETRY_DELAY, () => this.fetchDocument());
    if (response && !response.data && this.collectingRetries++ < COLLECTING_RETRY.times)
      this.session.runAfter(COLLECTING_RETRY.delay, () => this.fetchDocument());
    this.render();
  }
}
