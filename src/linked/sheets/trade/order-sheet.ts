/** The sheet for spot orders, with the list of open orders. It sends one request at a time. */
import { FormSheet } from '../../../account/sheets/form-sheet';
import { infoNote, heading } from '../../../account/sheets/form-parts';
import type { AccountLink } from '../../../diary/types';
import { on } from '../../../foundation/bus';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { localizeDecimalMark } from '../../../foundation/text/parse-number';
import { ignoreFailure } from '../../../foundation/time/waiting';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { ex } from '../../../market/ex';
import { api } from '../../api';
import { formatWholeHolding } from './amounts';
import { closeOnPortfolioChange, tradeIntro } from './intro';
import { LoadableList } from './loadable-list';
import { isAmountInQuoteCurrency, type SpotOrderDraft, createOrderRequest } from './order-request';
import { have, listHeldCoins, orderFields, orderRow } from './order-fields';
import { isPossiblyExecuted, tradeDone } from './outcome';
import { haptic } from '../../../foundation/ui/elements';

/** Milliseconds until the exchange's list of orders shows a change. */
const LISTED_MS = { order: 1200, cancel: 800 };

/** The unit of the amount field. All stablecoins count as the same unit. */
const unitOf = (draft: SpotOrderDraft): string => (isAmountInQuoteCurrency(draft) ? '$' : draft.code);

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

  constructor(private readonly of: AccountLink) {
    this.draft = { code: listHeldCoins(of)[0] ?? 'BTC', quote: 'USDT', side: 'buy', type: 'market' };
    this.form = new FormSheet({
      title: T('Торговля · {ex}', { ex: api.exName(of.ex) }),
      button: { icon: 'zap' },
      label: () => T('Отправить заявку…'),
      body: () => orderFields(of, this.draft, this.prices.get(this.draft.code)),
      below: () => this.noteAndOrders(),
      press: () => this.send(),
      clicks: {
        mode: (_, { dataset }) => this.choose(dataset['mode'] ?? ''),
        all: (form) => form.fill('amount', localizeDecimalMark(formatWholeHolding(have(of, this.readCode())))),
        reload: () => this.orders.load(true),
        cancel: (_, { dataset }) => this.cancel(dataset),
      },
      onClose: on('api:synced', () => this.form.draw()),
    });
    const { body } = this.form.sheet;
    body.addEventListener('click', ({ target }) => (target as Element).closest('button') && haptic());
    body.addEventListener('change', ({ target }) => {
      if ((target as HTMLElement).dataset['f'] === 'code') this.change({ code: this.readCode() });
    });
    this.change({});
  }

  private noteAndOrders(): Markup {
    const note = T(
      'Заявку вы подтвердите в системном окне — без него ничего не отправится. Рыночная заявка исполняется по текущей цене, возможно проскальзывание.',
    );
    return html`${infoNote('shield', note)}
      <div class="api-list-head">${heading(T('Открытые заявки'))}<button type="button" class="icon-btn sm" data-au="reload" aria-label="${T('Обновить')}">${icon('refresh')}</button></div>
      <div>${this.orders.markup(T('Нет открытых заявок'), orderRow)}</div>`;
  }

  private readCode(): string {
    return this.form
      .value('code')
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '');
  }

  private choose(choice: string): void {
    const [part = '', value] = choice.split(':');
    this.change({ code: this.readCode(), [part]: value });
  }

  /** Changes the order and clears the price, which was typed for the previous one. */
  private change(changes: Partial<SpotOrderDraft>): void {
    const before = unitOf(this.draft);
    const { code } = Object.assign(this.draft, changes);
    const unit = unitOf(this.draft);
    this.amounts.set(before, this.form.value('amount'));
    if (unit !== before) this.form.fill('amount', this.amounts.get(unit) ?? '');
    this.form.fill('code', code);
    this.form.fill('px', '');
    this.form.showProblem('');
    if (code) ignoreFailure(this.askPrice(code));
    void this.orders.load();
  }

  private async askPrice(code: string): Promise<void> {
    this.prices.set(code, await ex.price(ex.marketKey('mexc', `${code}USDT`)));
    this.form.draw();
  }

  private listLater(ms: number): void {
    setTimeout(() => this.form.sheet.closed || this.orders.load(), ms);
  }

  private send(): unknown {
    const { form } = this;
    this.draft.code = this.readCode();
    const request = createOrderRequest(this.of, this.draft, form.value('amount'), form.value('px'));
    if (typeof request === 'string') return form.showProblem(request);
    return form.run(async () => {
      if (!isPossiblyExecuted(await tradeDone(request, T('Заявка отправлена')))) return;
      this.amounts.clear();
      form.fill('amount', '');
      this.listLater(LISTED_MS.order);
    });
  }

  private async cancel({ inst = '', order = '' }: DOMStringMap): Promise<void> {
    await this.form.run(() => tradeDone({ kind: 'cancel', inst, orderId: order }, T('Заявка отменена')));
    this.listLater(LISTED_MS.cancel);
  }
}

/** Opens the sheet, or asks the user to allow trading first. */
export function tradeSheet(): Sheet | null {
  const accountLink = api.link();
  if (accountLink && api.tradeOn(accountLink)) return closeOnPortfolioChange(new OrderSheet(accountLink).form.sheet);
  tradeIntro();
  return null;
}
