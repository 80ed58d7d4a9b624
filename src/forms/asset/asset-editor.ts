/**
 * The state and behaviour of the asset form. The form adds an asset, with or without its first purchase, or changes an
 * existing one.
 */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { Asset, Day, NewOperation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { renderAssetFields } from './asset-fields';
import { isProbablyEarlierPurchase } from '../draft/bought-earlier';
import { validatePurchaseDateTimeAndFee } from '../draft/validation';
import {
  type OperationDraft,
  type OperationContext,
  isToday,
  isTrade,
  isInvalidNumber,
} from '../draft/operation-draft';
import { showFormProblem } from '../fields/form-editor';
import { OperationFormValues } from '../fields/operation-form-values';
import { FormFields } from '../fields/form-fields';
import { fillInOperationDefaults } from '../draft/draft-defaults';
import type { OperationFormState } from '../fields/operation-form-state';
import { OperationContextCache } from '../draft/operation-context';
import { getCalculatedAmountField } from '../draft/trade-amounts';
import { validateAndCreateOperation } from '../draft/create-operation';
import { getFiatDollarPriceOnDay } from '../draft/market-price';
import { prefetchPastClosingPrice } from '../draft/past-price';
import { EXTERNAL_FUNDS, type PaymentSource, listPaymentSourcesOrDestinations } from '../draft/payment';
import { findShortageOfUnitsOrMoney } from '../draft/shortage';
import { confirmLaterShortfalls } from '../draft/later-shortfalls';
import {
  fillInMissingAssetFields,
  fetchAssetPriceInDollars,
  type PendingAsset,
  createPendingAsset,
} from './pending-asset';
import {
  validateAsset,
  updateAsset,
  assignDefaultCategoryIfCategoriesOff,
  addOrRestoreAssetWithPurchase,
} from './save-asset';
import { findAssetWithSameInstrument } from './existing-asset';
import { type InstrumentMatch, InstrumentSearch, type InstrumentMarket } from './instrument-search';
import { waitForPriceOrTimeout } from '../operation/asset-price-watcher';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { getToday } from '../../foundation/time/days';
import { formatUsd } from '../../foundation/text/money';
import { deepCopy } from '../../foundation/helpers';

export interface AssetFormCallbacks {
  onCreated?: ((asset: Asset) => void) | null;
  close: () => void;
}

/**
 * Whether the user has entered an amount for the first purchase. A text that isn't a number counts as an amount, so the
 * form reports it as an error.
 */
function hasPurchaseAmount(draft: OperationDraft): boolean {
  const { qty, price, sum, fee } = draft;
  if (!isTrade(draft)) return Boolean(qty) || isInvalidNumber(qty);
  return Boolean(qty || sum) || [qty, price, sum, fee].some(isInvalidNumber);
}

function getInstrumentMarket({ source, tv, cur, tvType }: PendingAsset): InstrumentMarket {
  if (source !== 'tv') return 'crypto';
  return tvType === 'forex' && cur === 'USD' && tv?.startsWith('FX_IDC:') ? 'money' : 'listed';
}

export class AssetEditor {
  asset: PendingAsset;
  readonly fields = new FormFields();
  readonly search: InstrumentSearch;
  readonly operationFormValues: OperationFormValues;
  hasPosition: boolean;
  paymentSources: readonly PaymentSource[] = [];
  /**
   * Whether the user has confirmed that the asset was bought today, although the entered price is far from the market
   * price.
   */
  private isBoughtToday = false;
  /** Whether the user has selected an instrument since the form was opened, even if it was discarded since. */
  private hasPickedInstrument = false;
  /** The last known dollar price of the selected instrument; null while none is known. */
  private marketPrice: number | null = null;
  private priceRequest: Promise<void> | null = null;
  /** Whether the current price was requested, but no data source returned it. */
  private isPriceUnavailable = false;
  private readonly contextCache: OperationContextCache;
  /** A copy of the asset as it was when the form opened, because another tab may change it. */
  private readonly openedAsset: PendingAsset;

  constructor(
    readonly element: HTMLElement,
    asset: PendingAsset,
    private readonly isNew: boolean,
    withPosition: boolean,
    private readonly callbacks: AssetFormCallbacks,
  ) {
    this.asset = asset;
    this.openedAsset = deepCopy(asset);
    this.hasPosition = withPosition;
    const when = { d: getToday(), time: engine.hhmm(Date.now()) };
    this.operationFormValues = new OperationFormValues({ type: 'buy', ...when }, ['price']);
    this.contextCache = new OperationContextCache(when);
    this.search = new InstrumentSearch(getInstrumentMarket(asset), isNew, () => this.draw());
  }

  draw(): void {
    const { asset, search, fields, operationFormValues: formValues } = this;
    if (formValues.needsPrice) formValues.typed.price = this.getPriceOnDay(formValues.typed.d);
    const positionState = this.hasPosition ? this.createPositionState() : undefined;
    this.paymentSources = positionState?.paymentSources ?? [];
    const existing = this.findExisting();
    const position = positionState && { entry: formValues, view: positionState, isUnanswered: this.isPriceUnavailable };
    const markup = renderAssetFields({ asset, isNew: this.isNew, existingAsset: existing, search, fields, position });
    reconcileHtml(this.element, markup);
    fields.writeValues(this.element);
  }

  chooseMarket(market: InstrumentMarket): void {
    if (market === this.search.market) return;
    this.search.setMarket(market);
    const { builtin, ...asset } = this.asset;
    this.marketPrice = null;
    this.asset = {
      ...asset,
      kind: 'market',
      source: market === 'crypto' ? 'aggregate' : 'tv',
      sym: null,
      tv: undefined,
      logo: undefined,
      ticker: '',
      name: '',
    };
    if (builtin) this.operationFormValues.chooseType('buy');
    else if (this.operationFormValues.isAutomaticPrice) this.operationFormValues.setMarketPrice(null);
  }

  startWithInstrument(match: InstrumentMatch): void {
    if (match.kind === 'listed') this.chooseMarket('listed');
    this.pickInstrument(match);
  }

  pickInstrument(match: InstrumentMatch): void {
    const picked = createPendingAsset(match);
    const { ticker = '' } = picked;
    const builtin = picked.builtin && engine.activeAssets().find((asset) => asset.ticker === ticker);
    const existing = this.isNew ? builtin || findAssetWithSameInstrument(picked) : undefined;
    if (existing && !existing.archived && (builtin || !this.hasPosition)) {
      this.callbacks.close();
      this.notifyExisting(existing);
      return;
    }
    this.asset = { ...this.asset, ...picked, cat: this.asset.cat || existing?.cat || picked.cat };
    if (existing) Object.assign(this.asset, { ticker: existing.ticker, name: existing.name, color: existing.color });
    // A currency may have been found in the search for coins or shares.
    if (match.kind === 'money') this.search.setMarket('money');
    this.search.setPickedText(match.kind === 'pair' ? match.pair.base : ticker);
    this.fields.invalidField = undefined;
    this.isPriceUnavailable = false;
    const type = picked.builtin ? 'deposit' : 'buy';
    if (type !== this.operationFormValues.typed.type) this.operationFormValues.chooseType(type);
    const price = match.kind === 'pair' ? match.pair.p : null;
    // If the price of the new instrument is known, even a price that the user typed for the previous one is discarded.
    const isPriceOfPrevious = this.hasPickedInstrument && price !== null;
    this.hasPickedInstrument = true;
    this.setMarketPrice(
      price,
      isPriceOfPrevious || this.operationFormValues.isAutomaticPrice || this.operationFormValues.typed.price == null,
    );
    this.priceRequest = picked.builtin ? null : waitForPriceOrTimeout(this.fetchCurrentPrice(this.asset));
  }

  /**
   * Saves the form. If the purchase is dated today and the user typed no price, this first waits a few seconds at most
   * for the current price. The search results contain no price, or one that may be hours old.
   */
  async saveWithCurrentPrice(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const { isAutomaticPrice: ownPrice, draft } = this.operationFormValues;
    const isOffered = this.hasPosition && ownPrice && draft.d === getToday() && hasPurchaseAmount(draft);
    if (this.priceRequest && isOffered) await disableWhilePending(button, this.priceRequest);
    if (!sheet.closed) this.save(sheet);
  }

  save(sheet: Sheet): void {
    const position = this.hasPosition ? this.createPositionState() : undefined;
    const asset = assignDefaultCategoryIfCategoriesOff(fillInMissingAssetFields(this.asset));
    const problem =
      (position && validatePurchaseDateTimeAndFee(position.draft, position.context)) ||
      validateAsset(asset, this.asset.builtin);
    if (problem) {
      showFormProblem(this, problem);
      return;
    }
    if (!this.isNew) {
      updateAsset(asset, this.openedAsset);
      this.closeSheet(sheet, T('Актив сохранён'));
      return;
    }
    if (position && !this.isBoughtToday && isProbablyEarlierPurchase(position.context, position.draft)) {
      void this.confirmBoughtToday(sheet);
      return;
    }
    const purchase =
      position && hasPurchaseAmount(position.draft)
        ? validateAndCreateOperation(position.draft, position.context)
        : undefined;
    if (purchase?.problem) {
      showFormProblem(this, purchase.problem);
      return;
    }
    const existing = this.findExisting();
    if (existing && !existing.archived && !purchase) {
      sheet.close();
      this.notifyExisting(existing);
      return;
    }
    const confirmation = position && purchase ? confirmLaterShortfalls(purchase.op, position.context) : null;
    if (confirmation) void this.storeIfConfirmed(confirmation, sheet, asset, purchase?.op);
    else this.storeAsset(sheet, asset, purchase?.op);
  }

  stopSearch(): void {
    this.search.setMarket(this.search.market);
  }

  private async storeIfConfirmed(
    confirmation: Promise<boolean>,
    sheet: Sheet,
    asset: Asset,
    op: NewOperation | undefined,
  ): Promise<void> {
    if ((await confirmation) && !sheet.closed) this.storeAsset(sheet, asset, op);
  }

  private storeAsset(sheet: Sheet, asset: Asset, op: NewOperation | undefined): void {
    const isHeld = this.findExisting()?.archived === false;
    const storedAsset = addOrRestoreAssetWithPurchase(asset, this.asset.builtin, op);
    if (isHeld) this.closeSheet(sheet, T('Операция добавлена — портфель пересчитан'));
    else this.notifyAdded(sheet, storedAsset, op);
    this.callbacks.onCreated?.(storedAsset);
  }

  /**
   * Asks whether the asset was really bought today, and saves the form only if the user confirms it. If an old purchase
   * were dated today, its whole gain would count as today's income. The question contains the market price, because the
   * user may have typed the price in another currency than dollars.
   */
  private async confirmBoughtToday(sheet: Sheet): Promise<void> {
    const why = T(
      'Цена далека от рыночной ({p}). Если вы купили раньше, укажите день покупки: иначе весь доход станет сегодняшним.',
      { p: formatUsd(this.marketPrice) },
    );
    this.isBoughtToday = await askToConfirm(T('Куплено сегодня?'), why, T('Да, сегодня'));
    if (this.isBoughtToday) this.save(sheet);
    else showFormProblem(this, { text: 'Укажите день покупки', field: 'd' });
  }

  /**
   * Returns the asset that the diary already has for the instrument selected in the form. The asset may be archived.
   * Undefined if there is none, if a built-in stablecoin or the dollar is selected, or if the form edits an existing
   * asset.
   */
  private findExisting(): Asset | undefined {
    return this.isNew && !this.asset.builtin ? findAssetWithSameInstrument(this.asset) : undefined;
  }

  private notifyExisting(asset: Asset): void {
    toast(T('{t} уже есть в портфеле', { t: asset.ticker }));
    this.callbacks.onCreated?.(asset);
  }

  private notifyAdded(sheet: Sheet, { ticker }: Asset, op: NewOperation | undefined): void {
    const addedNote = op?.type === 'buy' ? ` — ${T('уже в Обзоре и на графиках')}` : '';
    const lacksQuantity = this.hasPosition && !op;
    const text = lacksQuantity
      ? T('Актив {t} добавлен без количества: в портфеле он появится с первой операцией', { t: ticker })
      : T('Актив {t} добавлен', { t: ticker }) + addedNote;
    this.closeSheet(sheet, text);
  }

  private closeSheet(sheet: Sheet, text: string): void {
    sheet.close();
    void app.afterDataChange(text);
  }

  /**
   * Creates the context in which the first purchase is checked and calculated. The context contains the new asset as if
   * the diary already had it.
   */
  private createContext(asset: Asset): OperationContext {
    const context = this.contextCache.getContext(this.operationFormValues.typed, [asset.cat]);
    const marketPrice = isToday(context, this.operationFormValues.typed.d) ? this.marketPrice : null;
    const price = (id: string): number | null => (id === asset.id ? marketPrice : context.price(id));
    return { ...context, price, mayOwe: true, doc: { ...context.doc, assets: [asset, ...context.doc.assets] } };
  }

  private createPositionState(): OperationFormState {
    const existing = this.findExisting();
    const asset = {
      ...assignDefaultCategoryIfCategoriesOff(fillInMissingAssetFields(this.asset)),
      ...(existing && { id: existing.id }),
    };
    const context = this.createContext(asset);
    const typed = {
      ...this.operationFormValues.getDraftAtPrice(context.price(asset.id)),
      asset: asset.id,
      cat: (context.catsOn && asset.cat) || undefined,
    };
    const draft = fillInOperationDefaults(context, typed);
    const shortage = typed.fund ? null : findShortageOfUnitsOrMoney(context, draft);
    // If the portfolio's coins can't pay for the purchase, not even with money that came later on the same day, it is
    // paid from outside, unless the user selects another source.
    if (shortage && !shortage.isEnoughLater) Object.assign(draft, { fund: EXTERNAL_FUNDS, payCat: undefined });
    return {
      context,
      draft,
      typedFields: this.operationFormValues.typedFields,
      paymentSources: listPaymentSourcesOrDestinations(context, draft),
      fields: this.fields,
    };
  }

  /**
   * Returns the price that the form suggests for a day. For an earlier day only currencies get a price, because only
   * the user knows what was paid for other assets.
   */
  private getPriceOnDay(day: Day): number | null {
    if (day === getToday()) return this.marketPrice;
    const asset = this.findExisting() ?? fillInMissingAssetFields(this.asset);
    if (getNonDollarFiatCurrency(asset)) void this.fetchPastPrice(asset, day);
    return getFiatDollarPriceOnDay(day, asset);
  }

  private async fetchPastPrice(asset: Asset, day: Day): Promise<void> {
    if ((await prefetchPastClosingPrice(asset, day)) && this.element.isConnected) this.draw();
  }

  private async fetchCurrentPrice(asset: PendingAsset): Promise<void> {
    const { price, cur } = await fetchAssetPriceInDollars(asset);
    const { sym, tv } = this.asset;
    if (asset.sym !== sym || asset.tv !== tv || !this.element.isConnected) return;
    if (cur) this.asset.cur = cur;
    this.isPriceUnavailable = !price;
    if (price) {
      app.mapPrices();
      this.setMarketPrice(price, this.operationFormValues.isAutomaticPrice);
    }
    this.draw();
  }

  /**
   * Sets the market price. If `shouldFillField` is true, this also fills in the price of a purchase made today, and
   * clears the price of a purchase on another day. A price that the form calculates from quantity and sum isn't
   * changed.
   */
  private setMarketPrice(price: number | null, shouldFillField: boolean): void {
    const {
      typedFields: order,
      typed: { qty, sum, d },
    } = this.operationFormValues;
    this.marketPrice = price;
    if (!shouldFillField || (getCalculatedAmountField(order) === 'price' && qty && sum)) return;
    this.operationFormValues.setMarketPrice(isToday({ now: Date.now() }, d) ? price : null);
  }
}
