/** A sheet that lists the operations and corrections in the inflow of one week, month, quarter or year. */
import { formatMoneyInCurrency } from '../../../app/kit/format-money';
import { renderOperationIcon } from '../../../app/kit/operations/styles';
import { getOperationDetails } from '../../../app/kit/operations/texts';
import { renderPagination } from '../../../app/kit/pager';
import type { DatePeriod } from '../../../app/kit/periods';
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import { engine } from '../../../diary/engine';
import type { FlowItem } from '../../../diary/ledger/flows';
import type { Day } from '../../../diary/types';
import { forms } from '../../../forms/forms';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatBucket, type AnalyticsTimeframe } from '../figures/buckets';
import { getInflowDateRangeOfBucket, type InflowConversion, convertInflowFromDollars } from '../figures/inflow';
import { renderNoDataMessage, renderNumberColoredBySign } from '../parts/figure-markup';
import { openInflowCorrectionSheet, getInflowTitle } from './correction';
import './breakdown.css';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { getToday } from '../../../foundation/time/days';
import { sum } from '../../../foundation/lists';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';
import { clamp } from '../../../foundation/helpers';

const ITEMS_PER_PAGE = 10;

/** The settings of the inflow card from which the sheet was opened. */
interface InflowItemListOptions extends InflowConversion {
  timeframe: AnalyticsTimeframe;
  period: DatePeriod;
  onChange(): void;
}

/** Returns the requested page of a list, or the nearest page that exists. The first page has the number 0. */
export function paginate<Item>(items: readonly Item[], requestedPage: number, pageSize: number) {
  const pages = Math.ceil(items.length / pageSize);
  const page = clamp(requestedPage, 0, Math.max(0, pages - 1));
  return { page, pages, shown: items.slice(page * pageSize, (page + 1) * pageSize) };
}

function describeItem({ op, kind, note }: FlowItem): string {
  if (op) return [getOperationDetails(op), op.note].filter(Boolean).join(' · ');
  if (kind === 'manual') return note || T('вручную');
  return T(
    kind === 'baseline' ? 'Разница между итогом Excel и суммой активов' : 'Изменение стоимости минус доход за день',
  );
}

function renderItemRow(item: FlowItem, conversion: InflowConversion): Markup {
  const { op, edited } = item;
  const amount = (dollars: number): string =>
    formatMoneyInCurrency(conversion.cur, convertInflowFromDollars(conversion, item, dollars), { sign: true });
  const when = [formatDateWithYearUnlessCurrent(item.d), op && engine.opTime(op)].filter(Boolean).join(', ');
  const details = [when, describeItem(item), edited && T('было {v}', { v: amount(item.orig) })]
    .filter(Boolean)
    .join(' · ');
  const badge = edited && html`<span class="badge">${T('изменено')}</span>`;
  const content = html`${renderOperationIcon(op?.type ?? (item.kind === 'manual' ? 'adjust' : 'note'))}
    <span><span class="row-t"><span>${getInflowTitle(item)}</span>${badge}</span><span class="row-s">${details}</span></span>
    <span class="row-r"><b>${renderNumberColoredBySign(amount(item.flow))}</b></span>`;
  const row = op
    ? html`<button type="button" class="row op" data-op="${op.id}">${content}</button>`
    : html`<div class="row op">${content}</div>`;
  return html`<div class="an-item">${row}<button type="button" class="icon-btn sm" data-edit="${item.key}" aria-label="${T('Изменить')}">${icon('edit')}</button></div>`;
}

function renderInflowItemList(items: readonly FlowItem[], requestedPage: number, conversion: InflowConversion): Markup {
  const { cur: currency } = conversion;
  const total = sum(items, (item) => convertInflowFromDollars(conversion, item, item.flow));
  const { page, pages, shown: visibleItems } = paginate(items, requestedPage, ITEMS_PER_PAGE);
  const rows = visibleItems.map((item) => renderItemRow(item, conversion));
  return html`<div class="an-total"><p><span class="an-caption">${T('Итого за период')}</span>
      <b class="fig">${renderNumberColoredBySign(formatMoneyInCurrency(currency, total, { sign: true }))}</b></p>
      <button type="button" class="btn sm" data-add>${icon('plus')}${T('Поправка притока')}</button></div>
    ${rows.length > 0 ? html`<div class="rows">${rows}</div>` : renderNoDataMessage('За период денег извне не поступало.')}
    ${renderPagination(page, pages, items.length, ITEMS_PER_PAGE)}`;
}

export function openInflowItemList(bucketStart: Day, options: InflowItemListOptions): void {
  const { from, to } = getInflowDateRangeOfBucket(options.all, bucketStart, options.timeframe, options.period);
  const abortController = new AbortController();
  const sheet = openSheet({
    title: formatBucket(bucketStart, options.timeframe),
    onClose: () => abortController.abort(),
  });
  let items: FlowItem[] = [];
  let page = 0;

  function draw(): void {
    items = engine.flowItems(from, to);
    reconcileHtml(sheet.body, renderInflowItemList(items, page, options));
  }
  function edit(item: FlowItem | undefined): void {
    const today = getToday();
    openInflowCorrectionSheet(item, today > to ? to : today < from ? from : today, () => {
      draw();
      options.onChange();
    });
  }

  bindButtonClicks(sheet.body, abortController.signal, {
    add: () => edit(undefined),
    edit: (key) => edit(items.find((item) => item.key === key)),
    op(id) {
      sheet.close();
      forms.opForm(null, id);
    },
    page(index) {
      page = Number(index);
      draw();
    },
  });
  draw();
}
