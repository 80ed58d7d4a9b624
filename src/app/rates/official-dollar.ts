/** The dollar's official rate in rubles as the device last heard it. */
import type { Ms } from '../../diary/types';
import { store } from '../../foundation/store';
import type { OfficialQuote } from '../../market/rates/cbr';
import { state } from '../state';

const FILE = 'qz-cbr';

/** With the reason and the moment of the last refusal; `v` is null while none ever came. */
export type OfficialDollar = Omit<OfficialQuote, 'v' | 'src'> & {
  v: number | null;
  src?: OfficialQuote['src'];
  err?: string;
  errTs?: Ms;
};

export function officialDollar(): OfficialDollar | null {
  state.cbrq ??= store.loadAux<OfficialDollar>(FILE);
  return state.cbrq;
}

export function keepOfficialDollar(quote: OfficialQuote): void {
  state.cbrq = quote;
  store.saveAux(FILE, quote);
}

export function noteRefusal(reason: string): void {
  const now = Date.now();
  const known = officialDollar() ?? { v: null, date: '', prev: null, prevDate: null, hist: null, ts: now };
  state.cbrq = { ...known, err: reason, errTs: now };
}
