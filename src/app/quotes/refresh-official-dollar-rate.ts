import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { emit } from '../../foundation/bus';
import { cbr } from '../../market/rates/cbr';
import {
  storeOfficialDollarRateInRubles,
  recordOfficialDollarRateError,
  getOfficialDollarRateInRubles,
} from '../rates/official-dollar-rate';
import type { OfficialDollarRate } from '../state';
import { getQuoteList } from './quote-list';
import { getErrorMessage } from '../../foundation/helpers';

const RETRY_INTERVAL = 300_000;
const MAX_AGE = HOUR;

let isRunning = false;

function isDue(quote: OfficialDollarRate | null): boolean {
  if (!quote) return true;
  return quote.err ? isOlderThan(quote.errTs ?? quote.ts, RETRY_INTERVAL) : isOlderThan(quote.ts, MAX_AGE);
}

/**
 * Fetches the official exchange rate of the dollar in rubles if the quote list contains it and the stored rate is
 * missing or more than an hour old. After a failure, the next try is possible after five minutes. Never fails: the
 * reason of a failure is stored beside the known rate.
 */
export async function refreshOfficialDollarRate(): Promise<OfficialDollarRate | null> {
  const known = getOfficialDollarRateInRubles();
  if (isRunning || !isDue(known) || !getQuoteList().some(({ src }) => src === 'cbr')) return known;
  isRunning = true;
  try {
    storeOfficialDollarRateInRubles(await cbr.quote());
  } catch (error) {
    recordOfficialDollarRateError(getErrorMessage(error));
    return getOfficialDollarRateInRubles();
  } finally {
    isRunning = false;
  }
  emit('quotes:heard');
  return getOfficialDollarRateInRubles();
}
