/** The lists under the key figures: assets, quotes and the latest operations. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { replaceNameSortWithValueSort } from '../assets/asset-sort';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

const ROWS_ON_PHONE = 6;
const RECENT_OPERATION_COUNT = 5;

function renderHint(text: string): Markup {
  return html`<p class="hint">${text}</p>`;
}

/**
 * Updates the list of assets: a table with at most `maxRows` rows on a wide screen, and a list of the first six assets
 * on others. Stablecoins are left out, because they count as cash.
 */
export function updateAssetTable(host: HTMLElement, live: LiveView, maxRows: number): void {
  const sort = replaceNameSortWithValueSort();
  if (!sort) return;
  const heldAssets = vc.assetRowsSorted(live).filter(({ asset }) => !engine.isStablecoin(asset));
  const sortBar = $('#ov-sort', host);
  if (reconcileHtml(sortBar, heldAssets.length > 0 ? vc.sortBar(sort, { noGroup: true }) : html``))
    vc.centerSort(sortBar);
  const showAllText = T('Показать все активы ({n})', { n: heldAssets.length });
  const showAllButton =
    !vc.wide() &&
    heldAssets.length > ROWS_ON_PHONE &&
    html`<button type="button" class="link more" data-nav="assets">${showAllText}${icon('chevR')}</button>`;
  const list =
    heldAssets.length > 0
      ? vc.assetsBlock(heldAssets, live, heldAssets.slice(0, ROWS_ON_PHONE), maxRows)
      : renderHint(T('Активов пока нет'));
  reconcileHtml($('#ov-assets', host), html`${list}${showAllButton}`);
}

/**
 * Updates the list of quotes. Returns true if the list has changed; the caller must then draw the small charts of the
 * quotes again.
 */
export function updateQuoteListIfChanged(host: HTMLElement): boolean {
  return reconcileHtml($('#ov-quotes', host), vc.quotesHtml());
}

export function updateRecentOperations(host: HTMLElement): void {
  const recentRecords = vc.recentOps(RECENT_OPERATION_COUNT);
  const emptyHint = renderHint(
    T('Новых операций пока нет. Покупки, продажи и пополнения из вкладки «Операции» появятся здесь.'),
  );
  reconcileHtml(
    $('#ov-ops', host),
    recentRecords.length > 0 ? html`${recentRecords.map((record) => vc.opRow(record, true))}` : emptyHint,
  );
}
