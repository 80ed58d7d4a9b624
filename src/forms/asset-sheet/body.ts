/** The content of an asset's sheet, which the workspace also shows beside the chart. */
import { engine } from '../../diary/engine';
import { sumpf } from '../../app/sumpf';
import type { Asset } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { Instrument } from '../../market/types';
import { exSpread, marketListingHtml } from '../asset/where-quoted';
import { isLocked, getLockReason } from '../manual-entry';
import { tradeCard } from '../trade-card/sheet';
import { deleteOp } from '../operation/delete';
import { opForm } from '../operation/form';
import { WatchedPrices } from '../operation/watch-prices';
import { deleteAsset } from '../removal/delete-asset';
import type { AssetBody, AssetBodyOptions, DiaryForms } from '../types';
import { createAssetChart, hasChart } from './chart';
import { dragTiles } from './drag-tiles';
import { entryPrice } from './entry-price';
import {
  renderCategoryHolding,
  findExchangeInstrument,
  hasMissingFigures,
  findAssetRow,
  createPriceRenderer,
  getDisplayedPrice,
} from './head';
import { renderHistoryHeader, getAssetRecords, renderHistoryRows, type HistoryOptions } from './history';
import { renderClosedPosition, renderPosition } from './position';
import { recordMissedSplit, renderSplitNotice } from './split-note';
import { assetActions, runAssetAction } from './tiles';
import './asset-sheet.css';
import { haptic, $, el } from '../../foundation/ui/elements';
import { fitAll } from '../../foundation/ui/fit-text';
import { renew } from '../../foundation/ui/reconcile-html';

function handsOff(asset: Asset): Markup {
  const sign = icon(sumpf.isSum() ? 'layers' : 'zap');
  return html`<p class="asset-note">${sign}${getLockReason()}</p>${QZ.apiui?.assetCatHtml(asset)}`;
}

function layout(asset: Asset, { locked, records }: HistoryOptions, withChart: boolean): Markup {
  const staking = !locked && asset.kind !== 'manual' && QZ.staking?.assetBlock(asset.id);
  const remove = html`<button type="button" class="link neg" data-delasset>${icon('trash')}${T('Удалить актив')}</button>`;
  return html`<div class="asset-body"><div class="form" data-part="head"></div>
    ${locked ? handsOff(asset) : html`<div class="asset-acts" data-part="tiles"></div>`}
    ${withChart && html`<div data-part="chart"></div>`}${staking && html`<div>${staking}</div>`}
    <div>${renderHistoryHeader(records)}<div data-part="history"></div></div>${!locked && remove}</div>`;
}

class Body implements AssetBody {
  private readonly root: HTMLElement;
  private readonly history: HistoryOptions;
  private readonly chart: ReturnType<typeof createAssetChart> | null;
  private readonly watched = new WatchedPrices();
  private readonly inst: Instrument | null;
  private readonly unsubscribe: (() => void)[];
  private listings: Awaited<ReturnType<typeof ex.where>> | null = null;
  /** Renders the top of the sheet with a given price. `refresh` replaces this function. */
  private head: ReturnType<typeof createPriceRenderer> = () => html``;
  private incomplete = false;
  private extraOpen = false;
  private dead = false;

  constructor(
    host: HTMLElement,
    private readonly asset: Asset,
    private readonly cat: string | null,
    private readonly options: AssetBodyOptions,
  ) {
    const { id } = asset;
    this.history = { id, records: getAssetRecords(id), type: 'all', all: false, locked: isLocked() };
    this.inst = findExchangeInstrument(asset);
    this.root = el(layout(asset, this.history, options.chart !== false && hasChart(asset)));
    host.replaceChildren(this.root);
    this.refresh();
    this.drawTiles();
    this.drawHistory();
    const [plot, tiles] = [this.part('chart'), this.part('tiles')];
    this.chart = plot && createAssetChart(plot, asset);
    if (tiles) dragTiles(tiles, asset, () => this.drawTiles());
    this.root.addEventListener('click', ({ target }) => this.press(target as Element));
    this.root.addEventListener('change', ({ target }) => this.filter(target));
    if (options.watch !== false) this.watched.show([id]);
    this.unsubscribe = [
      QZ.on('live', () => this.tick()),
      onRealTimePrice((key) => key === this.inst?.key && this.drawPrice()),
    ];
    void this.askListings();
  }

  refresh(): void {
    if (this.dead) return;
    const { asset, cat: category } = this;
    const row = findAssetRow(asset);
    this.incomplete = hasMissingFigures(asset, row);
    const renderPrice = createPriceRenderer(asset, row);
    const sections = [
      renderSplitNotice(asset),
      exSpread(asset),
      marketListingHtml(asset, this.listings ?? ex.aggregateInfo(asset.sym ?? '')),
      category && renderCategoryHolding(asset, category, row),
      !(row && row.q > UNIT_EPSILON) && renderClosedPosition(asset.id, this.history.records),
      row && renderPosition(row),
    ];
    this.head = (price) => html`${renderPrice(price)}${sections}`;
    this.drawPrice();
  }

  destroy(): void {
    if (this.dead) return;
    this.dead = true;
    this.chart?.destroy();
    for (const unsubscribe of this.unsubscribe) unsubscribe();
    this.watched.stopWatching();
  }

  private part(partName: string): HTMLElement | null {
    return $(`[data-part="${partName}"]`, this.root);
  }

  private draw(partName: string, markup: Markup): void {
    const part = this.dead ? null : this.part(partName);
    if (part && renew(part, markup)) fitAll(part);
  }

  private drawPrice(): void {
    this.draw('head', this.head(getDisplayedPrice(this.asset, this.inst)));
  }

  private drawTiles(): void {
    this.draw('tiles', assetActions(this.asset, this.cat, this.extraOpen));
  }

  private drawHistory(change?: Partial<HistoryOptions>): void {
    this.draw('history', renderHistoryRows(Object.assign(this.history, change)));
  }

  private tick(): void {
    if (this.dead) return;
    if (this.options.live || this.incomplete) this.refresh();
    else this.drawPrice();
    this.chart?.live();
  }

  private averageChanged(): void {
    this.refresh();
    this.chart?.refreshLines();
  }

  private async askListings(): Promise<void> {
    const { kind, source, sym } = this.asset;
    if (kind !== 'market' || !sym || engine.isTv(this.asset)) return;
    this.listings = await ex.where(source || 'mexc', sym).catch(() => null);
    this.refresh();
  }

  private filter(list: EventTarget | null): void {
    if (list instanceof HTMLSelectElement && list.matches('[data-history]')) {
      this.drawHistory({ type: list.value || 'all', all: false });
    }
  }

  private press(clicked: Element): void {
    const { asset, cat: category } = this;
    const { close, reopen } = this.options;
    if (this.dead || QZ.staking?.handleClick(clicked, close)) return;
    const { entry, split, delasset, apicat, more, all, delop, card, act, stakeend, op } =
      clicked.closest('button')?.dataset ?? {};
    if (apicat !== undefined || delop || card || act) haptic();
    if (act || stakeend || op) close?.();

    if (entry !== undefined) entryPrice(asset, () => this.averageChanged());
    else if (split) void recordMissedSplit(split).then(reopen);
    else if (delasset !== undefined) deleteAsset(asset.id, close);
    else if (apicat !== undefined) QZ.apiui?.pickCat(asset.id, () => reopen?.());
    else if (all !== undefined) this.drawHistory({ all: true });
    else if (delop) deleteOp(delop, reopen);
    else if (card) tradeCard(card);
    else if (act) runAssetAction(act, asset, category);
    else if (stakeend) QZ.staking?.detail(stakeend);
    else if (op) opForm(null, op);
    else if (more !== undefined) {
      this.extraOpen = !this.extraOpen;
      this.drawTiles();
    }
  }
}

export const assetBody: DiaryForms['assetBody'] = (host, id, context, options = {}) => {
  const asset = engine.asset(id);
  if (!asset) return { refresh() {}, destroy() {} };
  return new Body(host, asset, engine.category(context?.cat)?.name ?? null, options);
};
