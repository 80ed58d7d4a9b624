/**
 * Details of the active chart's instrument. They are in the side panel, or in the Windows program in a sheet, because
 * its side panel has other contents.
 */
import { app } from '../../app/app';
import { renderPercentPill } from '../../app/kit/pills';
import { renderDayOpenHighLow, getQuoteReceivedAt } from '../../app/quotes/quote-sheet';
import { findAssetOfInstrument } from '../../charts/widgets/annotations/find-assets';
import { engine } from '../../diary/engine';
import { mountAssetBody } from '../../forms/asset-sheet/asset-body';
import { findAddableInstrument } from '../../forms/asset/addable-instrument';
import { openAssetForm } from '../../forms/asset/asset-form';
import { renderMarketListing } from '../../forms/asset/market-listing';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { on } from '../../foundation/bus';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { DisposableStore } from '../kit/disposable-store';
import { openSheetOwnedBy } from '../kit/owned-sheet';
import { type InstrumentInfo, getInstrumentInfo, getNewestPriceTextAndChange } from '../tabs/instrument-info';
import type { ChartCell } from '../tabs/types';
import type { CreateSidePanelContent } from './types';
import { $, setHtml, vibrate, requireElement } from '../../foundation/ui/elements';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { formatRelativeTime } from '../../foundation/time/date-text';

interface InstrumentPanelHost {
  host: HTMLElement;
  disposables: DisposableStore;
  /** Draws the content again. In a sheet, this closes the sheet and opens a new one. */
  redraw(): void;
  /** Closes the sheet before another one opens. Missing if the content is in the side panel. */
  close?(): void;
}

function renderHeading({ title, name }: InstrumentInfo, category?: string): Markup {
  const notes = [name, category && T(category)].filter(Boolean).join(' · ');
  return html`<p class="ts-title"><b class="title">${title}</b><span class="ell">${notes}</span></p>`;
}

function renderQuote(meta: InstrumentInfo): Markup {
  const { text, ch } = getNewestPriceTextAndChange(meta);
  const at = meta.quote && getQuoteReceivedAt(meta.quote);
  return html`<p class="quote-p"><b class="fig num">${text}</b>${renderPercentPill(ch)}</p>
    <p class="sub">${renderDotSeparatedUnbreakableItems([meta.src, at && formatRelativeTime(at)])}</p>${meta.quote && renderDayOpenHighLow(meta.quote)}`;
}

function renderAddAssetButton(): Markup {
  const note = T('Этого инструмента нет в портфеле. Чтобы вести по нему сделки, добавьте его в активы.');
  return html`<p class="hint">${note}</p>
    <button type="button" class="btn ts-add">${icon('plus')}${T('Добавить актив')}</button>`;
}

function drawQuoteDetails({ host, disposables, close }: InstrumentPanelHost, meta: InstrumentInfo): void {
  const canBeAsset = meta.quote && !isManualEntryLocked() && findAddableInstrument(meta.quote) !== null;
  setInnerHtml(
    host,
    html`${renderHeading(meta)}<div class="quote-head"></div><div class="ts-listings"></div>${canBeAsset && renderAddAssetButton()}`,
  );
  const box = requireElement(host, '.quote-head');
  const draw = (): unknown => reconcileHtml(box, renderQuote(meta));
  for (const tick of ['live', 'quotes'] as const) disposables.add(on(tick, draw));
  disposables.add(onRealTimePrice((key) => key === meta.inst.key && draw()));
  draw();
  $('.ts-add', host)?.addEventListener('click', () => {
    vibrate();
    close?.();
    // The instrument is read again here, so that the form gets the current price.
    const instrument = meta.quote && findAddableInstrument(meta.quote);
    openAssetForm(null, null, instrument ? { instrument } : {});
  });
}

/**
 * If the portfolio has an asset for the chart's instrument, returns the information about this asset, even if the chart
 * shows another exchange. Otherwise returns `meta`.
 */
function preferHeldAsset(meta: InstrumentInfo): InstrumentInfo {
  const held = meta.asset ?? findAssetOfInstrument(meta.inst);
  return (held && getInstrumentInfo({ a: held.id })) ?? meta;
}

function drawInstrument(panelHost: InstrumentPanelHost, meta: InstrumentInfo, { cat }: ChartCell): void {
  const { host, disposables, redraw, close } = panelHost;
  if (!meta.asset) return drawQuoteDetails(panelHost, meta);
  // The tab remembers its category while categories are switched off.
  const category = app.categoriesOn() ? engine.category(cat)?.name : undefined;
  setInnerHtml(host, html`${renderHeading(meta, category)}<div></div>`);
  const options = { chart: false, live: true, watch: false, reopen: redraw, close };
  const body = mountAssetBody(requireElement(host, 'div'), meta.asset.id, { cat: category }, options);
  disposables.add(() => body.destroy());
}

export const createInstrumentPanel: CreateSidePanelContent = (host, charts, ownerDisposables) => {
  let shown: { life: DisposableStore; meta: InstrumentInfo } | null = null;
  const redraw = (): void => {
    if (ownerDisposables.isDisposed) return;
    const { meta: chartInstrument, cell } = charts.getActiveCell();
    const meta = preferHeldAsset(chartInstrument);
    const scrollTop = meta.key === shown?.meta.key ? host.scrollTop : 0;
    shown?.life.dispose();
    shown = { life: ownerDisposables.createChild(), meta };
    drawInstrument({ host, disposables: shown.life, redraw }, meta, cell);
    host.scrollTop = scrollTop;
  };
  host.classList.add('ts-instrument');
  redraw();
  return { onActiveChartChange: redraw };
};

/** Shows the exchanges that are already known to list the instrument, and then the complete list. */
async function loadAndDrawListings(
  listingsElement: HTMLElement | null,
  { src, sym }: InstrumentInfo['market'],
  disposables: DisposableStore,
): Promise<void> {
  const pair = ex.aggregateSymbol(src, sym);
  if (!pair) return;
  const market = { kind: 'market', source: src, sym } as const;
  setHtml(listingsElement, renderMarketListing(market, ex.aggregateInfo(pair)));
  const listings = await ex.where(src, sym).catch(() => null);
  if (listings && !disposables.isDisposed) setHtml(listingsElement, renderMarketListing(market, listings));
}

export function openInstrumentInfoSheet(
  ownerDisposables: DisposableStore,
  shown: { cell: ChartCell; meta: InstrumentInfo },
): void {
  const meta = preferHeldAsset(shown.meta);
  const { sheet, life: disposables } = openSheetOwnedBy(ownerDisposables, { title: T('Информация об инструменте') });
  const close = (): void => sheet.close();
  const redraw = (): void => {
    close();
    if (!ownerDisposables.isDisposed) openInstrumentInfoSheet(ownerDisposables, shown);
  };
  drawInstrument({ host: sheet.body, disposables, redraw, close }, meta, shown.cell);
  if (!meta.asset) void loadAndDrawListings($('.ts-listings', sheet.body), meta.market, disposables);
}
