/**
 * After a share's split the diary holds the old number of units until the user corrects it, so the portfolio seems to
 * have lost value. Alerts therefore use a view of the portfolio in which missed splits are corrected.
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

/**
 * A computed copy of the diary with corrections for missed splits, and the revision of the diary that it was made from.
 */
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
  // Other members of a combined portfolio may have the correction already.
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
  // When only today's operations have changed, only today is computed again and not the whole history.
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

/** The result is cached, because every rule needs it in each check. */
export function adjustViewForSplits(live: LiveView): LiveView {
  if (last?.live !== live) last = { live, view: corrected(live) };
  return last.view;
}
