/** The lists under the key figures: assets, quotes and the latest operations. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getFigureSort } from '../assets/sort';
import { $ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

const ON_PHONE = 6;
const OPERATIONS = 5;

function hint(text: string): Markup {
  return html`<p class="hint">${text}</p>`;
}

/**
 * Updates the table of assets with at most `maxRows` rows. Stablecoins are left out, because they count as cash and
 * appear in the card of the cash fund.
 */
export function updateAssetTable(host: HTMLElement, live: LiveView, rows: number): void {
  const sort = getFigureSort();
  if (!sort) return;
  const held = vc.assetRowsSorted(live).filter(({ asset }) => !engine.isStablecoin(asset));
  const bar = $('#ov-sort', host);
  if (renew(bar, held.length > 0 ? vc.sortBar(sort, { noGroup: true }) : html``)) vc.centerSort(bar);
  const showAll = T('Показать все активы ({n})', { n: held.length });
  const all =
    !vc.wide() &&
    held.length > ON_PHONE &&
    html`<button type="button" class="link more" data-nav="assets">${showAll}${icon('chevR')}</button>`;
  const list =
    held.length > 0 ? vc.assetsBlock(held, live, held.slice(0, ON_PHONE), rows) : hint(T('Активов пока нет'));
  renew($('#ov-assets', host), html`${list}${all}`);
}

/** Returns whether the list has changed, so that its small charts must be drawn again. */
export function updateQuoteList(host: HTMLElement): boolean {
  return renew($('#ov-quotes', host), vc.quotesHtml());
}

export function updateRecentOperations(host: HTMLElement): void {
  const latest = vc.recentOps(OPERATIONS);
  const none = hint(T('Новых операций пока нет. Покупки, продажи и пополнения из вкладки «Операции» появятся здесь.'));
  renew($('#ov-ops', host), latest.length > 0 ? html`${latest.map((record) => vc.opRow(record, true))}` : none);
}
