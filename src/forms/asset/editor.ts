/** An asset being added or changed, its first purchase beside it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { heldFiatCode } from '../../diary/document/quote-money';
import type { Asset, Day, NewOp } from '../../diary/types';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { assetFields } from './fields';
import { looksBoughtEarlier } from '../draft/bought-earlier';
import { positionProblem } from '../draft/check';
import { type Draft, type OperationContext, isToday, isTrade, unreadable } from '../draft/draft';
import { refuse } from '../fields/editor';
import { OperationInput } from '../fields/operation-input';
import { Fields } from '../fields/fields';
import { fillIn } from '../draft/fill-in';
import type { FormView } from '../fields/form-view';
import { OperationContextCache } from '../draft/operation-context';
import { derivedOf } from '../draft/linked-sum';
import { makeOperation } from '../draft/make-operation';
import { moneyPriceOn } from '../draft/market-price';
import { findPastClose } from '../draft/past-price';
import { nearestMoney, OUTSIDE, type PayChoice, payChoices } from '../draft/payment';
import { shortage } from '../draft/shortage';
import { askToLeaveShort } from '../draft/shortfalls';
import { asAsset, askPrice, type Pending, pickedAsset } from './pick-instrument';
import { assetProblem, changeAsset, filed, storeAsset } from './save';
import { sameInstrument } from './same-instrument';
import { type Found, InstrumentSearch, type Market } from './search-instrument';
import { waitBriefly } from '../operation/watch-prices';
import { whileBusy } from '../../foundation/ui/sheets/busy';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';
import { renew } from '../../foundation/ui/reconcile-html';
import { dayNow } from '../../foundation/time/days';

export interface AssetFormCalls {
  created?: ((asset: Asset) => void) | null;
  close: () => void;
}

/** Without a quantity or a sum the asset comes alone, unless there is something that can't be read. */
function isEntered(draft: Draft): boolean {
  const { qty, price, sum, fee } = draft;
  if (!isTrade(draft)) return Boolean(qty) || unreadable(qty);
  return Boolean(qty || sum) || [qty, price, sum, fee].some(unreadable);
}

function marketOf({ source, tv, cur, tvType }: Pending): Market {
  if (source !== 'tv') return 'crypto';
  return tvType === 'forex' && cur === 'USD' && tv?.startsWith('FX_IDC:') ? 'money' : 'listed';
}

export class AssetEditor {
  asset: Pending;
  readonly fields = new Fields();
  readonly search: InstrumentSearch;
  readonly entry: OperationInput;
  hasPosition: boolean;
  pays: readonly PayChoice[] = [];
  /** The person has said so of a price that isn't today's. */
  private boughtToday = false;
  /** What the picked instrument costs now. */
  private marketPrice: number | null = null;
  private quoted: Promise<void> | null = null;
  /** Everybody who could tell that was asked, in vain. */
  private isUnanswered = false;
  private readonly grounds: OperationContextCache;

  constructor(
    readonly element: HTMLElement,
    asset: Pending,
    private readonly isNew: boolean,
    withPosition: boolean,
    private readonly calls: AssetFormCalls,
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
    if (entry.wantsPrice) entry.typed.price = this.priceThen(entry.typed.d);
    const view = this.hasPosition ? this.positionView() : undefined;
    this.pays = view?.pays ?? [];
    const known = this.known();
    const position = view && { entry, view, isUnanswered: this.isUnanswered };
    const markup = assetFields({ asset, isNew: this.isNew, known, search, fields, position });
    renew(this.element, markup);
    fields.write(this.element);
  }

  chooseMarket(market: Market): void {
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
    else if (this.entry.ownPrice) this.entry.setMarketPrice(null);
  }

  begin(found: Found): void {
    if (found.kind === 'listed') this.chooseMarket('listed');
    this.pick(found);
  }

  pick(found: Found): void {
    const picked = pickedAsset(found);
    const { ticker = '' } = picked;
    const builtin = picked.builtin && engine.activeAssets().find((asset) => asset.ticker === ticker);
    const known = this.isNew ? builtin || sameInstrument(picked) : undefined;
    if (known && !known.archived && (builtin || !this.hasPosition)) {
      this.calls.close();
      this.tellKnown(known);
      return;
    }
    this.asset = { ...this.asset, ...picked, cat: this.asset.cat || known?.cat || picked.cat };
    if (known) Object.assign(this.asset, { ticker: known.ticker, name: known.name, color: known.color });
    // It may have been found among the coins or the shares.
    if (found.kind === 'money') this.search.choose('money');
    this.search.pick(found.kind === 'pair' ? found.pair.base : ticker);
    this.fields.bad = undefined;
    this.isUnanswered = false;
    const type = picked.builtin ? 'deposit' : 'buy';
    if (type !== this.entry.typed.type) this.entry.chooseType(type);
    const price = found.kind === 'pair' ? found.pair.p : null;
    // A typed price belonged to another instrument, if there is one of this.
    this.takePrice(price, price !== null || this.entry.ownPrice || this.entry.typed.price == null);
    this.quoted = picked.builtin ? null : waitBriefly(this.findPrice(this.asset));
  }

  /** In the list of pairs stand prices of hours ago: who typed none pays what the market tells now. */
  async saveAtQuote(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
    const { ownPrice, draft } = this.entry;
    const isOffered = this.hasPosition && ownPrice && draft.d === dayNow() && isEntered(draft);
    if (this.quoted && isOffered) await whileBusy(button, this.quoted);
    if (!sheet.closed) this.save(sheet);
  }

  save(sheet: Sheet): void {
    const position = this.hasPosition ? this.positionView() : undefined;
    const asset = filed(asAsset(this.asset));
    const problem =
      (position && positionProblem(position.draft, position.ground)) || assetProblem(asset, this.asset.builtin);
    if (problem) {
      refuse(this, problem);
      return;
    }
    if (!this.isNew) {
      changeAsset(asset);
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
    const known = this.known();
    if (known && !known.archived && !purchase) {
      sheet.close();
      this.tellKnown(known);
      return;
    }
    const answer = position && purchase ? askToLeaveShort(purchase.op, position.ground) : null;
    if (answer) void this.storeIf(answer, sheet, asset, purchase?.op);
    else this.store(sheet, asset, purchase?.op);
  }

  leave(): void {
    this.search.choose(this.search.market);
  }

  private async storeIf(answer: Promise<boolean>, sheet: Sheet, asset: Asset, op: NewOp | undefined): Promise<void> {
    if ((await answer) && !sheet.closed) this.store(sheet, asset, op);
  }

  private store(sheet: Sheet, asset: Asset, op: NewOp | undefined): void {
    const isHeld = this.known()?.archived === false;
    const made = storeAsset(asset, this.asset.builtin, op);
    if (isHeld) this.end(sheet, T('Операция добавлена — портфель пересчитан'));
    else this.tellAdded(sheet, made, op);
    this.calls.created?.(made);
  }

  /** Years of gain would count as today's. */
  private async askForDay(sheet: Sheet): Promise<void> {
    const why = T(
      'Цена далека от рыночной. Если вы купили раньше, укажите день покупки: иначе весь доход станет сегодняшним.',
    );
    this.boughtToday = await askToConfirm(T('Куплено сегодня?'), why, T('Да, сегодня'));
    if (this.boughtToday) this.save(sheet);
    else refuse(this, { text: 'Укажите день покупки', field: 'd' });
  }

  /** The asset of the portfolio that a new one would only repeat. */
  private known(): Asset | undefined {
    return this.isNew && !this.asset.builtin ? sameInstrument(this.asset) : undefined;
  }

  private tellKnown(asset: Asset): void {
    toast(T('{t} уже есть в портфеле', { t: asset.ticker }));
    this.calls.created?.(asset);
  }

  private tellAdded(sheet: Sheet, { ticker }: Asset, op: NewOp | undefined): void {
    const shown = op?.type === 'buy' ? ` — ${T('уже в Обзоре и на графиках')}` : '';
    const overlooked = this.hasPosition && !op;
    const text = overlooked
      ? T('Актив {t} добавлен без количества: в портфеле он появится с первой операцией', { t: ticker })
      : T('Актив {t} добавлен', { t: ticker }) + shown;
    this.end(sheet, text);
  }

  private end(sheet: Sheet, text: string): void {
    sheet.close();
    void app.afterDataChange(text);
  }

  /** The diary as it will be: the purchase is about an asset that it doesn't have yet. */
  private ground(asset: Asset): OperationContext {
    const ground = this.grounds.at(this.entry.typed, [asset.cat]);
    const own = isToday(ground, this.entry.typed.d) ? this.marketPrice : null;
    const price = (id: string): number | null => (id === asset.id ? own : ground.price(id));
    return { ...ground, price, mayOwe: true, doc: { ...ground.doc, assets: [asset, ...ground.doc.assets] } };
  }

  private positionView(): FormView {
    const known = this.known();
    const asset = { ...filed(asAsset(this.asset)), ...(known && { id: known.id }) };
    const ground = this.ground(asset);
    const typed = {
      ...this.entry.draftAt(ground.price(asset.id)),
      asset: asset.id,
      cat: (ground.catsOn && asset.cat) || undefined,
    };
    const draft = fillIn(ground, typed.fund ? typed : { ...typed, ...nearestMoney(ground, typed) });
    // What the coins can't pay for was paid from outside, until the person says otherwise.
    if (!typed.fund && shortage(ground, draft)) Object.assign(draft, { fund: OUTSIDE, payCat: undefined });
    return { ground, draft, order: this.entry.order, pays: payChoices(ground, draft), fields: this.fields };
  }

  /** Of an earlier day the person knows what was paid, but for money. */
  private priceThen(day: Day): number | null {
    if (day === dayNow()) return this.marketPrice;
    const asset = this.known() ?? asAsset(this.asset);
    if (heldFiatCode(asset)) void this.findPastPrice(asset, day);
    return moneyPriceOn(day, asset);
  }

  private async findPastPrice(asset: Asset, day: Day): Promise<void> {
    if ((await findPastClose(asset, day)) && this.element.isConnected) this.draw();
  }

  private async findPrice(asset: Pending): Promise<void> {
    const { price, cur } = await askPrice(asset);
    const { sym, tv } = this.asset;
    if (asset.sym !== sym || asset.tv !== tv || !this.element.isConnected) return;
    if (cur) this.asset.cur = cur;
    this.isUnanswered = !price;
    if (price) {
      app.mapPrices();
      this.takePrice(price, this.entry.ownPrice);
    }
    this.draw();
  }

  /** The market's price; `fills`: it also goes into the field, unless quantity and sum give another one. */
  private takePrice(price: number | null, fills: boolean): void {
    const {
      order,
      typed: { qty, sum, d },
    } = this.entry;
    this.marketPrice = price;
    if (!fills || (derivedOf(order) === 'price' && qty && sum)) return;
    this.entry.setMarketPrice(isToday({ now: Date.now() }, d) ? price : null);
  }
}
