/**
 * The state and behaviour of the asset form, in which an asset is added, with or without its first purchase, or
 * changed.
 */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { Asset, Day, NewOperation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { renderAssetFields } from './fields';
import { looksBoughtEarlier } from '../draft/bought-earlier';
import { validateFirstPurchase } from '../draft/validation';
import { type OperationDraft, type OperationContext, isToday, isTrade, isUnreadableAmount } from '../draft/draft';
import { refuse } from '../fields/editor';
import { OperationInput } from '../fields/operation-input';
import { FormFields } from '../fields/fields';
import { withDefaults } from '../draft/defaults';
import type { OperationFormState } from '../fields/operation-form-state';
import { OperationContextCache } from '../draft/operation-context';
import { derivedOf } from '../draft/linked-sum';
import { makeOperation } from '../draft/make-operation';
import { getCurrencyPriceOnDay } from '../draft/market-price';
import { fetchPastClose } from '../draft/past-price';
import { findNearestPaymentSource, EXTERNAL_FUNDS, type PaymentSource, payChoices } from '../draft/payment';
import { shortage } from '../draft/shortage';
import { confirmShortfalls } from '../draft/shortfalls';
import { toUnsavedAsset, fetchAssetPrice, type PendingAsset, createPendingAsset } from './pick-instrument';
import { validateAsset, updateAsset, withDefaultCategory, addAssetWithPurchase } from './save';
import { findExistingAsset } from './existing-asset';
import { type InstrumentMatch, InstrumentSearch, type InstrumentMarket } from './instrument-search';
import { waitBriefly } from '../operation/watch-prices';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { renew } from '../../foundation/ui/reconcile-html';
import { dayNow } from '../../foundation/time/days';

export interface AssetFormCallbacks {
  created?: ((asset: Asset) => void) | null;
  close: () => void;
}

/**
 * Whether the user has entered an amount. Otherwise the asset is added without a purchase. An unreadable amount counts
 * as well, so that the form reports it.
 */
function isEntered(draft: OperationDraft): boolean {
  const { qty, price, sum, fee } = draft;
  if (!isTrade(draft)) return Boolean(qty) || isUnreadableAmount(qty);
  return Boolean(qty || sum) || [qty, price, sum, fee].some(isUnreadableAmount);
}

function marketOf({ source, tv, cur, tvType }: PendingAsset): InstrumentMarket {
  if (source !== 'tv') return 'crypto';
  return tvType === 'forex' && cur === 'USD' && tv?.startsWith('FX_IDC:') ? 'money' : 'listed';
}

export class AssetEditor {
  asset: PendingAsset;
  readonly fields = new FormFields();
  readonly search: InstrumentSearch;
  readonly entry: OperationInput;
  hasPosition: boolean;
  pays: readonly PaymentSource[] = [];
  /** Whether the user has confirmed that the purchase is of today, although its price differs from today's. */
  private boughtToday = false;
  /** The current price of the selected instrument. */
  private marketPrice: number | null = null;
  private quoted: Promise<void> | null = null;
  /** Whether no data source could tell the current price. */
  private isUnanswered = false;
  private readonly grounds: OperationContextCache;

  constructor(
    readonly element: HTMLElement,
    asset: PendingAsset,
    private readonly isNew: boolean,
    withPosition: boolean,
    private readonly calls: AssetFormCallbacks,
  ) {
    this.asset = asset;
    this.hasPosition = withPosition;
    const when = { d: dayNow(), time: engine.hhmm(Date.now()) };
    this.entry = new OperationInput({ type: 'buy', ...when }, ['price']);
    this.grounds = new OperationContextCache(when);
    this.search = new InstrumentSearch(marketOf(asset), isNew, () => this.draw());
  }

  draw(): void {
    const { asset, search, fields, entry } = this;
    if (entry.needsPrice) entry.typed.price = this.priceThen(entry.typed.d);
    const positionState = this.hasPosition ? this.positionView() : undefined;
    this.pays = positionState?.pays ?? [];
    const existing = this.known();
    const position = positionState && { entry, view: positionState, isUnanswered: this.isUnanswered };
    const markup = renderAssetFields({ asset, isNew: this.isNew, known: existing, search, fields, position });
    renew(this.element, markup);
    fields.write(this.element);
  }

  chooseMarket(market: InstrumentMarket): void {
    if (market === this.search.market) return;
    this.search.choose(market);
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
    if (builtin) this.entry.chooseType('buy');
    else if (this.entry.isAutomaticPrice) this.entry.setMarketPrice(null);
  }

  begin(match: InstrumentMatch): void {
    if (match.kind === 'listed') this.chooseMarket('listed');
    this.pick(match);
  }

  pick(match: InstrumentMatch): void {
    const picked = createPendingAsset(match);
    const { ticker = '' } = picked;
    const builtin = picked.builtin && engine.activeAssets().find((asset) => asset.ticker === ticker);
    const existing = this.isNew ? builtin || findExistingAsset(picked) : undefined;
    if (existing && !existing.archived && (builtin || !this.hasPosition)) {
      this.calls.close();
      this.tellKnown(existing);
      return;
    }
    this.asset = { ...this.asset, ...picked, cat: this.asset.cat || existing?.cat || picked.cat };
    if (existing) Object.assign(this.asset, { ticker: existing.ticker, name: existing.name, color: existing.color });
    // A currency may have been found in the search for coins or shares.
    if (match.kind === 'money') this.search.choose('money');
    this.search.pick(match.kind === 'pair' ? match.pair.base : ticker);
    this.fields.bad = undefined;
    this.isUnanswered = false;
    const type = picked.builtin ? 'deposit' : 'buy';
    if (type !== this.entry.typed.type) this.entry.chooseType(type);
    const price = match.kind === 'pair' ? match.pair.p : null;
    // A price that the user typed for the previous instrument is replaced, if the price of this one is known.
    this.takePrice(price, price !== null || this.entry.isAutomaticPrice || this.entry.typed.price == null);
    this.quoted = picked.builtin ? null : waitBriefly(this.findPrice(this.asset));
  }

  /**
   * Saves the form. If the user typed no price, this first waits for the current one, because prices in the list of
   * pairs may be hours old.
   */
  async saveWithCurrentPrice(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const { isAutomaticPrice: ownPrice, draft } = this.entry;
    const isOffered = this.hasPosition && ownPrice && draft.d === dayNow() && isEntered(draft);
    if (this.quoted && isOffered) await disableWhilePending(button, this.quoted);
    if (!sheet.closed) this.save(sheet);
  }

  save(sheet: Sheet): void {
    const position = this.hasPosition ? this.positionView() : undefined;
    const asset = withDefaultCategory(toUnsavedAsset(this.asset));
    const problem =
      (position && validateFirstPurchase(position.draft, position.ground)) || validateAsset(asset, this.asset.builtin);
    if (problem) {
      refuse(this, problem);
      return;
    }
    if (!this.isNew) {
      updateAsset(asset);
      this.end(sheet, T('Актив сохранён'));
      return;
    }
    if (position && !this.boughtToday && looksBoughtEarlier(position.ground, position.draft)) {
      void this.askForDay(sheet);
      return;
    }
    const purchase = position && isEntered(position.draft) ? makeOperation(position.draft, position.ground) : undefined;
    if (purchase?.problem) {
      refuse(this, purchase.problem);
      return;
    }
    const existing = this.known();
    if (existing && !existing.archived && !purchase) {
      sheet.close();
      this.tellKnown(existing);
      return;
    }
    const confirmation = position && purchase ? confirmShortfalls(purchase.op, position.ground) : null;
    if (confirmation) void this.storeIf(confirmation, sheet, asset, purchase?.op);
    else this.store(sheet, asset, purchase?.op);
  }

  leave(): void {
    this.search.choose(this.search.market);
  }

  private async storeIf(
    confirmation: Promise<boolean>,
    sheet: Sheet,
    asset: Asset,
    op: NewOperation | undefined,
  ): Promise<void> {
    if ((await confirmation) && !sheet.closed) this.store(sheet, asset, op);
  }

  private store(sheet: Sheet, asset: Asset, op: NewOperation | undefined): void {
    const isHeld = this.known()?.archived === false;
    const storedAsset = addAssetWithPurchase(asset, this.asset.builtin, op);
    if (isHeld) this.end(sheet, T('Операция добавлена — портфель пересчитан'));
    else this.tellAdded(sheet, storedAsset, op);
    this.calls.created?.(storedAsset);
  }

  /** Asks whether the asset was really bought today. Otherwise the gain of years would count as today's income. */
  private async askForDay(sheet: Sheet): Promise<void> {
    const why = T(
      'Цена далека от рыночной. Если вы купили раньше, укажите день покупки: иначе весь доход станет сегодняшним.',
    );
    this.boughtToday = await askToConfirm(T('Куплено сегодня?'), why, T('Да, сегодня'));
    if (this.boughtToday) this.save(sheet);
    else refuse(this, { text: 'Укажите день покупки', field: 'd' });
  }

  /** The asset of the portfolio that has this instrument already. */
  private known(): Asset | undefined {
    return this.isNew && !this.asset.builtin ? findExistingAsset(this.asset) : undefined;
  }

  private tellKnown(asset: Asset): void {
    toast(T('{t} уже есть в портфеле', { t: asset.ticker }));
    this.calls.created?.(asset);
  }

  private tellAdded(sheet: Sheet, { ticker }: Asset, op: NewOperation | undefined): void {
    const addedNote = op?.type === 'buy' ? ` — ${T('уже в Обзоре и на графиках')}` : '';
    const lacksQuantity = this.hasPosition && !op;
    const text = lacksQuantity
      ? T('Актив {t} добавлен без количества: в портфеле он появится с первой операцией', { t: ticker })
      : T('Актив {t} добавлен', { t: ticker }) + addedNote;
    this.end(sheet, text);
  }

  private end(sheet: Sheet, text: string): void {
    sheet.close();
    void app.afterDataChange(text);
  }

  /** The context of the first purchase, with the new asset as if it were in the diary already. */
  private ground(asset: Asset): OperationContext {
    const context = this.grounds.at(this.entry.typed, [asset.cat]);
    const marketPrice = isToday(context, this.entry.typed.d) ? this.marketPrice : null;
    const price = (id: string): number | null => (id === asset.id ? marketPrice : context.price(id));
    return { ...context, price, mayOwe: true, doc: { ...context.doc, assets: [asset, ...context.doc.assets] } };
  }

  private positionView(): OperationFormState {
    const existing = this.known();
    const asset = { ...withDefaultCategory(toUnsavedAsset(this.asset)), ...(existing && { id: existing.id }) };
    const context = this.ground(asset);
    const typed = {
      ...this.entry.getDraftAtPrice(context.price(asset.id)),
      asset: asset.id,
      cat: (context.catsOn && asset.cat) || undefined,
    };
    const draft = withDefaults(context, typed.fund ? typed : { ...typed, ...findNearestPaymentSource(context, typed) });
    // If the portfolio's coins can't pay for the purchase, it is paid from outside, unless the user selects another
    // source.
    if (!typed.fund && shortage(context, draft)) Object.assign(draft, { fund: EXTERNAL_FUNDS, payCat: undefined });
    return { ground: context, draft, order: this.entry.order, pays: payChoices(context, draft), fields: this.fields };
  }

  /**
   * The price that the form offers for a day. For an earlier day only currencies get one, because what was paid for
   * other assets only the user knows.
   */
  private priceThen(day: Day): number | null {
    if (day === dayNow()) return this.marketPrice;
    const asset = this.known() ?? toUnsavedAsset(this.asset);
    if (getHeldFiatCode(asset)) void this.findPastPrice(asset, day);
    return getCurrencyPriceOnDay(day, asset);
  }

  private async findPastPrice(asset: Asset, day: Day): Promise<void> {
    if ((await fetchPastClose(asset, day)) && this.element.isConnected) this.draw();
  }

  private async findPrice(asset: PendingAsset): Promise<void> {
    const { price, cur } = await fetchAssetPrice(asset);
    const { sym, tv } = this.asset;
    if (asset.sym !== sym || asset.tv !== tv || !this.element.isConnected) return;
    if (cur) this.asset.cur = cur;
    this.isUnanswered = !price;
    if (price) {
      app.mapPrices();
      this.takePrice(price, this.entry.isAutomaticPrice);
    }
    this.draw();
  }

  /**
   * Sets the market price. `shouldFillField` tells whether the price also goes into the field; a price that follows
   * from quantity and sum stays.
   */
  private takePrice(price: number | null, shouldFillField: boolean): void {
    const {
      order,
      typed: { qty, sum, d },
    } = this.entry;
    this.marketPrice = price;
    if (!shouldFillField || (derivedOf(order) === 'price' && qty && sum)) return;
    this.entry.setMarketPrice(isToday({ now: Date.now() }, d) ? price : null);
  }
}
