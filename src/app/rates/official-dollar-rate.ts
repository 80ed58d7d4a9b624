/** Stores the official exchange rate of the dollar in rubles in a file of its own, apart from the diary. */
import { store } from '../../foundation/store';
import type { OfficialRubleRate } from '../../market/rates/cbr';
import { type OfficialDollarRate, state } from '../state';

const FILE = 'qz-cbr';

export function getOfficialDollarRateInRubles(): OfficialDollarRate | null {
  state.cbrq ??= store.loadAux<OfficialDollarRate>(FILE);
  return state.cbrq;
}

export function storeOfficialDollarRateInRubles(rate: OfficialRubleRate): void {
  state.cbrq = rate;
  store.saveAux(FILE, rate);
}

export function recordOfficialDollarRateError(reason: string): void {
  const now = Date.now();
  const known = getOfficialDollarRateInRubles() ?? {
    v: null,
    date: '',
    prev: null,
    prevDate: null,
    hist: null,
    ts: now,
  };
  state.cbrq = { ...known, err: reason, errTs: now };
}
