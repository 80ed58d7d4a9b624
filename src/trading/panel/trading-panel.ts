/** The trading panel: the account's figures, an order form, and tables of positions, orders and trades. */
import type { TradeContext } from '../../charts/widgets/asset/types';
import { bindButtonClicks } from '../../charts/widgets/chart-controls';
import { type NumberField, NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { selectOnFocus } from '../../foundation/ui/select-on-focus';
import { listenForPaperAccountChanges } from '../account/account-events';
import { isPositiveNumber } from '../account/record';
import type { OrderResult, Side } from '../account/types';
import { TradingService } from '../demo/trading-service';
import { LivePriceSubscriptions } from '../demo/prices';
import { showToastOnceAccountSaved, showOrderResultToast } from '../demo/order-toasts';
import { openDepositOrWithdrawalSheet } from './deposit-sheet';
import { renderAccountSummary, renderFirstDepositForm, getLeverageMarginAndFeePickers } from './account-summary';
import { type TradeTable, renderTradeTables } from './trade-tables';
import { OrderTicket } from './order-ticket';
import { saveAccountWorkbook } from './account-workbook';
import './trading-panel.css';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { openDropdownMenu } from '../../foundation/ui/menus/menus';
import { vibrate, createElementFromMarkup } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

export interface TradingPanelOptions {
  /**
   * Whether the panel has an order form, which it has by default. A chart with a trading window needs none here,
   * because orders are placed in that window.
   */
  ticket?: boolean;
}

export class TradingPanel {
  private readonly element = createElementFromMarkup(html`<div class="pp"></div>`);
  private readonly abortController = new AbortController();
  private readonly numberFields = new NumberFields(this.element, () => this.refresh());
  private readonly firstDeposit: NumberField = this.numberFields.add(null);
  private readonly tradingService: TradingService;
  private readonly ticket: OrderTicket;
  /**
   * Subscriptions to the live prices of all positions of the demo account. Without them, the panel could close a
   * position at an older price than the position's own chart shows.
   */
  private readonly priceSubscriptions = new LivePriceSubscriptions();
  private tab: TradeTable = 'positions';

  constructor(
    private readonly host: HTMLElement,
    private readonly context: TradeContext,
    private readonly options: TradingPanelOptions,
  ) {
    this.tradingService = new TradingService(context);
    this.ticket = new OrderTicket(this.tradingService, this.numberFields);
    host.classList.add('paper-panel');
    host.replaceChildren(this.element);
    this.listen();
    this.refresh();
  }

  private listen(): void {
    const { element: root, tradingService } = this;
    const { signal } = this.abortController;
    const unsubscribe = listenForPaperAccountChanges((account) => account === tradingService.account && this.refresh());
    signal.addEventListener('abort', unsubscribe);
    selectOnFocus(root);
    bindButtonClicks(root, signal, {
      ...this.ticket.clickHandlers,
      pptab: (tab) => (this.tab = tab as TradeTable),
      ppchip: (deposit) => this.setFirstDeposit(Number(deposit)),
      ppmove: (kind) => openDepositOrWithdrawalSheet(tradingService, kind === 'out', () => this.refreshAndNotify()),
      ppclose: (key) => void this.tradingService.close(key, () => this.refreshAndNotify()),
      ppcancel: (id) => this.cancelOrder(id),
      ppreset: () => this.resetAccount(),
      ppexcel: () => saveAccountWorkbook(tradingService.account, tradingService.priceOf),
    });
    root.addEventListener('click', (event) => this.openPicker(event), { signal, capture: true });
    root.addEventListener('click', () => this.refresh(), { signal });
    root.addEventListener('submit', (event) => this.onSubmit(event), { signal });
  }

  refresh(): void {
    if (this.abortController.signal.aborted) return;
    const { tradingService } = this;
    const account = tradingService.account.funded()
      ? renderAccountSummary(tradingService)
      : renderFirstDepositForm(tradingService.account, this.firstDeposit);
    this.priceSubscriptions.set(
      tradingService.account.kind === 'demo' ? tradingService.account.positions().map(([key]) => key) : [],
    );
    const ticket = this.options.ticket !== false && this.ticket.render();
    this.numberFields.draw(html`${account}${ticket}${renderTradeTables(tradingService, this.tab)}`);
  }

  destroy(): void {
    if (this.abortController.signal.aborted) return;
    this.abortController.abort();
    this.priceSubscriptions.set([]);
    closePopoverAnchoredIn(this.element);
    this.element.remove();
    this.host.classList.remove('paper-panel');
  }

  /**
   * Returns the quantity in the order form in units of the instrument. An amount in dollars is converted at the current
   * price.
   */
  qty(): number {
    return this.ticket.qty(this.tradingService.createIntendedTrade(this.tradingService.price));
  }

  /**
   * Places a market order at once, without requesting a new price first. If `qty` isn't a positive number, the quantity
   * in the order form is used.
   */
  quick(side: Side, qty?: number): OrderResult {
    const result = this.tradingService.placeOrder({
      side,
      type: 'market',
      qty: isPositiveNumber(qty) ? qty : this.qty(),
    });
    showOrderResultToast(this.tradingService.account, result);
    if (result.ok) this.refreshAndNotify();
    return result;
  }

  focusDeposit(): void {
    this.numberFields.focus(this.firstDeposit);
  }

  private refreshAndNotify(): void {
    this.refresh();
    if (!this.abortController.signal.aborted) this.context.onChange?.();
  }

  private onSubmit(event: SubmitEvent): void {
    event.preventDefault();
    if (!this.tradingService.account.funded()) this.depositFirstAmount();
    else
      void this.tradingService.trade(this.tradingService.key, () =>
        this.ticket.submit() ? this.refreshAndNotify() : this.refresh(),
      );
  }

  private setFirstDeposit(deposit: number): void {
    this.firstDeposit.set(deposit);
    this.refresh();
    this.focusDeposit();
  }

  private depositFirstAmount(): void {
    const deposit = this.firstDeposit.value ?? 0;
    const { error } = this.tradingService.account.fund(deposit);
    if (error) return this.numberFields.refuse(this.firstDeposit, error);
    this.firstDeposit.set(null);
    this.refreshAndNotify();
    showToastOnceAccountSaved(
      this.tradingService.account,
      T('Депозит {v} — можно торговать', { v: formatMoney(deposit) }),
      'ok',
    );
  }

  private openPicker(event: Event): void {
    const button = findClosestTarget(event, '[data-uipick]');
    const name = button?.dataset['uipick'] ?? '';
    const picker = button && getLeverageMarginAndFeePickers(this.tradingService)[name];
    if (!picker) return;
    event.stopPropagation();
    vibrate();
    openDropdownMenu(button, picker.items, picker.value, (value) => {
      getLeverageMarginAndFeePickers(this.tradingService)[name]?.choose(value);
      this.refreshAndNotify();
    });
  }

  private cancelOrder(id: string): void {
    this.tradingService.account.cancel(id);
    this.refreshAndNotify();
  }

  private async resetAccount(): Promise<void> {
    const { account } = this.tradingService;
    const v = formatMoney(account.getDeposit());
    const text = T('Позиции, ордера и сделки будут удалены, баланс снова станет {v}.', { v });
    const isConfirmed = await askToConfirm(T('Сбросить счёт?'), text, T('Сбросить'), true);
    // The account may have changed while the question was open, for example because a replay ended.
    if (!isConfirmed || this.abortController.signal.aborted || account !== this.tradingService.account) return;
    account.reset();
    this.refreshAndNotify();
  }
}

/**
 * Shows a trading panel in `host` and replaces its content. The caller must call `destroy` when the panel is no longer
 * needed.
 */
export function mountTradingPanel(
  host: HTMLElement,
  context: TradeContext,
  options: TradingPanelOptions = {},
): TradingPanel {
  return new TradingPanel(host, context, options);
}
