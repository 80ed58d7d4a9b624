/** An asset being added or changed, its first purchase beside it. */
import { app } from '../app/app';
import { engine } from '../diary/engine';
import type { Asset } from '../diary/types';
import { T } from '../foundation/i18n';
import type { Sheet } from '../foundation/sheets';
import { ui } from '../foundation/ui';
import { util } from '../foundation/util';
import { answerAssetForm } from './asset-answers';
import { assetFields } from './asset-fields';
import type { Problem } from './check-operation';
import { type Ground, isToday } from './draft';
import { Entry } from './entry';
import { Fields } from './fields';
import { fillIn } from './fill-in';
import { Grounds } from './ground';
import { derivedOf } from './linked-sum';
import { makeOperation, type Outcome } from './make-operation';
import { dayProblem, timeProblem } from './moment';
import type { FormView } from './operation-fields';
import { type PayChoice, payChoices } from './payment';
import { asAsset, askPrice, type Pending, pickedAsset } from './pick-instrument';
import { assetProblem, changeAsset, filed, storeAsset } from './save-asset';
import { type Found, InstrumentSearch, type Market } from './search-instrument';

export interface AssetFormCalls {
  created?: ((asset: Asset) => void) | null;
  close: () => void;
}

function marketOf({ source, tv, cur, tvType }: Pending): Market {
  if (source !== 'tv') return 'crypto';
  return tvType === 'forex' && cur === 'USD' && tv?.startsWith('FX_IDC:') ? 'money' : 'listed';
}

export class AssetEditor {
  asset: Pending;
  readonly fields = new Fields();
  readonly search: InstrumentSearch;
  readonly entry: Entry;
  hasPosition: boolean;
  pays: readonly PayChoice[] = [];
  /** What the picked instrument costs now. */
  private marketPrice: number | null = null;
  private readonly grounds: Grounds;

  constructor(
    readonly element: HTMLElement, asset: Pending, private readonly stored: Asset | null, withPosition: boolean,
    private readonly calls: AssetFormCalls,
  ) {
    this.asset = asset;
    this.hasPosition = withPosition;
    const when = { d: util.today(), time: engine.hhmm(Date.now()) };
    this.entry = new Entry({ type: 'buy', ...when }, ['price']);
    this.grounds = new Grounds(when);
    this.search = new InstrumentSearch(marketOf(asset), stored === null, () => this.draw());
    answerAssetForm(this);
  }

  draw(): void {
    const { asset, search, fields, entry } = this;
    if (entry.wantsPrice && entry.typed.d === util.today()) entry.typed.price = this.marketPrice;
    const view = this.hasPosition ? this.positionView() : undefined;
    this.pays = view?.pays ?? [];
    const markup = assetFields({ asset, isNew: this.stored === null, search, fields, position: view && { entry, view } });
    ui.renew(this.element, markup);
    fields.write(this.element);
  }

  chooseMarket(market: Market): void {
    if (market === this.search.market) return;
    this.search.choose(market);
    const { builtin, ...asset } = this.asset;
    this.asset = { ...asset, kind: 'market', source: market === 'crypto' ? 'aggregate' : 'tv', sym: null, tv: undefined, ticker: '', name: '' };
    if (builtin) this.entry.chooseType('buy');
    else if (this.entry.ownPrice) this.entry.setMarketPrice(null);
  }

  pick(found: Found): void {
    const picked = pickedAsset(found);
    const { ticker = '' } = picked;
    const held = found.kind === 'builtin' ? engine.activeAssets().find((asset) => asset.ticker === ticker) : undefined;
    if (held) {
      ui.toast(T('{t} уже есть в портфеле', { t: ticker }));
      this.calls.close();
      this.calls.created?.(held);
      return;
    }
    this.asset = { ...this.asset, ...picked, cat: this.asset.cat || picked.cat };
    this.search.pick(found.kind === 'pair' ? found.pair.base : ticker);
    this.fields.bad = undefined;
    const type = picked.builtin ? 'deposit' : 'buy';
    if (type !== this.entry.typed.type) this.entry.chooseType(type);
    this.takePrice(found.kind === 'pair' ? found.pair.p : null, true);
    if (!picked.builtin) void this.findPrice(this.asset);
  }

  save(sheet: Sheet): void {
    const position = this.hasPosition && this.stored === null;
    const asset = filed(asAsset(this.asset));
    const problem = (position && this.whenProblem()) || assetProblem(asset, this.asset.builtin);
    if (problem) {
      this.refuse(problem);
      return;
    }
    if (this.stored) {
      changeAsset(this.stored, asset);
      this.end(sheet, T('Актив сохранён'));
      return;
    }
    const purchase = position ? this.purchase() : undefined;
    if (purchase?.problem) {
      this.refuse(purchase.problem);
      return;
    }
    const made = storeAsset(asset, this.asset.builtin, purchase?.op);
    const shown = purchase?.op?.type === 'buy' ? ` — ${T('уже в Обзоре и на графиках')}` : '';
    this.end(sheet, T('Актив {t} добавлен', { t: made.ticker }) + shown);
    this.calls.created?.(made);
  }

  leave(): void {
    this.search.choose(this.search.market);
  }

  private end(sheet: Sheet, text: string): void {
    sheet.close();
    app.afterDataChange();
    ui.toast(text, 'ok');
  }

  private refuse({ text, field }: Problem): void {
    ui.toast(T(text ?? ''), 'err');
    this.fields.bad = field;
    this.draw();
    this.fields.showBad(this.element);
  }

  /** The diary as it will be: the purchase is about an asset that it doesn't have yet. */
  private ground(asset: Asset): Ground {
    const ground = this.grounds.at(this.entry.typed);
    const price = (id: string): number | null => (id === asset.id ? this.marketPrice : ground.price(id));
    return { ...ground, price, mayOwe: true, doc: { ...ground.doc, assets: [asset, ...ground.doc.assets] } };
  }

  private positionView(): FormView {
    const asset = filed(asAsset(this.asset));
    const ground = this.ground(asset);
    const draft = fillIn(ground, { ...this.entry.draft, asset: asset.id, cat: (ground.catsOn && asset.cat) || undefined });
    return { ground, draft, order: this.entry.order, fresh: [], pays: payChoices(ground, draft), fields: this.fields };
  }

  private whenProblem(): Problem | null {
    const { d, time } = this.entry.typed;
    const now = Date.now();
    const day = dayProblem(d, now);
    const clock = timeProblem({ d, time }, now);
    if (day) return { text: day, field: 'd' };
    return clock ? { text: clock, field: 'time' } : null;
  }

  /** None when nothing was entered: the asset comes alone. */
  private purchase(): Outcome | undefined {
    const { qty, sum } = this.entry.typed;
    const entered = [qty, sum].some((amount) => Boolean(amount) || Number.isNaN(amount));
    if (!entered) return undefined;
    const { draft, ground } = this.positionView();
    return makeOperation(draft, ground);
  }

  private async findPrice(asset: Pending): Promise<void> {
    const { price, cur } = await askPrice(asset);
    const { sym, tv } = this.asset;
    if (asset.sym !== sym || asset.tv !== tv || !this.element.isConnected) return;
    if (cur) this.asset.cur = cur;
    this.takePrice(price, asset.source !== 'tv');
    this.draw();
  }

  /** A price that was typed gives way to that of a pair; one that quantity and sum give stays. */
  private takePrice(price: number | null, anyway: boolean): void {
    const { entry } = this;
    const { qty, sum, price: typed, d } = entry.typed;
    this.marketPrice = price;
    if (derivedOf(entry.order) === 'price' && qty && sum) return;
    const today = isToday({ now: Date.now() }, d);
    if (entry.ownPrice || typed == null || (anyway && price)) entry.setMarketPrice(today ? price : null);
  }
}
