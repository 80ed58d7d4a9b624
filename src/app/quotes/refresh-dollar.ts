import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { cbr } from '../../market/rates/cbr';
import { keepOfficialDollar, noteRefusal, officialDollar, type OfficialDollar } from '../rates/official-dollar';
import { quoteList } from './quote-list';
import { errorMessage } from '../../foundation/helpers';

const REST = 300_000;
const GOOD_FOR = HOUR;

let asking = false;

function isDue(quote: OfficialDollar | null): boolean {
  if (!quote) return true;
  return quote.err ? isOlderThan(quote.errTs ?? quote.ts, REST) : isOlderThan(quote.ts, GOOD_FOR);
}

/** Brings the official rate up to date while the quote list shows it. Never fails. */
export async function refreshCbr(): Promise<OfficialDollar | null> {
  const known = officialDollar();
  if (asking || !isDue(known) || !quoteList().some(({ src }) => src === 'cbr')) return known;
  asking = true;
  try {
    keepOfficialDollar(await cbr.quote());
  } catch (error) {
    noteRefusal(errorMessage(error));
    return officialDollar();
  } finally {
    asking = false;
  }
  QZ.emit('quotes:heard');
  return officialDollar();
}
