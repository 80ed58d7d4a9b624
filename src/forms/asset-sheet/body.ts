/** All about one asset, inside a sheet or beside its chart in the workspace. */
import { engine } from '../../diary/engine';
import { sumpf } from '../../app/sumpf';
import type { Asset } from '../../diary/types';
import { DUST } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { onRunningPrice } from '../../market/ticks/running-price';
import type { Instrument } from '../../market/types';
import { exSpread, marketListingHtml } from '../asset/where-quoted';
import { isLocked, whyLocked } from '../manual-entry';
import { tradeCard } from '../trade-card/sheet';
import { deleteOp } from '../operation/delete';
import { opForm } from '../operation/form';
import { WatchedPrices } from '../operation/watch-prices';
import { deleteAsset } from '../removal/delete-asset';
import type { AssetBody, AssetBodyOptions, DiaryForms } from '../types';
import { assetChart, hasChart } from './chart';
import { dragTiles } from './drag-tiles';
import { entryPrice } from './entry-price';
import { inCategory, instrumentOf, isIncomplete, positionOf, priceBlock, shownPrice } from './head';
import { historyHead, historyOf, historyRows, type HistoryView } from './history';
import { closedPosition, positionGrid } from './position';
import { putSplitIn, splitNote } from './split-note';
import { assetActions, runAssetAction } from './tiles';
import './asset-sheet.css';
import { haptic, $, el } from '../../foundation/ui/elements';
import { fitAll } from '../../foundation/ui/fitting';
import { renew } from '../../foundation/ui/reconcile-html';

function handsOff(asset: Asset): Markup {
  const sign = icon(sumpf.isSum() ? 'layers' : 'zap');
  return html`<p class="asset-note">${sign}${whyLocked()}</p>${QZ.apiui?.assetCatHtml(asset)}`;
}

function layout(asset: Asset, { locked, records }: HistoryView, withChart: boolean): Markup {
  const staking = !locked && asset.kind !== 'manual' && QZ.staking?.assetBlock(asset.id);
  const remove = html`<button type="button" class="link neg" data-delasset>${icon('trash')}${T('Удалить актив')}</button>`;
  return html`<div class="asset-body"><div class="form" data-part="head"></div>
    ${locked ? handsOff(asset) : html`<div class="asset-acts" data-part="tiles"></div>`}
    ${withChart && html`<div data-part="chart"></div>`}${staking && html`<div>${staking}</div>`}
    <div>${historyHead(records)}<div data-part="history"></div></div>${!locked && remove}</div>`;
}

class Body implements AssetBody {
  private readonly root: HTMLElement;
  private readonly history: HistoryView;
  private readonly chart: ReturnType<typeof assetChart> | null;
  private readonly watched = new WatchedPrices();
  private readonly inst: Instrument | null;
  private readonly unsubscribe: (() => void)[];
  private listings: Awaited<ReturnType<typeof ex.where>> | null = null;
  /** The head as it was drawn last, around any price. */
  private head: ReturnType<typeof priceBlock> = () => html``;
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
    this.history = { id, records: historyOf(id), type: 'all', all: false, locked: isLocked() };
    this.inst = instrumentOf(asset);
    this.root = el(layout(asset, this.history, options.chart !== false && hasChart(asset)));
    host.replaceChildren(this.root);
    this.refresh();
    this.drawTiles();
    this.drawHistory();
    const [plot, tiles] = [this.part('chart'), this.part('tiles')];
    this.chart = plot && assetChart(plot, asset);
    if (tiles) dragTiles(tiles, asset, () => this.drawTiles());
    this.root.addEventListener('click', ({ target }) => this.press(target as Element));
    this.root.addEventListener('change', ({ target }) => this.filter(target));
    if (options.watch !== false) this.watched.show([id]);
    this.unsubscribe = [
      QZ.on('live', () => this.tick()),
      onRunningPrice((key) => key === this.inst?.key && this.drawPrice()),
    ];
    void this.askListings();
  }

  refresh(): void {
    if (this.dead) return;
    const { asset, cat } = this;
    const row = positionOf(asset);
    this.incomplete = isIncomplete(asset, row);
    const top = priceBlock(asset, row);
    const rest = [
      splitNote(asset),
      exSpread(asset),
      marketListingHtml(asset, this.listings ?? ex.aggregateInfo(asset.sym ?? '')),
      cat && inCategory(asset, cat, row),
      !(row && row.q > DUST) && closedPosition(asset.id, this.history.records),
      row && positionGrid(row),
    ];
    this.head = (price) => html`${top(price)}${rest}`;
    this.drawPrice();
  }

  destroy(): void {
    if (this.dead) return;
    this.dead = true;
    this.chart?.destroy();
    for (const end of this.unsubscribe) end();
    this.watched.leave();
  }

  private part(name: string): HTMLElement | null {
    return $(`[data-part="${name}"]`, this.root);
  }

  private draw(name: string, markup: Markup): void {
    const part = this.dead ? null : this.part(name);
    if (part && renew(part, markup)) fitAll(part);
  }

  private drawPrice(): void {
    this.draw('head', this.head(shownPrice(this.asset, this.inst)));
  }

  private drawTiles(): void {
    this.draw('tiles', assetActions(this.asset, this.cat, this.extraOpen));
  }

  private drawHistory(change?: Partial<HistoryView>): void {
    this.draw('history', historyRows(Object.assign(this.history, change)));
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

  private press(pressed: Element): void {
    const { asset, cat } = this;
    const { close, reopen } = this.options;
    if (this.dead || QZ.staking?.handleClick(pressed, close)) return;
    const { entry, split, delasset, apicat, more, all, delop, card, act, stakeend, op } =
      pressed.closest('button')?.dataset ?? {};
    if (apicat !== undefined || delop || card || act) haptic();
    if (act || stakeend || op) close?.();

    if (entry !== undefined) entryPrice(asset, () => this.averageChanged());
    else if (split) void putSplitIn(split).then(reopen);
    else if (delasset !== undefined) deleteAsset(asset.id, close);
    else if (apicat !== undefined) QZ.apiui?.pickCat(asset.id, () => reopen?.());
    else if (all !== undefined) this.drawHistory({ all: true });
    else if (delop) deleteOp(delop, reopen);
    else if (card) tradeCard(card);
    else if (act) runAssetAction(act, asset, cat);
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
