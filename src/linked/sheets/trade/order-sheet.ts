/** The sheet for spot orders, with the list of open orders. It sends one request at a time. */
import { FormSheet } from '../../../account/sheets/form-sheet';
import { renderInfoNote, renderFormHeading } from '../../../account/sheets/form-parts';
import type { AccountConnection } from '../../../diary/types';
import { on } from '../../../foundation/bus';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { localizeDecimalMark } from '../../../foundation/text/parse-number';
import { SECOND } from '../../../foundation/time/durations';
import { ignoreFailure } from '../../../foundation/time/waiting';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { DEFAULT_EXCHANGE } from '../../../market/exchanges/exchanges';
import { ex } from '../../../market/ex';
import { api } from '../../api';
import { convertQuantityToDecimalText } from './amounts';
import { closeSheetOnPortfolioChange, openTradingIntro } from './trading-intro';
import { LoadableList } from './loadable-list';
import { isAmountInQuoteCurrency, type SpotOrderDraft, createOrderRequest } from './order-request';
import { getCoinQuantityInDiary, listCoinCodesHeldInDiary, renderOrderFields, renderOrderRow } from './order-fields';
import { isOrderPossiblyExecuted, sendTradeRequest } from './send-trade-request';
import { vibrate } from '../../../foundation/ui/elements';

/**
 * How many milliseconds after an order or a cancellation the list of open orders is loaded again. The exchange's list
 * shows the change only after a moment.
 */
const RELOAD_DELAYS = { order: 1200, cancel: 800 };
/** How often the shown price is updated, because the sheet may be open for long. */
const PRICE_INTERVAL = 10 * SECOND;

/**
 * Identifies the unit of the typed amount: "$" for a market purchase, whichever stablecoin pays for it, and otherwise
 * the coin's code. This text isn't displayed.
 */
const getAmountUnit = (draft: SpotOrderDraft): string => (isAmountInQuoteCurrency(draft) ? '$' : draft.code);

class OrderSheet {
  readonly form: FormSheet;
  private readonly draft: SpotOrderDraft;
  private readonly prices = new Map<string, number>();
  /**
   * The typed amounts by unit, because an amount in coins must not become an amount in dollars when the user changes
   * the kind of order.
   */
  private readonly amounts = new Map<string, string>();
  private readonly orders = new LoadableList(api.openOrders, () => this.form.draw());

  constructor(private readonly accountLink: AccountConnection) {
    this.draft = {
      code: listCoinCodesHeldInDiary(accountLink)[0] ?? 'BTC',
      quote: 'USDT',
      side: 'buy',
      type: 'market',
    };
    const stopListening = on('api:synced', () => this.form.draw());
    const priceTimer = setInterval(() => this.updatePrice(), PRICE_INTERVAL);
    this.form = new FormSheet({
      title: T('Торговля · {ex}', { ex: api.exName(accountLink.ex) }),
      button: { icon: 'zap' },
      label: () => T('Отправить заявку…'),
      body: () => renderOrderFields(accountLink, this.draft, this.prices.get(this.draft.code)),
      footer: () => this.renderOpenOrders(),
      onSubmit: () => this.send(),
      clickHandlers: {
        mode: (_, { dataset }) => this.handleChoice(dataset['mode'] ?? ''),
        all: (form) =>
          form.setValue(
            'amount',
            localizeDecimalMark(convertQuantityToDecimalText(getCoinQuantityInDiary(accountLink, this.readCode()))),
          ),
        reload: () => this.orders.load(true),
        cancel: (_, { dataset }) => this.cancel(dataset),
      },
      onClose() {
        stopListening();
        clearInterval(priceTimer);
      },
    });
    const { body } = this.form.sheet;
    body.addEventListener('click', ({ target }) => (target as Element).closest('button') && vibrate());
    body.addEventListener('change', ({ target }) => {
      if ((target as HTMLElement).dataset['f'] === 'code') this.updateDraft({ code: this.readCode() });
    });
    this.updateDraft({});
  }

  private renderOpenOrders(): Markup {
    const note = T(
      'Заявку вы подтвердите в системном окне — без него ничего не отправится. Рыночная заявка исполняется по текущей цене, возможно проскальзывание.',
    );
    return html`${renderInfoNote('shield', note)}
      <div class="api-list-head">${renderFormHeading(T('Открытые заявки'))}<button type="button" class="icon-btn sm" data-au="reload" aria-label="${T('Обновить')}">${icon('refresh')}</button></div>
      <div>${this.orders.render(T('Нет открытых заявок'), renderOrderRow)}</div>`;
  }

  private readCode(): string {
    return this.form
      .value('code')
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '');
  }

  private handleChoice(choice: string): void {
    const [part = '', value] = choice.split(':');
    this.updateDraft({ code: this.readCode(), [part]: value });
  }

  /** Changes the order that the user is filling in, and clears the price that was typed before the change. */
  private updateDraft(changes: Partial<SpotOrderDraft>): void {
    const before = getAmountUnit(this.draft);
    const { code } = Object.assign(this.draft, changes);
    const unit = getAmountUnit(this.draft);
    this.amounts.set(before, this.form.value('amount'));
    if (unit !== before) this.form.setValue('amount', this.amounts.get(unit) ?? '');
    this.form.setValue('code', code);
    this.form.setValue('px', '');
    this.form.showProblem('');
    this.updatePrice();
    void this.orders.load();
  }

  private async fetchPrice(code: string): Promise<void> {
    this.prices.set(code, await ex.price(ex.marketKey(DEFAULT_EXCHANGE, `${code}USDT`)));
    this.form.draw();
  }

  private updatePrice(): void {
    const { code } = this.draft;
    if (code && !document.hidden) ignoreFailure(this.fetchPrice(code));
  }

  private reloadOrdersLater(ms: number): void {
    setTimeout(() => this.form.sheet.closed || this.orders.load(), ms);
  }

  private send(): unknown {
    const { form } = this;
    const code = this.readCode();
    // The Enter key sends the form before the field reports its change. The typed amount and price are still those of
    // the previous coin then.
    if (code !== this.draft.code) this.updateDraft({ code });
    const request = createOrderRequest(this.accountLink, this.draft, form.value('amount'), form.value('px'));
    if (typeof request === 'string') return form.showProblem(request);
    return form.run(async () => {
      if (!isOrderPossiblyExecuted(await sendTradeRequest(request, T('Заявка отправлена')))) return;
      this.amounts.clear();
      form.setValue('amount', '');
      this.reloadOrdersLater(RELOAD_DELAYS.order);
    });
  }

  private async cancel({ inst = '', order = '' }: DOMStringMap): Promise<void> {
    await this.form.run(() => sendTradeRequest({ kind: 'cancel', inst, orderId: order }, T('Заявка отменена')));
    this.reloadOrdersLater(RELOAD_DELAYS.cancel);
  }
}

/**
 * Opens the sheet for spot orders. If trading isn't allowed yet, returns null and, if the account supports trading,
 * opens the sheet in which the user can allow it.
 */
export function openOrderSheet(): Sheet | null {
  const connection = api.link();
  if (connection && api.tradeOn(connection)) return closeSheetOnPortfolioChange(new OrderSheet(connection).form.sheet);
  openTradingIntro();
  return null;
}
