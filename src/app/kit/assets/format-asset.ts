/** How the figures of an asset are written, in rows and tables alike. */
import { engine } from '../../../diary/engine';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { type Amount, toWholeCents, money, type RatesOfDay } from '../format-money';
import { fmtQtyShort, pct } from '../../../foundation/text/numbers';
import { clamp } from '../../../foundation/helpers';
import { QZ } from '../../../foundation/qz';

export function shareText(share: number): string {
  return pct(share, 1, false);
}

/** For the rule under an asset, which is as long as its share: per cent, steady through small moves. */
export function formatShareBarWidth(share: number): string {
  return (clamp(share, 0, 1) * 100).toFixed(1);
}

/** A gain has its plus only when it is worth a cent. */
export function formatGain(usd: Amount, view: RatesOfDay): string {
  return money(usd, view, undefined, { sign: toWholeCents(usd) > 0 });
}

export function tickerOf({ asset, id }: Pick<AssetRow, 'asset' | 'id'>): string {
  return asset.ticker || id;
}

/** Whether the price is one of now. */
function isQuoted({ asset, live }: AssetRow): boolean {
  return asset.kind !== 'market' || live;
}

/** Null until anybody has told a price. */
export function getValueIfPriced({ p, v }: AssetRow): number | null {
  return p ? v : null;
}

/** Why the figures may be no news: null when they can be taken at their word. */
export function getPriceWarning(row: AssetRow): string | null {
  if (!isQuoted(row)) return T('нет котировки');
  return QZ.forms?.missesSplit?.(row.asset) ? T('сплит не учтён') : null;
}

/** Nothing is left of it, and it is still part of the day. */
export function isSoldOut({ q }: AssetRow): boolean {
  return !q;
}

/** How much of the asset lies in stakes, when any does. */
export function stakedBadge(id: string): Markup | null {
  const { q, n } = engine.stakedQty(id);
  return n > 0 ? html`<span class="badge" title="${T('В стейкинге')}">${icon('lock')}${fmtQtyShort(q)}</span>` : null;
}
