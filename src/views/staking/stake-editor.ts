/** The state of the stake form, and how each input changes it. */
import { engine } from '../../diary/engine';
import type { Asset, Stake } from '../../diary/types';
import { getLastKnownPriceOrZero } from '../../forms/draft/market-price';
import { type NumberField, type NumberFields } from '../../forms/fields/number-field';
import { createNumberFormatter } from '../../forms/fields/number-format';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { getUnstakedUnits } from './stake-holdings';
import { createStakeFromDraft, type StakeEdit, createStakeEdit, calculateMaxStakeDeposit } from './stake-record';
import { getErrorMessage, deepCopy } from '../../foundation/helpers';
import { getToday } from '../../foundation/time/days';

export type StakePreset = { [Key in keyof Stake]?: Stake[Key] | null };

export const STAKE_TERMS: readonly number[] = [0, 7, 14, 30, 60, 90, 180, 365];
const SUGGESTED_DAYS = { term: 120, every: 3 };

export function listStakeableAssets(): Asset[] {
  return engine.activeAssets().filter(({ kind }) => kind === 'market' || kind === 'cash');
}

function findLargestHolding(): string {
  const units = engine.qtyNow();
  const getValue = ({ id }: Asset): number => (units[id] ?? 0) * getLastKnownPriceOrZero(id);
  return listStakeableAssets().toSorted((a, b) => getValue(b) - getValue(a))[0]?.id ?? '';
}

function createStake(preset: StakePreset): Stake {
  const presetValues = Object.fromEntries(Object.entries(preset).filter(([, value]) => value != null));
  const start = getToday();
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

export class StakeEditorModel {
  /**
   * The new or edited stake. Its quantity, rate, term and custom payout interval aren't updated while the user types:
   * `entered` adds the current values from the number fields.
   */
  readonly draft: Stake;
  readonly edit: StakeEdit | null;
  readonly qty: NumberField;
  readonly apr: NumberField;
  readonly term: NumberField;
  readonly every: NumberField;
  isCustomTerm: boolean;
  /**
   * Whether the user has chosen to take the rate from one of the exchange's staking products. Until a product is
   * selected, the rate can still be entered by hand.
   */
  usesExchangeRate: boolean;
  products: EarnProduct[] | null = null;
  isLoading = false;
  errorText = '';
  private isExchangeChosen: boolean;

  constructor(stake: Stake | null, preset: StakePreset, numberFields: NumberFields) {
    const draft = stake ? deepCopy(stake) : createStake(preset);
    if (!engine.asset(draft.asset)) draft.asset = findLargestHolding();
    // A stake that was saved without an exchange stays without one until the user selects an exchange.
    if (draft.src) draft.ex ??= 'mexc';
    else if (!stake) draft.ex ??= engine.primaryEx(draft.asset);
    this.draft = draft;
    this.edit = stake && createStakeEdit(deepCopy(stake), getToday());
    this.qty = numberFields.add(draft.qty || null);
    this.apr = numberFields.add(draft.apr || null, createNumberFormatter(4));
    this.term = numberFields.add(draft.term || null, createNumberFormatter(0));
    this.every = numberFields.add(
      engine.stakeEvery({ every: draft.every ?? SUGGESTED_DAYS.every }),
      createNumberFormatter(0),
    );
    this.isCustomTerm = !STAKE_TERMS.includes(this.termDays);
    this.usesExchangeRate = Boolean(draft.src);
    this.isExchangeChosen = stake !== null;
    this.resetUnsupportedRateSource();
  }

  get termDays(): number {
    return this.term.value || 0;
  }

  /** The stake with the values in the form. Its histories of rates and terms are still those from before the edit. */
  get entered(): Stake {
    const numbers = {
      qty: this.qty.value || 0,
      apr: this.apr.value || 0,
      term: this.termDays,
      every: this.every.value || 0,
    };
    return createStakeFromDraft({ ...this.draft, ...numbers }, null);
  }

  get record(): Stake {
    return createStakeFromDraft(this.entered, this.edit);
  }

  get available(): number {
    const { asset, id, compound } = this.draft;
    return calculateMaxStakeDeposit(
      getUnstakedUnits(asset, id),
      Boolean(compound),
      this.edit?.old.asset === asset ? this.edit : null,
    );
  }

  /**
   * Sets whether the changes apply only from today. If they do, the original asset and start are restored, because the
   * past rewards depend on them.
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
    // The rate of an exchange's product is only that of its own coin.
    if (this.draft.src) this.apr.set(null);
    this.draft.src = null;
    if (!this.isExchangeChosen) this.draft.ex = engine.primaryEx(id);
    this.resetUnsupportedRateSource();
  }

  chooseExchange(id: string): void {
    this.draft.ex = id;
    this.isExchangeChosen = true;
    this.resetUnsupportedRateSource();
  }

  chooseTerm(days: number): void {
    this.term.set(days || null);
    this.isCustomTerm = !STAKE_TERMS.includes(days);
  }

  chooseOwnTerm(): void {
    if (STAKE_TERMS.includes(this.termDays)) this.term.set(SUGGESTED_DAYS.term);
    this.isCustomTerm = true;
  }

  setRateSource(usesExchangeRate: boolean): void {
    this.usesExchangeRate = usesExchangeRate;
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

  /**
   * Loads the exchange's staking products if the form needs them and hasn't loaded them yet. An error isn't thrown but
   * stored for the form to show.
   */
  async loadProducts(): Promise<void> {
    if (!this.usesExchangeRate || this.products || this.isLoading) return;
    this.isLoading = true;
    this.errorText = '';
    try {
      this.products = await earn.mexc();
    } catch (error) {
      this.errorText = getErrorMessage(error);
    }
    this.isLoading = false;
  }

  /** Switches to entering the rate by hand if the selected exchange isn't MEXC, the only one that provides rates. */
  private resetUnsupportedRateSource(): void {
    if (this.draft.ex !== 'mexc') this.setRateSource(false);
  }
}
