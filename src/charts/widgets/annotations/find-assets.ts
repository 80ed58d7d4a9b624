/** Finds the diary's assets that correspond to an instrument on a chart. */
import { hasMarketDependentPrice } from '../../../diary/document/price-sources';
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { ex } from '../../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../../market/exchanges/exchanges';
import { tv } from '../../../market/shares/tv';
import type { Instrument } from '../../../market/types';

type MaybeInstrument = Instrument | null | undefined;

function getInstrumentKey(asset: Asset): string | null {
  if (!hasMarketDependentPrice(asset)) return null;
  if (engine.isTv(asset)) return `tv:${asset.tv}`;
  if (!asset.sym) return null;
  const source = asset.source && ex.is(asset.source) ? asset.source : DEFAULT_EXCHANGE;
  const pair = ex.aggregateSymbol(source, asset.sym);
  return pair ? `${AVERAGE_EXCHANGE}:${pair}` : `${source}:${asset.sym}`;
}

/**
 * Returns the diary's assets that correspond to the instrument of a chart. Archived ones are included, because their
 * trades are still marked.
 */
export function findAssetsOfInstrument(inst: MaybeInstrument): Asset[] {
  if (!inst) return [];
  const key = inst.key || `${inst.src}:${inst.sym}`;
  return engine.get()?.assets.filter((asset) => getInstrumentKey(asset) === key) ?? [];
}

/**
 * Returns the diary's asset that corresponds to the instrument of a chart, or null if there is none. Archived assets
 * don't count. If there are several, one that is held is preferred.
 */
export function findAssetOfInstrument(inst: MaybeInstrument): Asset | null {
  const assets = findAssetsOfInstrument(inst).filter(({ archived }) => !archived);
  const held = assets.length > 1 ? engine.qtyNow() : {};
  return assets.find(({ id }) => (held[id] ?? 0) > 0) ?? assets[0] ?? null;
}

/** Whether the asset's chart is in dollars. The chart of a share uses the currency in which the share is quoted. */
export function isQuotedInDollars(asset: Asset): boolean {
  return !engine.isTv(asset) || (asset.cur || 'USD') === 'USD';
}

/** Returns how much of the chart's currency one dollar is now, or null if that isn't known. */
export function getChartCurrencyPerDollar(asset: Asset): number | null {
  if (isQuotedInDollars(asset)) return 1;
  const dollars = tv.toUsd({ p: 1, cur: asset.cur ?? '' });
  return dollars ? 1 / dollars : null;
}

export type GetAveragePrice = () => number | null;

/**
 * Returns a function that reads the average purchase price of the instrument's asset. Returns null if there is no such
 * asset or if its chart isn't in dollars.
 */
export function createAveragePriceGetter(inst: MaybeInstrument): GetAveragePrice | null {
  const asset = findAssetOfInstrument(inst);
  return asset && isQuotedInDollars(asset) ? () => engine.avgPrice(asset.id) : null;
}
