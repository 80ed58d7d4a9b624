/** The figures of a held asset, such as its value and gain, or the result of a closed position. */
import { app } from '../../app/app';
import { toWholeCents, isFiatAssetInDisplayCurrency } from '../../app/kit/format-money';
import type { JournalRecord } from '../../app/kit/operations/journal';
import { getDisplayCurrency } from '../../app/rates/display-currency';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { AssetRow } from '../../diary/figures/asset-rows';
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isSaleWithResult } from '../operation/closed-trade';
import { formatDollarPriceOrDash, formatUnitsWithTicker, formatValueOrDash } from '../removal/holdings-list';
import { formatDate } from '../../foundation/time/date-text';
import { formatPercent } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';

function renderFigure(label: string, value: MarkupPart, cls = '', action?: Markup): Markup {
  return html`<div><dt>${label}</dt><dd><b class="num ${cls}" data-fit="10">${value}</b>${action}</dd></div>`;
}

function formatSignedMoney(dollars: number | null): string {
  return vc.money(dollars, app.live, app.live ? undefined : 'USD', { sign: true });
}

const getAmountClass = (dollars: number | null): string => getSignClass(toWholeCents(dollars));

function renderCostFigures({ cost, gain, gainPct, id, ownAvg, since: firstDay, p }: AssetRow): Markup[] {
  const editButton = html`<button type="button" class="mini" data-entry>${icon('edit')}${ownAvg ? T('своя') : T('задать')}</button>`;
  return [
    renderFigure(T('Вложено'), vc.money(cost, app.live)),
    p > 0
      ? renderFigure(T('С покупки'), `${formatSignedMoney(gain)} · ${formatPercent(gainPct)}`, getAmountClass(gain))
      : renderFigure(T('С покупки'), '—'),
    renderFigure(T('Средняя цена покупки'), formatDollarPriceOrDash(engine.avgPrice(id)), '', editButton),
    renderFigure(T('Учёт с'), firstDay ? formatDate(firstDay, 'num') : '—'),
  ];
}

function renderStakeFigures({ id, q }: AssetRow): MarkupPart {
  const staked = engine.stakedQty(id);
  return (
    staked.n > 0 && [
      renderFigure(T('В стейкинге'), formatUnitsWithTicker(id, staked.q)),
      renderFigure(T('Свободно'), formatUnitsWithTicker(id, Math.max(0, q - staked.locked))),
    ]
  );
}

export function renderHoldingDetails(row: AssetRow): Markup {
  const cells = [
    renderFigure(T('Количество'), formatUnitsWithTicker(row.id, row.q)),
    renderFigure(T('Стоимость'), formatValueOrDash(row.q, row.p)),
    renderFigure(T('Доля в активах'), formatPercent(row.share, 2, false)),
    renderFigure(T('Изменение за день'), formatSignedMoney(row.dayAbs), getAmountClass(row.dayAbs)),
    row.cost !== null && !engine.isStable(row.asset) && renderCostFigures(row),
    renderStakeFigures(row),
  ];
  return html`<dl class="asset-figures">${cells}</dl>`;
}

export function isSaleWithProfitOrLoss(record: JournalRecord, assetId: string): record is Operation {
  return record.type === 'sell' && record.asset === assetId && isSaleWithResult(record);
}

function renderPositionResult(assetId: string): MarkupPart {
  const result = engine.realizedGain(assetId, app.live, getDisplayCurrency());
  if (!result) return false;
  const { gain, cost } = result;
  return html`<b class="num ${getAmountClass(gain)}">${formatSignedMoney(gain)}${cost > 0 && ` · ${formatPercent(gain / cost)}`}</b>`;
}

export function renderClosedPosition(assetId: string, recordsNewestFirst: readonly JournalRecord[]): MarkupPart {
  const sales = recordsNewestFirst.filter((record) => isSaleWithProfitOrLoss(record, assetId));
  const last = sales[0];
  if (!last) return false;
  const when = T('Последняя продажа {d}', { d: formatDate(last.d, 'num') });
  const count = sales.length > 1 && ` · ${T('продаж: {n}', { n: sales.length })}`;
  // The display currency has no gain or loss in itself.
  const outcome = !isFiatAssetInDisplayCurrency(engine.asset(assetId)) && renderPositionResult(assetId);
  const shareButton = html`<button type="button" class="btn primary" data-card="${last.id}">${icon('send')}${T('Поделиться карточкой сделки')}</button>`;
  return html`<div class="asset-closed">${icon('check')}
    <div><p><b>${T('Позиция закрыта')}</b>${outcome}</p><p class="hint">${when}${count}</p></div></div>${shareButton}`;
}
