import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { RemovalPreview } from '../../diary/figures/what-if';
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import { isFilledFromLinkedAccount, refuseManualEntryIfLocked } from '../manual-entry';
import { describeShortfalls } from '../draft/later-shortfalls';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatDate } from '../../foundation/time/date-text';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { formatQuantity } from '../../foundation/text/numbers';

function renderChange(label: string, now: string, after: string, isShort = false): Markup {
  return html`<div><dt>${renderDotSeparatedText([label])}</dt>
    <dd class="num">${now} → <span class="${isShort && 'neg'}">${after}</span></dd></div>`;
}

function renderUnitChanges({ units }: RemovalPreview): Markup[] {
  return units.map(({ cat, id, now, after }) =>
    renderChange(
      [cat !== null && T(cat), getAssetTickerOrId(id)].filter(Boolean).join(' · '),
      formatQuantity(now),
      formatQuantity(after),
      after < -1e-9,
    ),
  );
}

function renderAveragePriceChanges({ averages }: RemovalPreview): Markup[] {
  return averages.map(({ id, now, after }) =>
    renderChange(`${T('Средняя цена покупки')} · ${getAssetTickerOrId(id)}`, formatUsd(now), formatUsd(after)),
  );
}

function renderFlowChange({ flow }: RemovalPreview): Markup | false {
  return (
    Math.abs(flow) > 0.005 &&
    html`<div><dt>${T(flow > 0 ? 'Пополнение портфеля' : 'Вывод из портфеля')}</dt>
    <dd class="num">${T('отменится')} (${formatMoney(Math.abs(flow))})</dd></div>`
  );
}

function renderConsequences(preview: RemovalPreview | null): Markup {
  const lines = preview
    ? [...renderUnitChanges(preview), ...renderAveragePriceChanges(preview), renderFlowChange(preview)].filter(Boolean)
    : [];
  const unchanged = T(
    preview ? 'Количества активов не изменятся.' : 'Операция из периода Excel-истории: количества не изменятся.',
  );
  const short = preview && describeShortfalls(preview.short);
  return html`${preview?.units.length ? html`<h3 class="field-l">${preview.undone ? T('Вернётся как до операции') : T('После удаления')}</h3>` : html`<p class="sub">${unchanged}</p>`}
    ${lines.length > 0 && html`<dl class="slip">${lines}</dl>`}
    ${short && html`<p class="warnbox">${icon('info')}${T('Эти монеты уже использованы в более поздних операциях — без этой операции их не хватит: {l}.', { l: short })}</p>`}`;
}

/**
 * Whether the operation is a move between categories that the user made in a portfolio that is filled from an account.
 * In such a portfolio no other operations can be deleted.
 */
function isUserReallocation(op: Operation | undefined): boolean {
  return op?.type === 'realloc' && !op.api && isFilledFromLinkedAccount();
}

/** Shows how the holdings and average prices will change, and deletes the operation when the user confirms. */
export function openOperationDeletionSheet(operationId: string, onDeleted?: () => void): void {
  const op = engine.get()?.ops.find((one) => one.id === operationId);
  if (!isUserReallocation(op) && refuseManualEntryIfLocked()) return;
  if (!op) return;
  const preview = engine.opAffectsHistory(op) ? engine.removal(op, app.categoriesOn()) : null;
  const time = engine.opTime(op);
  openSheet({
    title: T('Удалить операцию?'),
    body: html`<div class="form"><div><p><b>${vc.opTitle(op)}</b> · ${formatDate(op.d)}${time && `, ${time}`}</p>
      <p class="sub">${renderDotSeparatedText([vc.opDetails(op)])}</p></div>${renderConsequences(preview)}</div>`,
    buttons: [
      { text: T('Отмена'), onClick: (sheet) => sheet.close() },
      {
        text: T('Удалить'),
        cls: 'danger',
        icon: 'trash',
        onClick: (sheet) => {
          engine.removeOp(operationId);
          sheet.close();
          void app.afterDataChange(
            T(
              preview?.undone && preview.units.length > 0
                ? 'Операция удалена — всё вернулось как до неё'
                : 'Операция удалена',
            ),
          );
          onDeleted?.();
        },
      },
    ],
  });
}
