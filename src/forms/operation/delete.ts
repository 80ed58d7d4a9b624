import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { RemovalPreview } from '../../diary/figures/what-if';
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import { isLinked, refuseManualEntry } from '../manual-entry';
import { shortfallText } from '../draft/shortfalls';
import { tickerOf } from '../draft/tickers';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { fmtDate } from '../../foundation/time/date-text';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { fmtQty } from '../../foundation/text/numbers';

function fromTo(label: string, now: string, after: string, isShort = false): Markup {
  return html`<div><dt>${renderDotSeparatedText([label])}</dt>
    <dd class="num">${now} → <span class="${isShort && 'neg'}">${after}</span></dd></div>`;
}

function unitLines({ units }: RemovalPreview): Markup[] {
  return units.map(({ cat, id, now, after }) =>
    fromTo(`${T(cat)} · ${tickerOf(id)}`, fmtQty(now), fmtQty(after), after < -1e-9),
  );
}

function averageLines({ averages }: RemovalPreview): Markup[] {
  return averages.map(({ id, now, after }) =>
    fromTo(`${T('Средняя цена покупки')} · ${tickerOf(id)}`, formatUsd(now), formatUsd(after)),
  );
}

function flowLine({ flow }: RemovalPreview): Markup | false {
  return (
    Math.abs(flow) > 0.005 &&
    html`<div><dt>${T(flow > 0 ? 'Пополнение портфеля' : 'Вывод из портфеля')}</dt>
    <dd class="num">${T('отменится')} (${formatMoney(Math.abs(flow))})</dd></div>`
  );
}

function whatChanges(preview: RemovalPreview | null): Markup {
  const lines = preview ? [...unitLines(preview), ...averageLines(preview), flowLine(preview)].filter(Boolean) : [];
  const unchanged = T(
    preview ? 'Количества активов не изменятся.' : 'Операция из периода Excel-истории: количества не изменятся.',
  );
  const short = preview && shortfallText(preview.short);
  return html`${preview?.units.length ? html`<h3 class="field-l">${preview.undone ? T('Вернётся как до операции') : T('После удаления')}</h3>` : html`<p class="sub">${unchanged}</p>`}
    ${lines.length > 0 && html`<dl class="slip">${lines}</dl>`}
    ${short && html`<p class="warnbox">${icon('info')}${T('Эти монеты уже использованы в более поздних операциях — без этой операции их не хватит: {l}.', { l: short })}</p>`}`;
}

/**
 * Whether the user moved units between categories in a portfolio that is filled from an account. Only such operations
 * can be deleted there.
 */
function isOwnMove(op: Operation | undefined): boolean {
  return op?.type === 'realloc' && !op.api && isLinked();
}

/** Shows how the holdings and average prices will change, and deletes the operation when the user confirms. */
export function deleteOp(operationId: string, onDeleted?: () => void): void {
  const op = engine.get()?.ops.find((one) => one.id === operationId);
  if (!isOwnMove(op) && refuseManualEntry()) return;
  if (!op) return;
  const preview = engine.opAffectsHistory(op) ? engine.removal(op, app.categoriesOn()) : null;
  const time = engine.opTime(op);
  openSheet({
    title: T('Удалить операцию?'),
    body: html`<div class="form"><div><p><b>${vc.opTitle(op)}</b> · ${fmtDate(op.d)}${time && `, ${time}`}</p>
      <p class="sub">${renderDotSeparatedText([vc.opDetails(op)])}</p></div>${whatChanges(preview)}</div>`,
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
