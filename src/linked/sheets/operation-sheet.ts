/**
 * The sheet of an operation in a linked or combined portfolio, where operations can't be edited. It explains where the
 * operation comes from and what the user can do.
 */
import { renderInfoNote } from '../../account/sheets/form-parts';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { pf } from '../../app/pf';
import { sumpf } from '../../app/sumpf';
import type { Operation } from '../../diary/types';
import { openOperationDeletionSheet } from '../../forms/operation/delete-operation-sheet';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { api } from '../api';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const ORIGIN_PHRASES = new Map<unknown, readonly [ofExchange: string, ofWallet?: string]>([
  ['open', ['Остаток до начала истории {ex}', 'Остаток до начала истории адреса']],
  ['trade', ['Сделка на {ex}']],
  ['move', ['Пополнение или вывод на {ex}', 'Транзакция адреса в блокчейне']],
  ['fee', ['Комиссия {ex}', 'Комиссия сети']],
  ['adjust', ['Сверка с балансом счёта {ex}', 'Изменение баланса адреса']],
  ['gap', ['Поступление без записи в истории {ex}']],
  ['gapout', ['Вывод без записи в истории {ex}']],
]);

type Explanation = [words: string, action?: SheetButton];

/** Whether the user created the operation. In a linked portfolio, these are only reallocations between categories. */
const isManualOp = ({ api, type }: Operation): boolean => !api && type === 'realloc';

function getReadOnlyText(isWalletConnection: boolean): string {
  return isWalletConnection
    ? T('Операция пришла из блокчейна и не меняется вручную.')
    : T('Операция пришла со счёта и не меняется вручную.');
}

function explainInCombinedPortfolio(op: Operation, isWalletConnection: boolean): Explanation {
  const own = pf.entry(op.pf ?? '');
  if (!own) return [T('Операция одного из портфелей — изменить её можно в нём самом.')];
  const n = T(own.name);
  const onClick = (sheet: Sheet): void => {
    sheet.close();
    pf.open(own.id);
  };
  return [
    own.kind === 'api' && !isManualOp(op)
      ? getReadOnlyText(isWalletConnection)
      : T('Операция портфеля «{n}» — изменить или удалить её можно в нём самом.', { n }),
    { text: T('Открыть «{n}»', { n }), icon: 'arrowR', onClick },
  ];
}

function explainInLinkedPortfolio(op: Operation, isWalletConnection: boolean): Explanation {
  if (!isManualOp(op)) return [getReadOnlyText(isWalletConnection)];
  const onClick = (sheet: Sheet): void => openOperationDeletionSheet(op.id, () => sheet.close());
  return [
    T('Перенос между категориями сделан вами: стоимость портфеля и доходность он не меняет.'),
    { text: T('Удалить'), cls: 'danger', icon: 'trash', onClick },
  ];
}

export function openLinkedOperationSheet(id: string): Sheet | null {
  const op = engine.get()?.ops.find((one) => one.id === id);
  if (!op) return null;
  // A combined portfolio has no account connection, so the exchange is read from the operation's id. Such ids have the
  // form "<portfolio>~api-<exchange>-…".
  const ex = api.link()?.ex ?? id.slice(id.indexOf('~') + 1).split('-')[1];
  const isWalletConnection = ex === 'wallet';
  const source = ORIGIN_PHRASES.get(op.api)?.[isWalletConnection ? 1 : 0];
  const [words, action] = sumpf.isSum()
    ? explainInCombinedPortfolio(op, isWalletConnection)
    : explainInLinkedPortfolio(op, isWalletConnection);
  const text = source ? `${T(source, { ex: api.exName(ex) })}. ${words}` : words;
  return openSheet({
    title: vc.opTitle(op),
    cls: 'api-op',
    body: html`<div class="rows">${vc.opRow(op, true)}</div>${renderInfoNote(sumpf.isSum() ? 'layers' : 'zap', text)}`,
    buttons: [...(action ? [action] : []), { text: T('Закрыть'), onClick: (sheet) => sheet.close() }],
  });
}
