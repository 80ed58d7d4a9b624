/** The state and behaviour of the operation form. */
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { isLossOperation } from '../../diary/ledger/operations';
import type { Day, NewOperation, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { pause } from '../../foundation/time/waiting';
import type { ValidationProblem } from '../draft/validation';
import { type OperationDraft, type OperationContext, isToday, isTrade } from '../draft/draft';
import { refuse } from '../fields/editor';
import { OperationInput } from '../fields/operation-input';
import { FormFields } from '../fields/fields';
import { withDefaults } from '../draft/defaults';
import { OperationContextCache } from '../draft/operation-context';
import { makeOperation, createOperationRecord, type OperationOutcome } from '../draft/make-operation';
import { isPriceOld, livePrice, getCurrencyPriceOnDay } from '../draft/market-price';
import { fetchPastClose, ensurePastClose } from '../draft/past-price';
import { withFinalAmounts } from '../draft/final-amounts';
import { mergeConcurrentChanges } from './concurrent-changes';
import { renderOperationFields, tabs } from './fields';
import { getFundCategoryAtTime, type PaymentSource, payChoices } from '../draft/payment';
import { shortText } from '../draft/shortage';
import { confirmShortfalls } from '../draft/shortfalls';
import { storeOperation, notifyStored } from './store';
import { summaryHtml, summarizeOperation } from './summary';
import { waitBriefly, WatchedPrices } from './watch-prices';
import { showAlert } from '../../foundation/ui/sheets/dialogs';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import { scrollToCenter } from '../../foundation/ui/scroll-to-center';
import { renew } from '../../foundation/ui/reconcile-html';
import { deepCopy } from '../../foundation/helpers';

export class OperationEditor {
  readonly entry: OperationInput;
  readonly fields = new FormFields();
  /** New categories that the user has named in this form. They are created when the operation is saved. */
  readonly fresh: string[] = [];
  /** The sources of payment in the order of the list. */
  pays: readonly PaymentSource[] = [];
  private readonly grounds: OperationContextCache;
  private readonly watched = new WatchedPrices();
  private readonly unheard: (() => void)[];
  /** A copy of the stored operation as it was when the form opened, because another tab may change it. */
  private readonly opened?: Operation;
  private isStoring = false;
  /** Whether the current price hasn't arrived yet. The price in the form is then an older one. */
  private isUntold = false;

  constructor(
    readonly element: HTMLElement,
    draft: OperationDraft,
    private readonly stored?: Operation,
    private readonly keepsExchange = false,
  ) {
    this.entry = new OperationInput(draft, stored ? ['qty', 'price'] : ['price']);
    const edited = stored && { stored, opened: draft };
    this.grounds = new OperationContextCache({ d: draft.d, time: draft.time, t: stored?.t }, edited);
    if (edited) {
      this.opened = deepCopy(edited.stored);
      this.entry.beginEdit(this.isPriceOfDay(edited.stored));
      // Copied, because the draft itself is changed while the user types.
      edited.opened = { ...this.shown() };
    }
    this.unheard = (['live', 'quotes'] as const).map((event) => QZ.on(event, () => this.draw()));
  }

  ground(): OperationContext {
    return this.grounds.at(this.entry.typed, this.fresh);
  }

  /** Returns the entered operation with its default choices filled in. */
  shown(context = this.ground()): OperationDraft {
    return withDefaults(context, this.entry.draft);
  }

  draw(): void {
    const context = this.ground();
    const { entry, fields } = this;
    const { asset, toAsset, fund, d } = this.shown(context);
    this.watched.show([asset, toAsset, fund]);
    // The price of a coin that isn't held arrives a moment later.
    const hasNewPrice = this.noteQuote(asset, isToday(context, d));
    if (entry.needsPrice || hasNewPrice) entry.typed.price = this.priceThen(context);
    const draft = this.shown(context);
    this.pays = isTrade(draft) ? payChoices(context, draft) : [];
    for (const id of [draft.asset, draft.toAsset]) void this.findPastPrice(id, draft.d);
    const formState = { ground: context, draft, order: entry.order, pays: this.pays, fields };
    renew(
      this.element,
      html`<div class="form">${tabs(formState)}${renderOperationFields(formState)}${summaryHtml(summarizeOperation(context, draft))}</div>`,
    );
    fields.write(this.element);
  }

  /** Returns whether the current price has just arrived and replaces an older one that the form had filled in. */
  private noteQuote(asset: string | undefined, isCurrentDay: boolean): boolean {
    const wasPriceUnknown = this.isUntold;
    this.isUntold = isCurrentDay && (isPriceOld(asset) || this.watched.isAwaited(asset));
    return wasPriceUnknown && !this.isUntold && this.entry.isAutomaticPrice && !this.entry.hasStoredPrice;
  }

  private priceThen(context: OperationContext): number | null {
    const { asset, d } = this.shown(context);
    return isToday(context, d) ? livePrice(asset) : getCurrencyPriceOnDay(d, engine.asset(asset));
  }

  /**
   * Whether the stored price was filled in by a form and not typed. Old records of currencies don't say so; then a
   * price that equals the exchange rate of its day counts as filled in. The price of any other trade is kept as if it
   * was typed, because no data source knows what was paid.
   */
  private isPriceOfDay(op: Operation): boolean {
    const { asset, price, found } = op;
    const isCurrency = getHeldFiatCode(engine.asset(asset)) !== null;
    const isFound = price != null && price === found;
    return isCurrency ? isFound || price === this.priceThen(this.ground()) : isFound && !isTrade(op);
  }

  private async findPastPrice(id: string | undefined, day: Day): Promise<void> {
    if ((await fetchPastClose(id, day)) && this.element.isConnected) this.draw();
  }

  /** The list of types may be wider than a phone's screen. */
  showType(): void {
    scrollToCenter(this.element.querySelector('.chip.active'));
  }

  /**
   * Updates the price after another asset was selected. A price that the form had filled in, or that was stored with
   * the previous asset, isn't valid any more.
   */
  updatePriceForAsset(): void {
    const { entry } = this;
    const { typed, isAutomaticPrice: isAutomatic, hasStoredPrice } = entry;
    const context = this.ground();
    const price = isToday(context, typed.d) || hasStoredPrice ? this.priceThen(context) : null;
    // A trade needs a price, so it keeps the stored one until another is known.
    const isPriceOfOtherAsset = isTrade(typed) ? price !== null : hasStoredPrice;
    if (isAutomatic || isPriceOfOtherAsset || isLossOperation(typed)) entry.resetPrice(price);
  }

  /**
   * Returns the operation that would be stored now. An edit only contains what the user has changed, and no defaults
   * that the form has filled in.
   */
  buildOperation(): OperationOutcome {
    const context = this.ground();
    const draft = this.shown(context);
    const ex = this.keepsExchange ? draft.ex : engine.asset(draft.asset) && engine.primaryEx(draft.asset ?? '');
    const outcome = makeOperation({ ...draft, ex }, context);
    if (!outcome.op || !context.edited || !this.opened) return outcome;
    const before = this.grounds.at(context.edited.opened);
    const unchangedRecord = createOperationRecord(before, withFinalAmounts(before, context.edited.opened));
    return { op: mergeConcurrentChanges(outcome.op, unchangedRecord as Operation, this.opened) };
  }

  /** Saves the operation. If the form offers the market price, this first waits some seconds for the current one. */
  async saveWithCurrentPrice(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const quotes = this.quotes();
    if (quotes) await disableWhilePending(button, quotes);
    if (sheet.closed) return;
    // Shows the price that has arrived.
    if (quotes) this.draw();
    this.save(sheet);
  }

  /** Returns null when the form doesn't have to wait for a price. */
  private quotes(): Promise<unknown> | null {
    const context = this.ground();
    const draft = this.shown(context);
    const { type, d } = draft;
    const ids = this.offered(draft);
    if (isToday(context, d)) return this.watched.waitForPrices(ids);
    // Only the user knows what was paid on an earlier day. The result of a conversion is calculated from past prices.
    if (type !== 'transfer' || ids.length === 0) return null;
    return waitBriefly(Promise.all(ids.map((id) => ensurePastClose(id, d))));
  }

  /**
   * The assets whose market price the operation would use, because the user has typed neither a price nor the result.
   */
  private offered(draft: OperationDraft): (string | undefined)[] {
    const { isAutomaticPrice: isAutomatic, hasStoredPrice } = this.entry;
    const { type, asset, toAsset, fund, price, toQty } = draft;
    if (hasStoredPrice) return [];
    if (isTrade(draft)) return [isAutomatic ? asset : undefined, fund];
    if (type === 'transfer') return toQty == null ? [asset, toAsset] : [];
    return isAutomatic || price == null ? [asset] : [];
  }

  private save(sheet: Sheet): void {
    const { op, problem } = this.buildOperation();
    if (problem) {
      this.refuse(problem);
      return;
    }
    const confirmation = confirmShortfalls(op, this.ground());
    if (confirmation) void this.storeIf(confirmation, op, sheet);
    else void this.storeNext(op, sheet);
  }

  /** Waits for the browser to update the page first, because computing years of operations again may take a while. */
  private async storeNext(op: NewOperation, sheet: Sheet): Promise<void> {
    if (this.isStoring) return;
    this.isStoring = true;
    await pause();
    this.isStoring = false;
    this.store(op, sheet);
  }

  private async storeIf(confirmation: Promise<boolean>, op: NewOperation, sheet: Sheet): Promise<void> {
    if ((await confirmation) && !sheet.closed) this.store(op, sheet);
  }

  private store(op: NewOperation, sheet: Sheet): void {
    const saved = storeOperation(op, this.fresh, this.opened);
    sheet.close();
    void notifyStored(saved, !this.stored);
  }

  leave(): void {
    this.watched.stopWatching();
    for (const unsubscribe of this.unheard) unsubscribe();
  }

  private refuse(problem: ValidationProblem): void {
    const context = this.ground();
    const { short } = problem;
    if (!short) refuse(this, problem);
    else
      void showAlert(
        T('Операция недоступна'),
        `${shortText(short, getFundCategoryAtTime(context, this.shown(context)))}\n${T('Проверьте количество, категорию или источник средств.')}`,
      );
  }
}
