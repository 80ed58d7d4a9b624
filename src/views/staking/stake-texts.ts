/** Creates the texts about a stake in the user's language: its amounts, term, payouts, status and changes. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Asset, Day, Stake, StakePlan } from '../../diary/types';
import { getLastKnownPriceOrZero } from '../../forms/draft/market-price';
import { i18n, T } from '../../foundation/i18n';
import { renderAssetIcon, icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';
import { lowercaseFirstLetter } from '../../foundation/text/letter-case';
import { formatQuantity, formatNumber } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';

export function joinWithMiddleDots(...parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

export function formatNumericDate(day: Day | null): string {
  return day ? formatDate(day, 'num') : '—';
}

export function formatDayCount(count: number): string {
  return T('{n} дн.', { n: count });
}

export function formatPercentWithTwoDecimals(percent: number): string {
  return `${formatNumber(percent, 2)}%`;
}

/** Formats a percentage: a whole number without decimals, any other number with two. */
export function formatCompactPercent(percent: number): string {
  return `${formatNumber(percent, percent % 1 ? 2 : 0)}%`;
}

export function formatUnits(units: number, assetId: string): string {
  return `${formatQuantity(units)} ${engine.asset(assetId)?.ticker ?? ''}`;
}

export function formatInDisplayCurrency(dollars: number): string {
  return vc.money(dollars, app.live);
}

/** Formats the value of the units in the display currency. Returns an empty text if the asset has no price. */
export function formatValueOfUnits(units: number, assetId: string): string {
  const unitPrice = getLastKnownPriceOrZero(assetId);
  return unitPrice ? formatInDisplayCurrency(units * unitPrice) : '';
}

export function renderStakeLogo(assetId: string, className?: string): Markup {
  return renderAssetIcon(engine.asset(assetId) ?? { ticker: assetId }, className);
}

export function formatStakeTerm({ term }: Stake): string {
  return term > 0 ? formatDayCount(term) : T('Бессрочно');
}

function getPayoutPhrase(code: string): string | undefined {
  return Object.entries(engine.STAKE_PAYOUTS).find(([payoutCode]) => payoutCode === code)?.[1];
}

export function formatPayoutInterval(stake: Stake): string {
  if (stake.payout === 'N') return T('каждые {n} дн.', { n: engine.stakeEvery(stake) });
  return T(getPayoutPhrase(stake.payout) ?? engine.STAKE_PAYOUTS.M);
}

/**
 * Returns the exchange's name and the lock-up period (or "flexible") of the product from which the stake takes its
 * rate. Returns an empty text if the rate was entered by hand.
 */
export function formatStakingProduct({ src }: Stake): string {
  return src?.ex === 'mexc' ? joinWithMiddleDots('MEXC', src.flex ? T('гибкий') : formatDayCount(src.days)) : '';
}

export function getInterestTypeLabel(isCompound: unknown): string {
  return isCompound ? T('сложный') : T('фиксированный');
}

export function renderStakeStatusBadge({ status, lockEnd }: StakePlan): Markup {
  switch (status) {
    case 'ended':
      return html`<span class="badge">${T('Завершён')}</span>`;
    case 'future':
      return html`<span class="badge warn">${T('Начнётся')}</span>`;
    case 'locked':
      return html`<span class="badge stk-locked">${icon('lock')} ${T('до {d}', { d: formatNumericDate(lockEnd) })}</span>`;
    default:
      return html`<span class="badge pos">${T('Бессрочный')}</span>`;
  }
}

type FormatValue = (value: unknown, asset?: Asset | null) => string;

const CHANGE_FORMATS = new Map<string, readonly [name: string, tell: FormatValue]>([
  ['qty', ['депозит', (units, asset) => `${formatQuantity(Number(units))} ${asset?.ticker ?? ''}`.trim()]],
  ['apr', ['ставка', (percent) => formatCompactPercent(Number(percent))]],
  ['payout', ['выплата', (code) => lowercaseFirstLetter(T(getPayoutPhrase(String(code)) ?? String(code)), i18n.lang)]],
  ['every', ['период', (n) => formatDayCount(Number(n))]],
  ['compound', ['начисление', getInterestTypeLabel]],
  ['term', ['срок', (n) => (Number(n) > 0 ? formatDayCount(Number(n)) : T('бессрочно'))]],
  ['autoRenew', ['автопродление', (on) => (on ? T('да') : T('нет'))]],
  ['start', ['начало', (day) => formatNumericDate(String(day))]],
  ['ex', ['биржа', (id) => ex.name(String(id))]],
]);

/** Describes the changes of one entry in a stake's change log, each with its old and new value. */
export function describeStakeChanges(
  changes: readonly (readonly [key: string, from: unknown, to: unknown])[],
  asset?: Asset | null,
): string {
  const descriptions = changes.map(([key, from, to]) => {
    const [name, format] = CHANGE_FORMATS.get(key) ?? [key, String];
    const formatOrDash = (value: unknown): string => (value == null || value === '' ? '—' : format(value, asset));
    return `${T(name)} ${formatOrDash(from)} → ${formatOrDash(to)}`;
  });
  return joinWithMiddleDots(...descriptions);
}
