/**
 * Until somebody puts a split in, the screens count a tenth of the share, with a word beside it. Nobody has lost that: alerts go by the
 * portfolio as it is once the split is in.
 */
import { state } from '../../app/state';
import { liveView } from '../../diary/days/live';
import { rebuildChangedDays, rebuildBook } from '../../diary/days/rebuild';
import { adjustPriceForSplits } from '../../diary/days/worth';
import type { Book } from '../../diary/document/book';
import { NEVER } from '../../diary/document/doc-index';
import { engine } from '../../diary/engine';
import { externalMove } from '../../diary/ledger/allocation';
import { marketNow } from '../../diary/rates/market-now';
import type { LiveView, Op, PriceTable } from '../../diary/types';
import { type MissedSplit, missedSplits, splitCorrection } from '../../forms/split';
import { isLocked } from '../../forms/manual-entry';

/** The diary with the splits in it, as it was at a revision. */
interface Corrected {
  of: string;
  corrections: readonly Op[];
  rev: number;
  book: Book;
}

let known: Corrected | null = null;

function correctionOf(missed: MissedSplit): Op {
  const { asset, before, after, d } = missed;
  const op = { id: `split-${asset.id}-${d}`, t: 0, ...splitCorrection(missed) };
  // Other portfolios of a sum may have it already.
  return isLocked() ? { ...op, did: { flow: 0, moves: [externalMove(asset.cat, asset.id, after - before)] } } : op;
}

function bookWith(missed: readonly MissedSplit[]): Book | null {
  const doc = engine.get();
  if (!doc) return null;
  const of = [doc.pfId, ...missed.map(({ asset, d, before }) => [asset.id, d, before])].join(' ');
  const rev = engine.rev();
  const former = known?.of === of ? known : null;
  if (former?.rev === rev) return former.book;
  const corrections = former?.corrections ?? missed.map(correctionOf);
  const whole = { ...doc, ops: [...doc.ops, ...corrections] };
  // An entry of today changes no more of it than of the diary: ten years aren't reckoned anew.
  const book =
    former && engine.changedSince(former.rev) !== ''
      ? rebuildChangedDays({ ...former.book, doc: whole }, marketNow())
      : rebuildBook(whole, marketNow());
  known = { of, corrections, rev, book };
  return book;
}

function corrected(live: LiveView): LiveView {
  const missed = Object.keys(live.a).flatMap((id) => {
    const asset = engine.asset(id);
    return asset ? missedSplits(asset) : [];
  });
  const book = missed.length > 0 ? bookWith(missed) : null;
  if (!book) return live;
  const prices: PriceTable = { ...state.prices };
  for (const asset of new Set(missed.map((one) => one.asset))) {
    const price = prices[asset.id];
    if (price?.p) prices[asset.id] = { ...price, p: adjustPriceForSplits(book, asset.id, price.p, live.d, NEVER) };
  }
  return liveView(book, prices, live.d, marketNow());
}

let last: { live: LiveView; view: LiveView } | null = null;

/** Asked by every rule of a tick. */
export function withSplits(live: LiveView): LiveView {
  if (last?.live !== live) last = { live, view: corrected(live) };
  return last.view;
}
