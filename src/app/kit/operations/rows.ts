/** Renders an operation or a staking record as a row of a journal. */
import { engine } from '../../../diary/engine';
import { pf } from '../../pf';
import { sumpf } from '../../sumpf';
import type { Operation } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { isStakeRecord, type JournalRecord } from './journal';
import { getDisplayCurrency } from '../../rates/display-currency';
import { formatMoneyInCurrency } from '../format-money';
import { type OpAmount, convertOperationDollarsToDisplayCurrency, getDisplayedOperationAmount } from './amounts';
import { renderOperationIcon } from './styles';
import { getOperationDetails, getOperationTitle } from './texts';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';
import { MINUS, formatQuantity } from '../../../foundation/text/numbers';
import { renderDotSeparatedText } from '../../../foundation/ui/dot-separated';
import { formatMoney } from '../../../foundation/text/money';

function formatAmount({ v, plain, cur }: OpAmount, record: JournalRecord): string {
  const options = { sign: !plain };
  return cur
    ? formatMoney(v, cur, options)
    : formatMoneyInCurrency(getDisplayCurrency(), convertOperationDollarsToDisplayCurrency(record, v), options);
}

/**
 * Renders how many units came in or went out. Returns false for records other than purchases, sales and ends of stakes.
 */
function renderMovedUnits(record: JournalRecord): Markup | false {
  if (record.type !== 'buy' && record.type !== 'sell' && record.type !== 'stake-end') return false;
  const name = engine.asset(record.asset)?.ticker || record.asset;
  const line = (sign: string, units: number, cls: string): Markup =>
    html`<small class="num ${cls}">${sign}${formatQuantity(units)} ${name}</small>`;
  if (record.type === 'stake-end') return line('+', record.earned, 'pos');
  const units = engine.tradeUnits(record);
  return record.type === 'buy' ? line('+', units, 'pos') : line(MINUS, units, '');
}

/** With `withDate`, the time follows the day, which has its year unless that is the current one. */
function formatMoment(record: JournalRecord, withDate: boolean): string {
  const time = isStakeRecord(record) ? record.time : engine.opTime(record);
  return [withDate && formatDateWithYearUnlessCurrent(record.d), time].filter(Boolean).join(', ');
}

/** In a combined portfolio: the name of the portfolio that the operation belongs to. */
function renderPortfolioLabel(record: JournalRecord): Markup | false {
  const id = 'pf' in record && sumpf.isSum() ? record.pf : undefined;
  const entry = id === undefined ? null : pf.entry(id);
  return entry ? html`<span class="pf-tag">${T(entry.name)}</span>` : false;
}

/**
 * Whether the quantities of the last imported report already include the operation, because it isn't later than the
 * report.
 */
function isCoveredByReport(record: JournalRecord): record is Operation {
  return !isStakeRecord(record) && record.type !== 'note' && !engine.opAffectsHistory(record);
}

/**
 * Renders an operation or a record of a stake as a row of a journal. A click on the row opens the operation or the
 * stake.
 */
export function renderOperationRow(record: JournalRecord, withDate = false): Markup {
  const amount = getDisplayedOperationAmount(record);
  const note = isStakeRecord(record) ? undefined : record.note;
  const details = record.type !== 'note' && getOperationDetails(record);
  const opens = isStakeRecord(record) ? html`data-stakeend="${record.stake}"` : html`data-op="${record.id}"`;
  const inReport = isCoveredByReport(record) && html`<span class="badge warn">${T('в истории Excel')}</span>`;
  return html`<button type="button" class="row op" ${opens}>${renderOperationIcon(record.type)}
    <span><span class="row-t"><span class="ell">${getOperationTitle(record)}</span>${inReport}</span>
      <span class="row-s">${renderDotSeparatedText([formatMoment(record, withDate), details, note, renderPortfolioLabel(record)])}</span></span>
    <span class="row-r">${amount && html`<b class="num ${amount.cls}">${formatAmount(amount, record)}</b>`}${renderMovedUnits(record)}</span></button>`;
}
