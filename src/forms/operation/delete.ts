import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import type { Op } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { isLinked, refuseByHand } from '../by-hand';
import { tickerOf } from '../draft/tickers';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { fmtDate } from '../../foundation/time/date-text';
import { moneyText } from '../../foundation/text/money';
import { fmtQty } from '../../foundation/text/numbers';

interface Return {
  cat: string;
  ticker: string;
  now: number;
  after: number;
}

function returns(effects: ReturnType<typeof engine.opEffects>): Return[] {
  return effects.list.map(({ cat, id, dq }) => {
    const now = engine.catQty(cat, id);
    return { cat: T(cat), ticker: tickerOf(id), now, after: now - dq };
  });
}

const isShort = ({ after }: Return): boolean => after < -1e-9;

function returnLine(row: Return): Markup {
  return html`<div><dt>${row.cat} · ${row.ticker}</dt>
    <dd class="num">${fmtQty(row.now)} → <span class="${isShort(row) && 'neg'}">${fmtQty(row.after)}</span></dd></div>`;
}

function flowLine(flow: number): Markup | false {
  return (
    Math.abs(flow) > 0.005 &&
    html`<div><dt>${T(flow > 0 ? 'Пополнение портфеля' : 'Вывод из портфеля')}</dt>
    <dd class="num">${T('отменится')} (${moneyText(Math.abs(flow))})</dd></div>`
  );
}

function whatReturns(op: Op, rows: readonly Return[], flow: number): Markup {
  if (rows.length === 0) {
    const effect = T(
      engine.opAffectsHistory(op)
        ? 'Количества активов не изменятся.'
        : 'Операция из периода Excel-истории: количества не изменятся.',
    );
    return html`<p class="sub">${effect}</p>`;
  }
  const short = rows
    .filter(isShort)
    .map(({ cat, ticker }) => `«${cat}»: ${ticker}`)
    .join(', ');
  return html`<h3 class="field-l">${T('Вернётся как до операции')}</h3>
    <dl class="slip">${rows.map(returnLine)}${flowLine(flow)}</dl>
    ${short && html`<p class="warnbox">${icon('info')}${T('Эти монеты уже использованы в более поздних операциях — без этой операции их не хватит: {l}.', { l: short })}</p>`}`;
}

/** What the user made in an account's portfolio is his own to take back. */
function isOwnMove(op: Op | undefined): boolean {
  return op?.type === 'realloc' && !op.api && isLinked();
}

/** Shows what the holdings return to, then removes the operation. */
export function deleteOp(id: string, done?: () => void): void {
  const op = engine.get()?.ops.find((one) => one.id === id);
  if (!isOwnMove(op) && refuseByHand()) return;
  if (!op) return;
  const counts = engine.opAffectsHistory(op) && op.type !== 'note';
  const effects = counts ? engine.opEffects(op) : { list: [], flow: 0 };
  const rows = returns(effects);
  const time = engine.opTime(op);
  openSheet({
    title: T('Удалить операцию?'),
    body: html`<div class="form"><div><p><b>${vc.opTitle(op)}</b> · ${fmtDate(op.d)}${time && `, ${time}`}</p>
      <p class="sub">${vc.opDetails(op)}</p></div>${whatReturns(op, rows, effects.flow)}</div>`,
    buttons: [
      { text: T('Отмена'), onClick: (sheet) => sheet.close() },
      {
        text: T('Удалить'),
        cls: 'danger',
        icon: 'trash',
        onClick: (sheet) => {
          engine.removeOp(id);
          sheet.close();
          void app.afterDataChange(
            T(rows.length > 0 ? 'Операция удалена — всё вернулось как до неё' : 'Операция удалена'),
          );
          done?.();
        },
      },
    ],
  });
}
