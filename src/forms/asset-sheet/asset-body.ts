/** The content of an asset's sheet, which the workspace also shows beside the chart. */
import { hasMarketDependentPrice, isPricedByCryptoExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import { sumpf } from '../../app/sumpf';
import type { Asset } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { ex } from '../../market/ex';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { Instrument } from '../../market/types';
import { renderHoldingsByExchange, renderMarketListing } from '../asset/market-listing';
import { isManualEntryLocked, getManualEntryLockedMessage } from '../manual-entry';
import { openTradeCard } from '../trade-card/trade-card-sheet';
import { openOperationDeletionSheet } from '../operation/delete-operation-sheet';
import { openOperationEditor } from '../operation/operation-form';
import { AssetPricePoller } from '../operation/asset-price-watcher';
import { openAssetDeletionSheet } from '../removal/delete-asset-sheet';
import type { AssetBody, AssetBodyOptions, DiaryForms } from '../types';
import { createAssetChart } from './asset-chart';
import { enableTileDragging } from './drag-tiles';
import { openAveragePurchasePriceSheet } from './average-purchase-price-sheet';
import {
  renderHoldingInCategory,
  findExchangeInstrument,
  isPriceOrRatePending,
  findHeldAssetRow,
  createPriceRenderer,
  getLatestDollarPrice,
} from './asset-price';
import {
  renderAssetHistoryHeader,
  listAssetJournalRecords,
  renderAssetHistoryRows,
  type HistoryOptions,
} from './asset-history';
import { renderClosedPosition, renderHoldingDetails } from './position';
import { correctMissedSplit, renderMissedSplitNotice } from './split-notice';
import { renderAssetActions, runAssetAction } from './asset-actions';
import './asset-sheet.css';
import { vibrate, $, createElementFromMarkup } from '../../foundation/ui/elements';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

function renderLockedNotice(asset: Asset): Markup {
  const sign = icon(sumpf.isSum() ? 'layers' : 'zap');
  return html`<p class="asset-note">${sign}${getManualEntryLockedMessage()}</p>${QZ.apiui?.assetCatHtml(asset)}`;
}

function renderLayout(asset: Asset, { isLocked: locked, records }: HistoryOptions, withChart: boolean): Markup {
  const staking = !locked && asset.kind !== 'manual' && QZ.staking?.assetBlock(asset.id);
  const remove = html`<button type="button" class="link neg" data-delasset>${icon('trash')}${T('Удалить актив')}</button>`;
  return html`<div class="asset-body"><div class="form" data-part="head"></div>
    ${locked ? renderLockedNotice(asset) : html`<div class="asset-acts" data-part="tiles"></div>`}
    ${withChart && html`<div data-part="chart"></div>`}${staking && html`<div>${staking}</div>`}
    <div>${renderAssetHistoryHeader(records)}<div data-part="history"></div></div>${!locked && remove}</div>`;
}

class AssetBodyView implements AssetBody {
  private readonly root: HTMLElement;
  private readonly historyOptions: HistoryOptions;
  private readonly chart: ReturnType<typeof createAssetChart> | null;
  private readonly priceWatcher = new AssetPricePoller();
  private readonly instrument: Instrument | null;
  private readonly unsubscribers: (() => void)[];
  private listings: Awaited<ReturnType<typeof ex.where>> | null = null;
  /** Renders the top of the sheet with a given price. Renders nothing until `refresh` has set this function. */
  private renderHead: ReturnType<typeof createPriceRenderer> = () => html``;
  private isPriceOrRatePending = false;
  private isExtraOpen = false;
  private isDestroyed = false;

  constructor(
    host: HTMLElement,
    private readonly asset: Asset,
    private readonly cat: string | null,
    private readonly options: AssetBodyOptions,
  ) {
    const { id } = asset;
    this.historyOptions = {
      assetId: id,
      records: listAssetJournalRecords(id),
      type: 'all',
      showsAll: false,
      isLocked: isManualEntryLocked(),
    };
    this.instrument = findExchangeInstrument(asset);
    this.root = createElementFromMarkup(
      renderLayout(asset, this.historyOptions, options.chart !== false && hasMarketDependentPrice(asset)),
    );
    host.replaceChildren(this.root);
    this.refresh();
    this.drawTiles();
    this.drawHistory();
    const [plot, tiles] = [this.findPart('chart'), this.findPart('tiles')];
    this.chart = plot && createAssetChart(plot, asset);
    if (tiles) enableTileDragging(tiles, asset, () => this.drawTiles());
    this.root.addEventListener('click', ({ target }) => this.handleClick(target as Element));
    this.root.addEventListener('change', ({ target }) => this.filterHistory(target));
    if (options.watch !== false) this.priceWatcher.watchAssets([id]);
    this.unsubscribers = [
      on('live', () => this.tick()),
      onRealTimePrice((key) => key === this.instrument?.key && this.drawPrice()),
      // Without a connection, the exchanges that list the asset couldn't be determined.
      on('server:conn', (answers) => answers && !this.listings?.listings.length && void this.fetchListings()),
    ];
    void this.fetchListings();
  }

  refresh(): void {
    if (this.isDestroyed) return;
    const { asset, cat: category } = this;
    const row = findHeldAssetRow(asset);
    this.isPriceOrRatePending = isPriceOrRatePending(asset, row);
    const renderPrice = createPriceRenderer(asset, row);
    const sections = [
      renderMissedSplitNotice(asset),
      renderHoldingsByExchange(asset),
      renderMarketListing(asset, this.listings ?? ex.aggregateInfo(asset.sym ?? '')),
      category && renderHoldingInCategory(asset, category, row),
      !(row && row.q > UNIT_EPSILON) && renderClosedPosition(asset.id, this.historyOptions.records),
      row && renderHoldingDetails(row),
    ];
    this.renderHead = (price) => html`${renderPrice(price)}${sections}`;
    this.drawPrice();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.chart?.destroy();
    for (const unsubscribe of this.unsubscribers) unsubscribe();
    this.priceWatcher.stopWatching();
  }

  private findPart(partName: string): HTMLElement | null {
    return $(`[data-part="${partName}"]`, this.root);
  }

  private renderPart(partName: string, markup: Markup): void {
    const part = this.isDestroyed ? null : this.findPart(partName);
    if (part && reconcileHtml(part, markup)) fitMarkedTexts(part);
  }

  private drawPrice(): void {
    this.renderPart('head', this.renderHead(getLatestDollarPrice(this.asset, this.instrument)));
  }

  private drawTiles(): void {
    this.renderPart('tiles', renderAssetActions(this.asset, this.cat, this.isExtraOpen));
  }

  private drawHistory(change?: Partial<HistoryOptions>): void {
    this.renderPart('history', renderAssetHistoryRows(Object.assign(this.historyOptions, change)));
  }

  private tick(): void {
    if (this.isDestroyed) return;
    if (this.options.live || this.isPriceOrRatePending) this.refresh();
    else this.drawPrice();
    this.chart?.live();
  }

  private handleAveragePriceChange(): void {
    this.refresh();
    this.chart?.refreshLines();
  }

  private async fetchListings(): Promise<void> {
    const { source, sym } = this.asset;
    if (!sym || !isPricedByCryptoExchange(this.asset)) return;
    this.listings = await ex.where(source || DEFAULT_EXCHANGE, sym).catch(() => null);
    this.refresh();
  }

  private filterHistory(list: EventTarget | null): void {
    if (list instanceof HTMLSelectElement && list.matches('[data-history]')) {
      this.drawHistory({ type: list.value || 'all', showsAll: false });
    }
  }

  private handleClick(clicked: Element): void {
    const { asset, cat: category } = this;
    const { close, reopen } = this.options;
    if (this.isDestroyed || QZ.staking?.handleClick(clicked, close)) return;
    const { entry, split, delasset, apicat, more, all, delop, card, act, stakeend, op } =
      clicked.closest('button')?.dataset ?? {};
    if (apicat !== undefined || delop || card || act) vibrate();
    if (act || stakeend || op) close?.();

    if (entry !== undefined) openAveragePurchasePriceSheet(asset, () => this.handleAveragePriceChange());
    else if (split) void correctMissedSplit(split).then(reopen);
    else if (delasset !== undefined) openAssetDeletionSheet(asset.id, close);
    else if (apicat !== undefined) QZ.apiui?.pickCat(asset.id, () => reopen?.());
    else if (all !== undefined) this.drawHistory({ showsAll: true });
    else if (delop) openOperationDeletionSheet(delop, reopen);
    else if (card) openTradeCard(card);
    else if (act) runAssetAction(act, asset, category);
    else if (stakeend) QZ.staking?.detail(stakeend);
    else if (op) openOperationEditor(null, op);
    else if (more !== undefined) {
      this.isExtraOpen = !this.isExtraOpen;
      this.drawTiles();
    }
  }
}

/**
 * Renders the content of an asset's sheet into `host` and keeps its prices current until `destroy` is called. Renders
 * nothing if the asset doesn't exist.
 */
export const mountAssetBody: DiaryForms['assetBody'] = (host, id, context, options = {}) => {
  const asset = engine.asset(id);
  if (!asset) return { refresh() {}, destroy() {} };
  return new AssetBodyView(host, asset, engine.category(context?.cat)?.name ?? null, options);
};
