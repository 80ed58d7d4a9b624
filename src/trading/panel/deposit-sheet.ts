/** Opens a sheet in which the user deposits money to a paper account or withdraws free funds from it. */
import { NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { isPositiveNumber } from '../account/record';
import type { TradingService } from '../demo/trading-service';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { createElementFromMarkup } from '../../foundation/ui/elements';

export function openDepositOrWithdrawalSheet(
  tradingService: TradingService,
  isWithdrawal: boolean,
  onDone: () => void,
): void {
  const { account, priceOf } = tradingService;
  const body = createElementFromMarkup(html`<div class="pp-deposit"></div>`);
  const numberFields = new NumberFields(body, draw);
  const amountField = numberFields.add(null);
  const v = formatMoney(isWithdrawal ? account.free(priceOf) : account.getDeposit());
  const note = isWithdrawal
    ? T('Свободно для вывода: {v}. Средства под маржей открытых позиций вывести нельзя.', { v })
    : T('Депозит сейчас {v}. Пополнение увеличит и баланс, и депозит — результат торговли не изменится.', { v });

  function draw(): void {
    numberFields.draw(html`${amountField.field({ label: T('Сумма, $'), money: '$' })}<p class="hint">${note}</p>`);
  }

  function move(sheet: Sheet): void {
    const amount = isPositiveNumber(amountField.value) ? amountField.value : 0;
    const { error } = tradingService.account.deposit(
      isWithdrawal ? -amount : amount,
      tradingService.getWithdrawalPrice,
    );
    if (error) return numberFields.refuse(amountField, error);
    onDone();
    sheet.close();
  }

  draw();
  openSheet({
    title: isWithdrawal ? T('Уменьшить депозит') : T('Пополнить депозит'),
    body,
    buttons: [
      { text: T('Отмена'), onClick: (sheet) => sheet.close() },
      { text: isWithdrawal ? T('Вывести') : T('Пополнить'), cls: 'primary', onClick: move },
    ],
  });
  numberFields.focus(amountField);
}
