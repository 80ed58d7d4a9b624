/**
 * After a share's split the diary holds the old number of units until the user corrects it, so the portfolio seems to
 * have lost value. Alerts therefore use a view of the portfolio in which missed splits are corrected.
 */
import { state } from '../../app/state';
import { createLiveView } from '../../diary/days/live-view';
import { recomputeChangedDays, computeDiary } from '../../diary/days/compute-diary';
import { correctQuoteNearSplit } from '../../diary/days/price-on-day';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { engine } from '../../diary/engine';
import { createMoveIntoOrOutOfPortfolio } from '../../diary/ledger/allocation';
import { getBitcoinAndUsdcPrices } from '../../diary/rates/market-snapshot';
import type { LiveView, Operation, PriceTable } from '../../diary/types';
import { type MissedSplit, findMissedSplits, createSplitCorrection } from '../../forms/missed-splits';
import { isManualEntryLocked } from '../../forms/manual-entry';

/**
 * A computed copy of the diary with corrections for missed splits, and the revision of the diary that it was made from.
 */
interface AdjustedDiary {
  cacheKey: string;
  corrections: readonly Operation[];
  revision: number;
  computed: ComputedDiary;
}

let cachedDiary: AdjustedDiary | null = null;

function createCorrection(missedSplits: MissedSplit): Operation {
  const { asset, before, after, d } = missedSplits;
  const op = { id: `split-${asset.id}-${d}`, t: 0, ...createSplitCorrection(missedSplits) };
  // In a combined portfolio, other members may have the correction already. The operation therefore adds the missing
  // units and doesn't set the total quantity.
  return isManualEntryLocked()
    ? { ...op, did: { flow: 0, moves: [createMoveIntoOrOutOfPortfolio(asset.cat, asset.id, after - before)] } }
    : op;
}

function computeAdjustedDiary(missedSplits: readonly MissedSplit[]): ComputedDiary | null {
  const doc = engine.get();
  if (!doc) return null;
  const cacheKey = [doc.pfId, ...missedSplits.map(({ asset, d, before }) => [asset.id, d, before])].join(' ');
  const revision = engine.rev();
  const previous = cachedDiary?.cacheKey === cacheKey ? cachedDiary : null;
  if (previous?.revision === revision) return previous.computed;
  const corrections = previous?.corrections ?? missedSplits.map(createCorrection);
  const adjustedDocument = { ...doc, ops: [...doc.ops, ...corrections] };
  // When only today's operations have changed, only today is computed again and not the whole history.
  const computed =
    previous && engine.changedSince(previous.revision) !== ''
      ? recomputeChangedDays({ ...previous.computed, doc: adjustedDocument }, getBitcoinAndUsdcPrices())
      : computeDiary(adjustedDocument, getBitcoinAndUsdcPrices());
  cachedDiary = { cacheKey, corrections, revision, computed };
  return computed;
}

function computeAdjustedView(live: LiveView): LiveView {
  const missedSplits = Object.keys(live.a).flatMap((id) => {
    const asset = engine.asset(id);
    return asset ? findMissedSplits(asset) : [];
  });
  const computed = missedSplits.length > 0 ? computeAdjustedDiary(missedSplits) : null;
  if (!computed) return live;
  const prices: PriceTable = { ...state.prices };
  for (const asset of new Set(missedSplits.map((missedSplit) => missedSplit.asset))) {
    const price = prices[asset.id];
    if (price?.p)
      prices[asset.id] = { ...price, p: correctQuoteNearSplit(computed, asset.id, price.p, live.d, AFTER_ALL_DAYS) };
  }
  return createLiveView(computed, prices, live.d, getBitcoinAndUsdcPrices());
}

let cachedView: { live: LiveView; view: LiveView } | null = null;

/**
 * Returns today's figures as if the user had already corrected the holdings after all share splits. The result is
 * cached, because each check of the rules needs it several times.
 */
export function adjustLiveViewForMissedSplits(live: LiveView): LiveView {
  if (cachedView?.live !== live) cachedView = { live, view: computeAdjustedView(live) };
  return cachedView.view;
}
