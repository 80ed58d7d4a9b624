/** The trading panel: the account's figures, an order form, and tables of positions, orders and trades. */
import type { TradeContext } from '../../charts/widgets/asset/types';
import { handleButtonClicks } from '../../charts/widgets/chart-controls';
import { type NumberField, NumberFields } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { selectOnFocus } from '../../foundation/ui/select-on-focus';
import { on } from '../account/account-events';
import { isPositiveNumber } from '../account/record';
import type { OrderResult, Side } from '../account/types';
import { TradingService } from '../demo/trading-service';
import { LivePriceSubscriptions } from '../demo/prices';
import { toastOnceSaved, toastOrderResult } from '../demo/toasts';
import { openDepositSheet } from './deposit-sheet';
import { renderAccountSummary, renderFirstDepositForm, getAccountPickers } from './account-summary';
import { type TradeTable, renderTradeTables } from './tables';
import { OrderTicket } from './order-ticket';
import { saveXlsx } from './workbook';
import './panel.css';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { menu } from '../../foundation/ui/menus/menus';
import { haptic, el } from '../../foundation/ui/elements';
import { closestTarget } from '../../foundation/ui/click-delegation';

export interface PanelOptions {
  /** Whether the panel has an order form. False if the chart has a trading window. */
  ticket?: boolean;
}

export class Panel {
  private readonly root = el(html`<div class="pp"></div>`);
  private readonly life = new AbortController();
  private readonly numbers = new NumberFields(this.root, () => this.refresh());
  private readonly firstDeposit: NumberField = this.numbers.add(null);
  private readonly desk: TradingService;
  private readonly ticket: OrderTicket;
  /**
   * Subscriptions to live prices of all positions. A position must not be closed here at an older price than its own
   * chart shows.
   */
  private readonly followed = new LivePriceSubscriptions();
  private tab: TradeTable = 'positions';

  constructor(
    private readonly host: HTMLElement,
    private readonly context: TradeContext,
    private readonly options: PanelOptions,
  ) {
    this.desk = new TradingService(context);
    this.ticket = new OrderTicket(this.desk, this.numbers);
    host.classList.add('paper-panel');
    host.replaceChildren(this.root);
    this.listen();
    this.refresh();
  }

  private listen(): void {
    const { root, desk: tradingService } = this;
    const { signal } = this.life;
    const unsubscribe = on((account) => account === tradingService.account && this.refresh());
    signal.addEventListener('abort', unsubscribe);
    selectOnFocus(root);
    handleButtonClicks(root, signal, {
      ...this.ticket.presses,
      pptab: (tab) => (this.tab = tab as TradeTable),
      ppchip: (deposit) => this.offerDeposit(Number(deposit)),
      ppmove: (kind) => openDepositSheet(tradingService, kind === 'out', () => this.changed()),
      ppclose: (key) => void this.desk.close(key, () => this.changed()),
      ppcancel: (id) => this.cancel(id),
      ppreset: () => this.reset(),
      ppexcel: () => saveXlsx(tradingService.account, tradingService.priceOf),
    });
    root.addEventListener('click', (event) => this.openPicker(event), { signal, capture: true });
    root.addEventListener('click', () => this.refresh(), { signal });
    root.addEventListener('submit', (event) => this.submit(event), { signal });
  }

  refresh(): void {
    if (this.life.signal.aborted) return;
    const { desk: tradingService } = this;
    const account = tradingService.account.funded()
      ? renderAccountSummary(tradingService)
      : renderFirstDepositForm(tradingService.account, this.firstDeposit);
    this.followed.set(
      tradingService.account.kind === 'demo' ? tradingService.account.positions().map(([key]) => key) : [],
    );
    const ticket = this.options.ticket !== false && this.ticket.markup();
    this.numbers.draw(html`${account}${ticket}${renderTradeTables(tradingService, this.tab)}`);
  }

  destroy(): void {
    if (this.life.signal.aborted) return;
    this.life.abort();
    this.followed.set([]);
    closePopoverAnchoredIn(this.root);
    this.root.remove();
    this.host.classList.remove('paper-panel');
  }

  /** Returns the quantity in the order form, converted to units at the current price. */
  qty(): number {
    return this.ticket.qty(this.desk.createIntendedTrade(this.desk.price));
  }

  /** Places a market order without the form. */
  quick(side: Side, qty?: number): OrderResult {
    const result = this.desk.send({ side, type: 'market', qty: isPositiveNumber(qty) ? qty : this.qty() });
    toastOrderResult(this.desk.account, result);
    if (result.ok) this.changed();
    return result;
  }

  /** Focuses the field for the first deposit. */
  focusDeposit(): void {
    this.numbers.focus(this.firstDeposit);
  }

  private changed(): void {
    this.refresh();
    if (!this.life.signal.aborted) this.context.onChange?.();
  }

  private submit(event: SubmitEvent): void {
    event.preventDefault();
    if (!this.desk.account.funded()) this.fund();
    else void this.desk.trade(this.desk.key, () => (this.ticket.submit() ? this.changed() : this.refresh()));
  }

  private offerDeposit(deposit: number): void {
    this.firstDeposit.set(deposit);
    this.refresh();
    this.focusDeposit();
  }

  private fund(): void {
    const deposit = this.firstDeposit.value ?? 0;
    const { error } = this.desk.account.fund(deposit);
    if (error) return this.numbers.refuse(this.firstDeposit, error);
    this.firstDeposit.set(null);
    this.changed();
    toastOnceSaved(this.desk.account, T('Депозит {v} — можно торговать', { v: formatMoney(deposit) }), 'ok');
  }

  private openPicker(event: Event): void {
    const button = closestTarget(event, '[data-uipick]');
    const name = button?.dataset['uipick'] ?? '';
    const picker = button && getAccountPickers(this.desk.account)[name];
    if (!picker) return;
    event.stopPropagation();
    haptic();
    menu(button, picker.items, picker.value, (value) => {
      getAccountPickers(this.desk.account)[name]?.choose(value);
      this.changed();
    });
  }

  private cancel(id: string): void {
    this.desk.account.cancel(id);
    this.changed();
  }

  private async reset(): Promise<void> {
    const { account } = this.desk;
    const v = formatMoney(account.paidIn());
    const text = T('Позиции, ордера и сделки будут удалены, баланс снова станет {v}.', { v });
    const isConfirmed = await askToConfirm(T('Сбросить счёт?'), text, T('Сбросить'), true);
    // The account may have changed while the question was open, for example because a replay ended.
    if (!isConfirmed || this.life.signal.aborted || account !== this.desk.account) return;
    account.reset();
    this.changed();
  }
}

export function panel(host: HTMLElement, context: TradeContext, options: PanelOptions = {}): Panel {
  return new Panel(host, context, options);
}
