/** The state of the stake form, and how each input changes it. */
import { engine } from '../../diary/engine';
import type { Asset, Stake } from '../../diary/types';
import { type NumberField, type NumberFields } from '../../forms/fields/number-field';
import { decimals } from '../../forms/fields/number-format';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { freeQty, price } from './holdings';
import { build, type StakeEdit, createStakeEdit, calculateMaxDeposit } from './record';
import { errorMessage, deepCopy } from '../../foundation/helpers';
import { dayNow } from '../../foundation/time/days';

export type StakePreset = { [Key in keyof Stake]?: Stake[Key] | null };

export const TERMS: readonly number[] = [0, 7, 14, 30, 60, 90, 180, 365];
const PROPOSED = { term: 120, every: 3 };

export function listStakeableAssets(): Asset[] {
  return engine.activeAssets().filter(({ kind }) => kind === 'market' || kind === 'cash');
}

function richest(): string {
  const units = engine.qtyNow();
  const getValue = ({ id }: Asset): number => (units[id] ?? 0) * price(id);
  return listStakeableAssets().toSorted((a, b) => getValue(b) - getValue(a))[0]?.id ?? '';
}

function fresh(preset: StakePreset): Stake {
  const presetValues = Object.fromEntries(Object.entries(preset).filter(([, value]) => value != null));
  const start = dayNow();
  return {
    id: '',
    asset: '',
    qty: 0,
    apr: 0,
    term: 0,
    start,
    payout: 'D',
    compound: true,
    note: '',
    src: null,
    ...presetValues,
  };
}

export class StakeEditor {
  /** The stake that is being edited. Its quantity, rate, term and payout interval are in the number fields instead. */
  readonly draft: Stake;
  readonly edit: StakeEdit | null;
  readonly qty: NumberField;
  readonly apr: NumberField;
  readonly term: NumberField;
  readonly every: NumberField;
  isCustomTerm: boolean;
  /** Whether the rate is taken from a staking product of the exchange. */
  fromExchange: boolean;
  products: EarnProduct[] | null = null;
  loading = false;
  failure = '';
  private exPicked: boolean;

  constructor(stake: Stake | null, preset: StakePreset, numberFields: NumberFields) {
    const draft = stake ? deepCopy(stake) : fresh(preset);
    if (!engine.asset(draft.asset)) draft.asset = richest();
    // A stake that was saved without an exchange stays without one until the user selects it.
    if (draft.src) draft.ex ??= 'mexc';
    else if (!stake) draft.ex ??= engine.primaryEx(draft.asset);
    this.draft = draft;
    this.edit = stake && createStakeEdit(deepCopy(stake), dayNow());
    this.qty = numberFields.add(draft.qty || null);
    this.apr = numberFields.add(draft.apr || null, decimals(4));
    this.term = numberFields.add(draft.term || null, decimals(0));
    this.every = numberFields.add(engine.stakeEvery({ every: draft.every ?? PROPOSED.every }), decimals(0));
    this.isCustomTerm = !TERMS.includes(this.days);
    this.fromExchange = Boolean(draft.src);
    this.exPicked = stake !== null;
    this.dropForeignRate();
  }

  get days(): number {
    return this.term.value || 0;
  }

  get record(): Stake {
    const numbers = {
      qty: this.qty.value || 0,
      apr: this.apr.value || 0,
      term: this.days,
      every: this.every.value || 0,
    };
    return build({ ...this.draft, ...numbers }, this.edit);
  }

  get available(): number {
    const { asset, id, compound } = this.draft;
    return calculateMaxDeposit(
      freeQty(asset, id),
      Boolean(compound),
      this.edit?.old.asset === asset ? this.edit : null,
    );
  }

  /**
   * Sets whether the change applies only from today. The asset and the start are then restored, because the past
   * rewards depend on them.
   */
  applyFromToday(isFromToday: boolean): void {
    if (!this.edit) return;
    const { old } = this.edit;
    this.edit.fromToday = isFromToday;
    if (!isFromToday) return;
    this.draft.start = old.start;
    if (engine.asset(old.asset) && this.draft.asset !== old.asset) this.chooseAsset(old.asset);
  }

  chooseAsset(id: string): void {
    this.draft.asset = id;
    this.draft.src = null;
    if (!this.exPicked) this.draft.ex = engine.primaryEx(id);
    this.dropForeignRate();
  }

  chooseExchange(id: string): void {
    this.draft.ex = id;
    this.exPicked = true;
    this.dropForeignRate();
  }

  chooseTerm(days: number): void {
    this.term.set(days || null);
    this.isCustomTerm = !TERMS.includes(days);
  }

  chooseOwnTerm(): void {
    if (TERMS.includes(this.days)) this.term.set(PROPOSED.term);
    this.isCustomTerm = true;
  }

  setRateSource(usesExchangeRate: boolean): void {
    this.fromExchange = usesExchangeRate;
    if (!usesExchangeRate) this.draft.src = null;
  }

  selectProduct(productId: string): void {
    const product = this.products?.find(({ id }) => id === productId);
    if (!product) return;
    const { id, flex, days, cur: currency, apr } = product;
    this.draft.src = { ex: 'mexc', id, flex, days, cur: currency, at: Date.now() };
    this.draft.ex = 'mexc';
    this.apr.set(apr);
    if (flex || days > 0) this.chooseTerm(flex ? 0 : days);
  }

  /** Loads the staking products of the exchange. An error isn't thrown but stored for the form to show. */
  async loadProducts(): Promise<void> {
    if (!this.fromExchange || this.products || this.loading) return;
    this.loading = true;
    this.failure = '';
    try {
      this.products = await earn.mexc();
    } catch (error) {
      this.failure = errorMessage(error);
    }
    this.loading = false;
  }

  /** Only MEXC provides rates, so another exchange switches to entering the rate by hand. */
  private dropForeignRate(): void {
    if (this.draft.ex !== 'mexc') this.setRateSource(false);
  }
}
