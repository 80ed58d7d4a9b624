/** Stores the total of all liquidations of the last 24 hours, which the market tiles show. */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, type Markup } from '../../foundation/text/markup';
import { isServerConfigured } from '../requests/app-server';
import { fetchLiquidationSummary } from './requests';
import { LIQUIDATION_EXCHANGE_OPTIONS, formatLiquidationAmount } from './texts';
import type { LiquidationTotals, LiquidationSummary } from './types';
import { formatPercent } from '../../foundation/text/numbers';
import { renderDotSeparatedUnbreakableItems } from '../../foundation/ui/dot-separated';

const FILE = 'qz-liq-day';

export function loadLatestLiquidationTotal24Hours(): LiquidationTotals | null {
  const kept = store.loadAux<LiquidationTotals>(FILE);
  return kept?.usd == null ? null : kept;
}

export function isLiquidationFeedDown({ status }: LiquidationSummary, exchange: string): boolean {
  return status?.[exchange]?.connected === false && Boolean(status[exchange].error);
}

export function areAllLiquidationFeedsDown(liquidationSummary: LiquidationSummary): boolean {
  return LIQUIDATION_EXCHANGE_OPTIONS.every(([id]) => isLiquidationFeedDown(liquidationSummary, id));
}

/**
 * Whether the total is 0 only because the server receives no data from any exchange. The real total is then unknown.
 */
export function isLiquidationTotalUnknown(liquidationSummary: LiquidationSummary): boolean {
  return liquidationSummary.usd === 0 && areAllLiquidationFeedsDown(liquidationSummary);
}

export function storeLiquidationTotal24Hours(liquidationSummary: LiquidationSummary): void {
  const { usd: total, long, short } = liquidationSummary;
  if (isLiquidationTotalUnknown(liquidationSummary)) return;
  store.saveAux(FILE, { usd: total, long, short, at: Date.now() });
}

/**
 * Downloads the total of all liquidations of the last 24 hours, and stores it for the market tile that shows it. A
 * total of 0 isn't stored if the server receives no data from any exchange. Returns null if no server is set or the
 * request fails.
 */
export async function refreshLiquidationTotal(): Promise<LiquidationSummary | null> {
  const answer = isServerConfigured() ? await fetchLiquidationSummary(['h=24']).catch(() => null) : null;
  if (answer) storeLiquidationTotal24Hours(answer);
  return answer;
}

export function renderLiquidationTotal(): Markup | '' {
  const day = loadLatestLiquidationTotal24Hours();
  if (!day) return '';
  const share = (part: number): string => formatPercent(part / (day.usd || 1), 0, false);
  const total = translateWithMarkup('За сутки {v}', { v: html`<b>${formatLiquidationAmount(day.usd)}</b>` });
  const sides = T('лонги {l} · шорты {s}', { l: share(day.long), s: share(day.short) });
  return renderDotSeparatedUnbreakableItems([total, html`<span class="num">${sides}</span>`]);
}
