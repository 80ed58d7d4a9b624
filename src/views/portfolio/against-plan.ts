/** How a part of the portfolio stands against its plan: the bar, the advice, the warning. */
import { formatRoundedMoney } from '../../app/kit/format-money';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import type { Color } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { clamp } from '../../foundation/helpers';
import { pct } from '../../foundation/text/numbers';

/** Fewer dollars than this are no reason to act. */
export const MIN_REBALANCING_GAP = 1;

export const formatShare = (share: number, decimals = 1): string => pct(share, decimals, false);

/** `gap`: the planned worth less the worth, in dollars. */
export function getRebalancingAdvice(gap: number, live: LiveView): { text: string; cls: string } {
  if (Math.abs(gap) < MIN_REBALANCING_GAP) return { text: T('В норме'), cls: '' };
  const v = formatRoundedMoney(Math.abs(gap), live);
  return gap > 0 ? { text: T('Докупить {v}', { v }), cls: 'pos' } : { text: T('Сократить на {v}', { v }), cls: 'neg' };
}

/** One for a whole list, so that its bars can be compared. Small shares are drawn on a scale of half the whole. */
export function getBarScale(parts: readonly number[]): number {
  return Math.max(0.5, Math.max(...parts) * 1.25);
}

/** `mark` is null without a plan. */
export function bar(color: Color, scale: number, share: number, mark: number | null): Markup {
  const at = (part: number): string => (clamp(part / scale, 0, 1) * 100).toFixed(1);
  return html`<span class="plan-bar"><i style="--c:${color};width:${at(share)}%"></i>${mark !== null && html`<b style="left:${at(mark)}%"></b>`}</span>`;
}

export function renderPlanWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}${text}</p>`;
}

export function renderIconButton(action: Markup, sign: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${action} aria-label="${label}" title="${label}">${icon(sign)}</button>`;
}
