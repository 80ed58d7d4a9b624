/**
 * The operation form: keeps what the user has entered, renders the fields again after each change or new price, and
 * saves the operation.
 */
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { isLossOperation } from '../../diary/ledger/operations';
import type { Day, NewOperation, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { on } from '../../foundation/bus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { sleep } from '../../foundation/time/waiting';
import type { ValidationProblem } from '../draft/validation';
import { type OperationDraft, type OperationContext, isToday, isTrade } from '../draft/operation-draft';
import { showFormProblem } from '../fields/form-editor';
import { OperationFormValues } from '../fields/operation-form-values';
import { FormFields } from '../fields/form-fields';
import { fillInOperationDefaults } from '../draft/draft-defaults';
import { OperationContextCache } from '../draft/operation-context';
import { validateAndCreateOperation, createOperationRecord, type OperationOutcome } from '../draft/create-operation';
import { isCurrentPricePending, getLatestAssetPriceInDollars, getFiatDollarPriceOnDay } from '../draft/market-price';
import { prefetchPastClosingPrice, fetchPastClosingPriceNow } from '../draft/past-price';
import { finalizeDraftAmounts } from '../draft/final-amounts';
import { mergeConcurrentChanges } from './concurrent-changes';
import { renderOperationFields, renderOperationTypeTabs } from './operation-fields';
import { isBuiltinStablecoinOption } from '../draft/built-in-stablecoins';
import { findDefaultCategory } from '../draft/operation-category';
import { getCalculatedAmountField } from '../draft/trade-amounts';
import { getCashFundCategoryAtTime, type PaymentSource, listPaymentSourcesOrDestinations } from '../draft/payment';
import { describeShortage } from '../draft/shortage';
import { confirmLaterShortfalls } from '../draft/later-shortfalls';
import { storeOperation, saveDiaryAndConfirmOperation } from './store-operation';
import { renderOperationSummary, summarizeOperation } from './operation-summary';
import { waitForPriceOrTimeout, AssetPricePoller } from './asset-price-watcher';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import { scrollToHorizontalCenter } from '../../foundation/ui/scroll-to-center';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { deepCopy } from '../../foundation/helpers';

const isStablecoin = (id: string | undefined): boolean =>
  isBuiltinStablecoinOption(id) || engine.isStable(engine.asset(id));

/** Whether an amount or an exchange rate in one asset is also right in the other. */
const haveSameWorth = (a: string | undefined, b: string | undefined): boolean =>
  a === b || (isStablecoin(a) && isStablecoin(b));

export class OperationEditor {
  readonly operationFormValues: OperationFormValues;
  readonly fields = new FormFields();
  /**
   * New categories that the user has named in this form. Those that the operation uses are created when it is saved.
   */
  readonly newCategories: string[] = [];
  /**
   * The choices in the form's list of payment sources for a purchase, or of destinations for the money of a sale. The
   * options of the list refer to these entries by index.
   */
  paymentSources: readonly PaymentSource[] = [];
  private readonly contextCache: OperationContextCache;
  private readonly priceWatcher = new AssetPricePoller();
  private readonly unsubscribers: (() => void)[];
  /** A copy of the stored operation as it was when the form opened, because another tab may change it. */
  private readonly openedOperation?: Operation;
  private isStoring = false;
  /** Whether the current price hasn't arrived yet. The form then shows an older price, or none. */
  private isCurrentPriceUnknown = false;

  constructor(
    readonly element: HTMLElement,
    draft: OperationDraft,
    private readonly storedOperation?: Operation,
    private readonly shouldKeepExchange = false,
  ) {
    this.operationFormValues = new OperationFormValues(draft, storedOperation ? ['qty', 'price'] : ['price']);
    const edited = storedOperation && { stored: storedOperation, opened: draft };
    this.contextCache = new OperationContextCache({ d: draft.d, time: draft.time, t: storedOperation?.t }, edited);
    if (edited) {
      this.openedOperation = deepCopy(edited.stored);
      this.operationFormValues.beginEdit(this.hasAutomaticPrice(edited.stored));
      // The draft is copied, because the form changes the original while the user types.
      edited.opened = { ...this.getDisplayedDraft() };
    }
    this.unsubscribers = (['live', 'quotes'] as const).map((event) => on(event, () => this.draw()));
  }

  getContext(): OperationContext {
    return this.contextCache.getContext(this.operationFormValues.typed, this.newCategories);
  }

  /** Returns the entered operation with its default choices filled in. */
  getDisplayedDraft(context = this.getContext()): OperationDraft {
    return fillInOperationDefaults(context, this.operationFormValues.draft);
  }

  draw(): void {
    const context = this.getContext();
    const { operationFormValues: formValues, fields } = this;
    const { asset, toAsset, fund, d } = this.getDisplayedDraft(context);
    this.priceWatcher.watchAssets([asset, toAsset, fund]);
    // If the asset isn't held, its current price arrives only after the form was first drawn.
    const hasNewPrice = this.updatePriceStatus(asset, isToday(context, d));
    if (formValues.needsPrice || hasNewPrice) formValues.typed.price = this.findPriceOnDay(context);
    const draft = this.getDisplayedDraft(context);
    this.paymentSources = isTrade(draft) ? listPaymentSourcesOrDestinations(context, draft) : [];
    for (const id of [draft.asset, draft.toAsset]) void this.fetchPastPrice(id, draft.d);
    const formState = {
      context,
      draft,
      typedFields: formValues.typedFields,
      paymentSources: this.paymentSources,
      fields,
    };
    reconcileHtml(
      this.element,
      html`<div class="form">${renderOperationTypeTabs(formState)}${renderOperationFields(formState)}${renderOperationSummary(summarizeOperation(context, draft))}</div>`,
    );
    fields.writeValues(this.element);
  }

  /**
   * Updates `isCurrentPriceUnknown`, which is true while the form waits for the asset's current price. Returns true if
   * this wait has just ended and the form must fill in the price. A price that the user has typed, or that is stored
   * with the operation, is never replaced.
   */
  private updatePriceStatus(asset: string | undefined, isCurrentDay: boolean): boolean {
    const wasPriceUnknown = this.isCurrentPriceUnknown;
    this.isCurrentPriceUnknown =
      isCurrentDay && (isCurrentPricePending(asset) || this.priceWatcher.isWaitingForPrice(asset));
    return (
      wasPriceUnknown &&
      !this.isCurrentPriceUnknown &&
      this.operationFormValues.isAutomaticPrice &&
      !this.operationFormValues.hasStoredPrice
    );
  }

  private findPriceOnDay(context: OperationContext): number | null {
    const { asset, d } = this.getDisplayedDraft(context);
    return isToday(context, d) ? getLatestAssetPriceInDollars(asset) : getFiatDollarPriceOnDay(d, engine.asset(asset));
  }

  /**
   * Whether the stored price was filled in by the form and not typed by the user. Older operations don't store this, so
   * for a national currency a price that equals the exchange rate of its day counts as filled in. In a trade of any
   * other asset the price counts as typed, because no data source knows what was paid.
   */
  private hasAutomaticPrice(op: Operation): boolean {
    const { asset, price, found } = op;
    const isCurrency = getNonDollarFiatCurrency(engine.asset(asset)) !== null;
    const isFound = price != null && price === found;
    return isCurrency ? isFound || price === this.findPriceOnDay(this.getContext()) : isFound && !isTrade(op);
  }

  private async fetchPastPrice(id: string | undefined, day: Day): Promise<void> {
    if ((await prefetchPastClosingPrice(id, day)) && this.element.isConnected) this.draw();
  }

  /** Scrolls to the selected type, because the list of types can be wider than a phone's screen. */
  scrollToActiveType(): void {
    scrollToHorizontalCenter(this.element.querySelector('.chip.active'));
  }

  /**
   * Selects another asset, or another one to receive. A price or a number of received units that was stored or filled
   * in for the previous asset isn't valid any more, and neither is an exchange rate. What the user has typed stays,
   * because the form opens with the focus on the quantity, so the asset may be selected last. The category follows the
   * asset if it was the one that the form offers for the previous asset. In a correction it stays, because the user
   * selects an asset of a category there.
   */
  chooseAsset(field: 'asset' | 'toAsset', id: string): void {
    const { typed } = this.operationFormValues;
    const context = this.getContext();
    const before = this.getDisplayedDraft(context);
    typed[field] = id;
    const { asset, toAsset } = this.getDisplayedDraft(context);
    // The original assets of an edited operation get their stored values back.
    const opened: Partial<OperationDraft> = context.edited?.opened ?? {};
    const isResultTyped = typed.toQty != null && typed.toQty !== opened.toQty;
    if (!isResultTyped && !haveSameWorth(toAsset, before.toAsset))
      typed.toQty = opened.toAsset === toAsset ? opened.toQty : undefined;
    if (asset === before.asset) return;
    const { rubRate, cat, payCat }: Partial<OperationDraft> =
      opened.asset === asset ? opened : { cat: findDefaultCategory(context, { ...before, asset }) };
    if (!haveSameWorth(asset, before.asset)) this.operationFormValues.setAmount('rubRate', rubRate);
    if (typed.cat && typed.type !== 'adjust' && typed.cat === findDefaultCategory(context, before)) {
      if (!typed.payCat || typed.payCat === typed.cat) typed.payCat = payCat;
      typed.cat = cat;
    }
    this.updatePriceForAsset(context);
  }

  private updatePriceForAsset(context: OperationContext): void {
    const { typed, typedFields, isAutomaticPrice, hasStoredPrice } = this.operationFormValues;
    // The price follows from the quantity and the sum that the user has typed.
    if (isTrade(typed) && getCalculatedAmountField(typedFields) === 'price') return;
    const price = isToday(context, typed.d) || hasStoredPrice ? this.findPriceOnDay(context) : null;
    // A trade needs a price, so it keeps a typed one until another is known. A market price is only that of its asset.
    const isPriceOfOtherAsset = isTrade(typed) ? price !== null || typed.price === typed.found : hasStoredPrice;
    if (isAutomaticPrice || isPriceOfOtherAsset || isLossOperation(typed)) this.operationFormValues.resetPrice(price);
  }

  /**
   * Returns the operation that would be stored now, or the problem that prevents storing it. For an edit, the operation
   * is the stored one with only the user's changes, and without defaults that the form has filled in.
   */
  buildOperation(): OperationOutcome {
    const context = this.getContext();
    const draft = this.getDisplayedDraft(context);
    // If the asset was corrected, the stored exchange is that of the wrong asset.
    const isOtherAsset = context.edited !== undefined && context.edited.opened.asset !== draft.asset;
    const keepsExchange = this.shouldKeepExchange && !isOtherAsset;
    const ex = keepsExchange ? draft.ex : engine.asset(draft.asset) && engine.primaryEx(draft.asset ?? '');
    const outcome = validateAndCreateOperation({ ...draft, ex }, context);
    if (!outcome.op || !context.edited || !this.openedOperation) return outcome;
    const before = this.contextCache.getContext(context.edited.opened);
    const unchangedRecord = createOperationRecord(before, finalizeDraftAmounts(before, context.edited.opened));
    return { op: mergeConcurrentChanges(outcome.op, unchangedRecord as Operation, this.openedOperation) };
  }

  /**
   * Saves the operation. If the operation needs a market price that is still being fetched, this first waits for it,
   * but only for some seconds.
   */
  async saveWithCurrentPrice(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const quotes = this.waitForOfferedPrices();
    if (quotes) await disableWhilePending(button, quotes);
    if (sheet.closed) return;
    // The form is drawn again, because this fills in the price that has arrived.
    if (quotes) this.draw();
    this.save(sheet);
  }

  /** Waits for the market prices that the operation would use. Returns null if there is nothing to wait for. */
  private waitForOfferedPrices(): Promise<unknown> | null {
    const context = this.getContext();
    const draft = this.getDisplayedDraft(context);
    const { type, d } = draft;
    const ids = this.listAssetsWithOfferedPrice(draft);
    if (isToday(context, d)) return this.priceWatcher.waitForPrices(ids);
    // On an earlier day only a conversion needs market prices, from which its result is calculated. What was paid in a
    // trade is known only to the user.
    if (type !== 'transfer' || ids.length === 0) return null;
    return waitForPriceOrTimeout(Promise.all(ids.map((id) => fetchPastClosingPriceNow(id, d))));
  }

  /**
   * The assets whose market price the operation needs, because the user has typed neither a price nor the quantity
   * received. In a trade, the asset that pays or receives the money is always included. Empty if an edited operation
   * still has its stored price.
   */
  private listAssetsWithOfferedPrice(draft: OperationDraft): (string | undefined)[] {
    const { isAutomaticPrice: isAutomatic, hasStoredPrice } = this.operationFormValues;
    const { type, asset, toAsset, fund, price, toQty } = draft;
    if (hasStoredPrice) return [];
    if (isTrade(draft)) return [isAutomatic ? asset : undefined, fund];
    if (type === 'transfer') return toQty == null ? [asset, toAsset] : [];
    // A typed price of a deposit may be what the units had cost. Their value is needed then, too.
    return isAutomatic || price == null || type === 'deposit' ? [asset] : [];
  }

  private save(sheet: Sheet): void {
    const { op, problem } = this.buildOperation();
    if (problem) {
      this.showProblem(problem);
      return;
    }
    const confirmation = confirmLaterShortfalls(op, this.getContext());
    if (confirmation) void this.storeIfConfirmed(confirmation, op, sheet);
    else void this.storeAfterPause(op, sheet);
  }

  /**
   * Stores the operation after the browser has updated the page, because computing years of operations again may take a
   * while.
   */
  private async storeAfterPause(op: NewOperation, sheet: Sheet): Promise<void> {
    if (this.isStoring) return;
    this.isStoring = true;
    await sleep();
    this.isStoring = false;
    this.storeNow(op, sheet);
  }

  private async storeIfConfirmed(confirmation: Promise<boolean>, op: NewOperation, sheet: Sheet): Promise<void> {
    if ((await confirmation) && !sheet.closed) this.storeNow(op, sheet);
  }

  private storeNow(op: NewOperation, sheet: Sheet): void {
    const saved = storeOperation(op, this.newCategories, this.openedOperation);
    sheet.close();
    void saveDiaryAndConfirmOperation(saved, !this.storedOperation);
  }

  stopListening(): void {
    this.priceWatcher.stopWatching();
    for (const unsubscribe of this.unsubscribers) unsubscribe();
  }

  private showProblem(problem: ValidationProblem): void {
    const context = this.getContext();
    const { short } = problem;
    if (!short) showFormProblem(this, problem);
    else
      void showMessageDialog(
        T('Операция недоступна'),
        `${describeShortage(short, getCashFundCategoryAtTime(context, this.getDisplayedDraft(context)))}\n${T('Проверьте количество, категорию или источник средств.')}`,
      );
  }
}
