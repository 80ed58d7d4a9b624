/** The lists under the key figures: assets, quotes, the latest operations. */
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html } from '../../foundation/markup';
import { ui } from '../../foundation/ui';
import { sortByFigures } from '../assets/sort';

const ON_PHONE = 6;
const OPERATIONS = 5;

/** Stablecoins are money, not investments: they show in the card of the cash fund. `rows`: how many the table has room for. */
export function writeAssets(host: HTMLElement, live: LiveView, rows: number): void {
  const sort = sortByFigures();
  if (!sort) return;
  const bar = ui.$('#ov-sort', host);
  if (ui.renew(bar, vc.sortBar(sort, { noGroup: true }))) vc.centerSort(bar);
  const held = vc.assetRowsSorted(live).filter(({ asset }) => !engine.isStablecoin(asset));
  const all = !vc.wide() && held.length > ON_PHONE && html`<button type="button" class="link more" data-nav="assets">${
    T('Показать все активы ({n})', { n: held.length })}${icon('chevR')}</button>`;
  ui.renew(ui.$('#ov-assets', host), html`${vc.assetsBlock(held, live, held.slice(0, ON_PHONE), rows)}${all}`);
}

/** Answers whether their lines must be drawn anew. */
export function writeQuotes(host: HTMLElement): boolean {
  return ui.renew(ui.$('#ov-quotes', host), vc.quotesHtml());
}

export function writeOperations(host: HTMLElement): void {
  const latest = vc.recentOps(OPERATIONS);
  const none = html`<p class="hint pad">${T('Новых операций пока нет. Покупки, продажи и пополнения из вкладки «Операции» появятся здесь.')}</p>`;
  ui.renew(ui.$('#ov-ops', host), latest.length > 0 ? html`${latest.map((record) => vc.opRow(record, true))}` : none);
}
