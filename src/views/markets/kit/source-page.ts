/**
 * A page that shows one of the server's market documents. It shows the cached document at once and the current one when
 * it arrives.
 */
import { T } from '../../../foundation/i18n';
import { openLink } from '../../../foundation/network/open-link';
import { html, type Markup } from '../../../foundation/text/markup';
import { MINUTE, SECOND } from '../../../foundation/time/durations';
import type { ClickHandlers } from '../../../foundation/ui/click-delegation';
import { serverOn } from '../../../market/requests/app-server';
import { fetchOne, kept } from '../../../market/documents/document-cache';
import type { StoredMarketDocument, MarketDocumentId, MarketDocuments } from '../../../market/documents/types';
import { renderMissingData, renderSingleCard, renderOfflineNotice } from './pieces';
import { srcLine } from './source-line';
import { updateScrollShadows, bindTableEvents } from './table';
import { bindClickHandlers, type PlotOptions, getTimingOverride, type PageSession } from './page-session';
import { $ } from '../../../foundation/ui/elements';
import { fitAll } from '../../../foundation/ui/fit-text';
import { renew } from '../../../foundation/ui/reconcile-html';

/**
 * How often, and with which delay in milliseconds, the page asks again while the server is still collecting the data.
 */
export const COLLECTING_RETRY = { times: 6, pause: 5 * SECOND };
const SECOND_TRY = 8 * SECOND;

/**
 * Renders the element for a chart. The chart is updated only when its data or `choice` changes, so that it keeps the
 * user's zoom and position otherwise.
 */
export type ChartRenderer = (name: string, kind: 'bars' | 'lines', choice: string, plot: () => PlotOptions) => Markup;

function withoutData(record: StoredMarketDocument | null, isOffline: boolean): Markup {
  if (!serverOn())
    return renderMissingData(T('Рынки берут данные с сервера приложения — в этой сборке он не настроен.'), 'cloud');
  if (isOffline) return renderOfflineNotice();
  return renderMissingData(
    record?.failAt && !record.okAt
      ? T('Источник данных сейчас не отвечает — сервер повторяет попытку каждые пару минут. Страница обновится сама.')
      : T('Сервер собирает данные…'),
  );
}

export class SourcePage<Id extends MarketDocumentId> {
  private failures = 0;
  private quickTries = 0;
  private readonly plotted = new WeakMap<HTMLElement, { version: string; content: string }>();

  constructor(
    private readonly visit: PageSession,
    private readonly id: Id,
    private readonly draw: (data: MarketDocuments[Id], chart: ChartRenderer) => Markup,
  ) {
    bindTableEvents(visit.host);
    this.paint();
    void this.ask();
    visit.every(getTimingOverride('QZ_MK_POLL_MS', MINUTE), () => this.ask());
  }

  private get record(): StoredMarketDocument<MarketDocuments[Id]> | null {
    return kept(this.id) as StoredMarketDocument<MarketDocuments[Id]> | null;
  }

  get data(): MarketDocuments[Id] | undefined {
    return this.record?.data;
  }

  /** Handles clicks on the page and renders the page again after each. */
  onPress(handlers: ClickHandlers): void {
    bindClickHandlers(this.visit.host, {
      source(url, _, event) {
        event.preventDefault();
        openLink(url);
      },
      ...handlers,
    });
    this.visit.host.addEventListener('click', ({ target }) => target instanceof HTMLCanvasElement || this.paint());
  }

  /** Renders the page and changes only the elements that differ. */
  paint(): void {
    const { visit: session, record } = this;
    if (session.over) return;
    // A single failed request doesn't mean that the connection is lost.
    const isOffline = this.failures > 1;
    const charts: Parameters<ChartRenderer>[] = [];
    const renderPlaceholder: ChartRenderer = (...chart) => {
      charts.push(chart);
      return html`<div class="short" data-plot="${chart[0]}"></div>`;
    };
    const content = record?.data
      ? [this.draw(record.data, renderPlaceholder), srcLine(record, this.id, isOffline)]
      : renderSingleCard(withoutData(record, isOffline));
    renew(session.host, html`<div class="mk-page">${content}</div>`);
    for (const chart of charts) this.plot(...chart);
    fitAll(session.host);
    updateScrollShadows(session.host);
  }

  private plot(...[name, kind, choice, createPlot]: Parameters<ChartRenderer>): void {
    const container = $(`[data-plot="${name}"]`, this.visit.host);
    const version = `${this.record?.changedAt ?? this.record?.okAt}|${choice}`;
    const previousPlot = container && this.plotted.get(container);
    if (!container || previousPlot?.version === version) return;
    const { data, view } = createPlot();
    // The document's version also changes when the server has only read the same data again, so the content is
    // compared, too.
    const content = JSON.stringify([choice, data]);
    this.plotted.set(container, { version, content });
    if (previousPlot?.content !== content) this.visit.chart(container, { kind }).set(data, view);
  }

  private async ask(): Promise<void> {
    const response = await fetchOne(this.id).catch(() => null);
    this.failures = response ? 0 : this.failures + 1;
    if (this.failures === 1) this.visit.after(SECOND_TRY, () => this.ask());
    if (response && !response.data && this.quickTries++ < COLLECTING_RETRY.times)
      this.visit.after(COLLECTING_RETRY.pause, () => this.ask());
    this.paint();
  }
}
