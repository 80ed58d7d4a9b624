import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { cbr } from '../../market/rates/cbr';
import {
  storeOfficialDollarRate,
  recordDollarRateError,
  getOfficialDollarRate,
  type OfficialDollarRate,
} from '../rates/official-dollar';
import { quoteList } from './quote-list';
import { errorMessage } from '../../foundation/helpers';

const REST = 300_000;
const GOOD_FOR = HOUR;

let asking = false;

function isDue(quote: OfficialDollarRate | null): boolean {
  if (!quote) return true;
  return quote.err ? isOlderThan(quote.errTs ?? quote.ts, REST) : isOlderThan(quote.ts, GOOD_FOR);
}

/** Updates the official exchange rate if the quote list contains it. Never fails. */
export async function refreshCbr(): Promise<OfficialDollarRate | null> {
  const known = getOfficialDollarRate();
  if (asking || !isDue(known) || !quoteList().some(({ src }) => src === 'cbr')) return known;
  asking = true;
  try {
    storeOfficialDollarRate(await cbr.quote());
  } catch (error) {
    recordDollarRateError(errorMessage(error));
    return getOfficialDollarRate();
  } finally {
    asking = false;
  }
  QZ.emit('quotes:heard');
  return getOfficialDollarRate();
}
