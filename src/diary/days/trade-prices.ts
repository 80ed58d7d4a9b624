import type { Book } from '../document/book';
import { kept } from '../document/per-revision';
import { lastUpTo } from '../document/last-up-to';
import type { Day, OpType } from '../types';

/** Whether `price` says what the asset cost then. */
const PRICED: Record<OpType, boolean> = {
  buy: true,
  sell: true,
  deposit: true,
  withdraw: true,
  transfer: false,
  realloc: false,
  income: true,
  loss: true,
  valuation: false,
  compose: false,
  adjust: true,
  note: false,
};

type Series = Map<string, { d: Day; p: number }[]>;

function collect({ walk }: Book): Series {
  const series: Series = new Map();
  for (const { d, entries } of walk.steps) {
    for (const { op } of entries) {
      const p = Number(op.price);
      if (!op.asset || !(p > 0) || !PRICED[op.type]) continue;
      const known = series.get(op.asset);
      if (known) known.push({ d, p });
      else series.set(op.asset, [{ d, p }]);
    }
  }
  return series;
}

/**
 * What operations paid for an asset: by the latest up to the day, else by the first. It values the days closed
 * before an operation was dated back into them, until their real closes are known.
 */
export function tradePrice(book: Book, id: string, day: Day): number {
  const prices = kept(book, 'trade-prices', () => collect(book)).get(id) ?? [];
  const known = lastUpTo(prices, day);
  if (known < 0 && day < book.hindsight) book.hindsight = day;
  return prices[Math.max(0, known)]?.p ?? 0;
}
