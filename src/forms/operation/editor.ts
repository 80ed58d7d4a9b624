/** An operation being written, and the page that shows it. */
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
  /** Categories named here; they are made when the operation is saved. */
  readonly fresh: string[] = [];
  /** The places of money as the list shows them. */
  pays: readonly PaymentSource[] = [];
  private readonly grounds: OperationContextCache;
  private readonly watched = new WatchedPrices();
  private readonly unheard: (() => void)[];
  /** A copy: another tab may change the stored operation meanwhile. */
  private readonly opened?: Operation;
  private isStoring = false;
  /** No market has told yet what the asset costs now: a price that the form has found is of an earlier moment. */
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
      // A copy: what is typed later is written into the draft itself.
      edited.opened = { ...this.shown() };
    }
    this.unheard = (['live', 'quotes'] as const).map((event) => QZ.on(event, () => this.draw()));
  }

  ground(): OperationContext {
    return this.grounds.at(this.entry.typed, this.fresh);
  }

  /** The operation as the form shows it. */
  shown(ground = this.ground()): OperationDraft {
    return withDefaults(ground, this.entry.draft);
  }

  draw(): void {
    const ground = this.ground();
    const { entry, fields } = this;
    const { asset, toAsset, fund, d } = this.shown(ground);
    this.watched.show([asset, toAsset, fund]);
    // A coin that isn't held gets its price a moment later.
    const isQuotedNow = this.noteQuote(asset, isToday(ground, d));
    if (entry.needsPrice || isQuotedNow) entry.typed.price = this.priceThen(ground);
    const draft = this.shown(ground);
    this.pays = isTrade(draft) ? payChoices(ground, draft) : [];
    for (const id of [draft.asset, draft.toAsset]) void this.findPastPrice(id, draft.d);
    const view = { ground, draft, order: entry.order, pays: this.pays, fields };
    renew(
      this.element,
      html`<div class="form">${tabs(view)}${renderOperationFields(view)}${summaryHtml(summarizeOperation(ground, draft))}</div>`,
    );
    fields.write(this.element);
  }

  /** Answers whether a market has just told the price, and it takes the place of an old one that nobody typed. */
  private noteQuote(asset: string | undefined, isNow: boolean): boolean {
    const wasUntold = this.isUntold;
    this.isUntold = isNow && (isPriceOld(asset) || this.watched.isAwaited(asset));
    return wasUntold && !this.isUntold && this.entry.isAutomaticPrice && !this.entry.hasStoredPrice;
  }

  private priceThen(ground: OperationContext): number | null {
    const { asset, d } = this.shown(ground);
    return isToday(ground, d) ? livePrice(asset) : getCurrencyPriceOnDay(d, engine.asset(asset));
  }

  /**
   * A form had found it, and nobody typed it: earlier versions didn't note that, but money was stored at the very rate of its day.
   * What a coin was traded at stays: nobody else can tell it.
   */
  private isPriceOfDay(op: Operation): boolean {
    const { asset, price, found } = op;
    const isMoney = getHeldFiatCode(engine.asset(asset)) !== null;
    const isFound = price != null && price === found;
    return isMoney ? isFound || price === this.priceThen(this.ground()) : isFound && !isTrade(op);
  }

  private async findPastPrice(id: string | undefined, day: Day): Promise<void> {
    if ((await fetchPastClose(id, day)) && this.element.isConnected) this.draw();
  }

  /** On a phone the row of types is longer than the screen. */
  showType(): void {
    scrollToCenter(this.element.querySelector('.chip.active'));
  }

  /** Another asset: a price that the form found itself doesn't belong to it, nor does one that was stored with the other. */
  updatePriceForAsset(): void {
    const { entry } = this;
    const { typed, isAutomaticPrice: ownPrice, hasStoredPrice } = entry;
    const ground = this.ground();
    const price = isToday(ground, typed.d) || hasStoredPrice ? this.priceThen(ground) : null;
    // A trade has to have one: what it was stored with stays until another is known.
    const isAnothers = isTrade(typed) ? price !== null : hasStoredPrice;
    if (ownPrice || isAnothers || isLossOperation(typed)) entry.resetPrice(price);
  }

  /** What a press on "save" would store. Of an edit only what was changed: nothing that the form merely filled in. */
  buildOperation(): OperationOutcome {
    const ground = this.ground();
    const draft = this.shown(ground);
    const ex = this.keepsExchange ? draft.ex : engine.asset(draft.asset) && engine.primaryEx(draft.asset ?? '');
    const made = makeOperation({ ...draft, ex }, ground);
    if (!made.op || !ground.edited || !this.opened) return made;
    const before = this.grounds.at(ground.edited.opened);
    const untouched = createOperationRecord(before, withFinalAmounts(before, ground.edited.opened));
    return { op: mergeConcurrentChanges(made.op, untouched as Operation, this.opened) };
  }

  /** A price that the form itself offers is the market's: this waits for it, and soon does without. */
  async saveWithCurrentPrice(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const quotes = this.quotes();
    if (quotes) await disableWhilePending(button, quotes);
    if (sheet.closed) return;
    // With the price that has come.
    if (quotes) this.draw();
    this.save(sheet);
  }

  /** Null where the form waits for none. */
  private quotes(): Promise<unknown> | null {
    const ground = this.ground();
    const draft = this.shown(ground);
    const { type, d } = draft;
    const ids = this.offered(draft);
    if (isToday(ground, d)) return this.watched.waitForPrices(ids);
    // What was paid on an earlier day the person alone knows; what a conversion gave is reckoned.
    if (type !== 'transfer' || ids.length === 0) return null;
    return waitBriefly(Promise.all(ids.map((id) => ensurePastClose(id, d))));
  }

  /** The assets whose price the operation would take from the market: nobody typed one, or what came of it. */
  private offered(draft: OperationDraft): (string | undefined)[] {
    const { isAutomaticPrice: ownPrice, hasStoredPrice } = this.entry;
    const { type, asset, toAsset, fund, price, toQty } = draft;
    if (hasStoredPrice) return [];
    if (isTrade(draft)) return [ownPrice ? asset : undefined, fund];
    if (type === 'transfer') return toQty == null ? [asset, toAsset] : [];
    return ownPrice || price == null ? [asset] : [];
  }

  private save(sheet: Sheet): void {
    const { op, problem } = this.buildOperation();
    if (problem) {
      this.refuse(problem);
      return;
    }
    const answer = confirmShortfalls(op, this.ground());
    if (answer) void this.storeIf(answer, op, sheet);
    else void this.storeNext(op, sheet);
  }

  /** Years may just have been looked through, and are derived anew next: the page has its turn in between. */
  private async storeNext(op: NewOperation, sheet: Sheet): Promise<void> {
    if (this.isStoring) return;
    this.isStoring = true;
    await pause();
    this.isStoring = false;
    this.store(op, sheet);
  }

  private async storeIf(answer: Promise<boolean>, op: NewOperation, sheet: Sheet): Promise<void> {
    if ((await answer) && !sheet.closed) this.store(op, sheet);
  }

  private store(op: NewOperation, sheet: Sheet): void {
    const saved = storeOperation(op, this.fresh, this.opened);
    sheet.close();
    void notifyStored(saved, !this.stored);
  }

  leave(): void {
    this.watched.stopWatching();
    for (const end of this.unheard) end();
  }

  private refuse(problem: ValidationProblem): void {
    const ground = this.ground();
    const { short } = problem;
    if (!short) refuse(this, problem);
    else
      void showAlert(
        T('Операция недоступна'),
        `${shortText(short, getFundCategoryAtTime(ground, this.shown(ground)))}\n${T('Проверьте количество, категорию или источник средств.')}`,
      );
  }
}
