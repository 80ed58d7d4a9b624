import type { Shortfall } from '../../diary/figures/shortfalls';
import { T } from '../../foundation/i18n';
import { dayNow } from '../../foundation/time/days';
import { fmtDate } from '../../foundation/time/date-text';
import { fmtQty } from '../../foundation/text/numbers';
import { tickerOf } from '../draft/tickers';

/** Where something will be owed, how much, and from when to when. */
export function shortfallText(short: readonly Shortfall[]): string {
  return short
    .map(({ cat, id, units, from, to }) => {
      const place = cat === null ? '' : `«${T(cat)}»: `;
      const days = [...new Set([from, to ?? dayNow()])].map((day) => fmtDate(day, 'num'));
      return `${place}${fmtQty(units)}\u00a0${tickerOf(id)} (${days.join('\u00a0– ')})`;
    })
    .join(', ');
}
