/** Opens a sheet that deposits money to a paper account or withdraws it. */
import { NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { isPositiveNumber } from '../account/record';
import type { TradingService } from '../demo/trading-service';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { el } from '../../foundation/ui/elements';

export function openDepositSheet(desk: TradingService, out: boolean, done: () => void): void {
  const { account, priceOf } = desk;
  const body = el(html`<div class="pp-deposit"></div>`);
  const numbers = new NumberFields(body, draw);
  const sum = numbers.add(null);
  const v = formatMoney(out ? account.free(priceOf) : account.paidIn());
  const note = out
    ? T('Свободно для вывода: {v}. Средства под маржей открытых позиций вывести нельзя.', { v })
    : T('Депозит сейчас {v}. Пополнение увеличит и баланс, и депозит — результат торговли не изменится.', { v });

  function draw(): void {
    numbers.draw(html`${sum.field({ label: T('Сумма, $'), money: '$' })}<p class="hint">${note}</p>`);
  }

  function move(sheet: Sheet): void {
    const amount = isPositiveNumber(sum.value) ? sum.value : 0;
    const { error } = desk.account.deposit(out ? -amount : amount, desk.getWithdrawalPrice);
    if (error) return numbers.refuse(sum, error);
    done();
    sheet.close();
  }

  draw();
  openSheet({
    title: out ? T('Уменьшить депозит') : T('Пополнить депозит'),
    body,
    buttons: [
      { text: T('Отмена'), onClick: (sheet) => sheet.close() },
      { text: out ? T('Вывести') : T('Пополнить'), cls: 'primary', onClick: move },
    ],
  });
  numbers.focus(sum);
}
