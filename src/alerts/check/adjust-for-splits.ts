/**
 * Until somebody puts a split in, the screens count a tenth of the share, with a word beside it. Nobody has lost that: alerts go by the
 * portfolio as it is once the split is in.
 */
import { state } from '../../app/state';
import { liveView } from '../../diary/days/live-view';
import { recomputeChangedDays, computeDiary } from '../../diary/days/compute-diary';
import { adjustPriceForSplits } from '../../diary/days/price-on-day';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { engine } from '../../diary/engine';
import { createExternalMove } from '../../diary/ledger/allocation';
import { getMarketSnapshot } from '../../diary/rates/market-snapshot';
import type { LiveView, Operation, PriceTable } from '../../diary/types';
import { type MissedSplit, findMissedSplits, createSplitCorrection } from '../../forms/split';
import { isLocked } from '../../forms/manual-entry';

/** The diary with the splits in it, as it was at a revision. */
interface Corrected {
  of: string;
  corrections: readonly Operation[];
  rev: number;
  book: ComputedDiary;
}

let known: Corrected | null = null;

function correctionOf(missed: MissedSplit): Operation {
  const { asset, before, after, d } = missed;
  const op = { id: `split-${asset.id}-${d}`, t: 0, ...createSplitCorrection(missed) };
  // Other portfolios of a sum may have it already.
  return isLocked()
    ? { ...op, did: { flow: 0, moves: [createExternalMove(asset.cat, asset.id, after - before)] } }
    : op;
}

function bookWith(missed: readonly MissedSplit[]): ComputedDiary | null {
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
      ? recomputeChangedDays({ ...former.book, doc: whole }, getMarketSnapshot())
      : computeDiary(whole, getMarketSnapshot());
  known = { of, corrections, rev, book };
  return book;
}

function corrected(live: LiveView): LiveView {
  const missed = Object.keys(live.a).flatMap((id) => {
    const asset = engine.asset(id);
    return asset ? findMissedSplits(asset) : [];
  });
  const book = missed.length > 0 ? bookWith(missed) : null;
  if (!book) return live;
  const prices: PriceTable = { ...state.prices };
  for (const asset of new Set(missed.map((one) => one.asset))) {
    const price = prices[asset.id];
    if (price?.p)
      prices[asset.id] = { ...price, p: adjustPriceForSplits(book, asset.id, price.p, live.d, AFTER_ALL_DAYS) };
  }
  return liveView(book, prices, live.d, getMarketSnapshot());
}

let last: { live: LiveView; view: LiveView } | null = null;

/** Asked by every rule of a tick. */
export function adjustViewForSplits(live: LiveView): LiveView {
  if (last?.live !== live) last = { live, view: corrected(live) };
  return last.view;
}
