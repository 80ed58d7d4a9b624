/**
 * Merges the assets of the member portfolios, so that an asset that several members have appears only once in the
 * combined portfolio.
 */
import { getDefaultExchangeOfHolding } from '../days/exchange-holdings';
import { isStablecoin, isPricedByTradingView } from '../document/assets';
import type { MemberPortfolio } from './members';
import { getExchangeOfLinkedAccount } from './operations';
import type { Asset } from '../types';

interface MemberAsset {
  member: MemberPortfolio;
  asset: Asset;
}

/** The assets of all member portfolios. An asset that several members hold appears once. */
export interface CombinedAssets {
  assets: Asset[];
  /** Returns a function that turns an asset id of this member into the id in the combined portfolio. */
  getAssetIdMapping(member: MemberPortfolio): (id: string) => string;
}

/** Returns a key that is equal for assets which are the same instrument. */
function createIdentityKey(asset: Asset): string {
  const ticker = (asset.ticker || asset.id).toUpperCase();
  if (asset.kind === 'cash' || isStablecoin(asset)) return `cash:${ticker}`;
  return isPricedByTradingView(asset) ? `tv:${asset.tv?.toUpperCase()}` : `c:${ticker}`;
}

function groupIdenticalAssets(members: readonly MemberPortfolio[]): MemberAsset[][] {
  const groups = new Map<string, MemberAsset[]>();
  for (const member of members) {
    for (const asset of member.doc.assets) {
      const key = createIdentityKey(asset);
      const group = groups.get(key) ?? [];
      groups.set(key, group);
      group.push({ member, asset });
    }
  }
  return [...groups.values()];
}

/**
 * Returns the member's asset from which the combined portfolio takes the name and settings, if several members have the
 * same asset. Active assets are preferred, and among them those that don't come from a linked account.
 */
function pickBestDescription(group: readonly MemberAsset[]): MemberAsset | undefined {
  const active = group.filter(({ asset }) => !asset.archived);
  return active.find(({ asset }) => !asset.api) ?? active[0] ?? group[0];
}

function findFreeId(wanted: string, taken: ReadonlySet<string>): string {
  let id = wanted;
  for (let n = 2; taken.has(id); n++) id = `${wanted}_${n}`;
  return id;
}

function createCombinedAsset(
  id: string,
  { member, asset }: MemberAsset,
  group: readonly MemberAsset[],
  getCategoryNameMapping: (member: MemberPortfolio) => (name: string) => string,
): Asset {
  const apiPx = asset.apiPx ?? group.find((one) => one.asset.apiPx)?.asset.apiPx;
  const { entry, ...kept } = asset;
  // The operations of linked exchange accounts name their exchange, so only the other members need a default exchange.
  const others = group.filter((one) => !getExchangeOfLinkedAccount(one.member.doc));
  const [exchange, ...otherExchanges] = new Set(others.map((one) => getDefaultExchangeOfHolding(one.asset)));
  return {
    ...kept,
    ...(group.length > 1 && { ex: (otherExchanges.length === 0 && exchange) || '' }),
    id,
    cat: getCategoryNameMapping(member)(asset.cat),
    archived: group.every((one) => one.asset.archived),
    ...(apiPx && { apiPx }),
    // A manual average price was set for the units of one portfolio, and not for those of the others.
    ...(group.length === 1
      ? entry && { entry }
      : { entries: group.flatMap((one) => (one.asset.entry ? [{ ...one.asset.entry, pf: one.member.id }] : [])) }),
  };
}

export function mergeMemberAssets(
  members: readonly MemberPortfolio[],
  getCategoryNameMapping: (member: MemberPortfolio) => (name: string) => string,
): CombinedAssets {
  const assets: Asset[] = [];
  const taken = new Set<string>();
  const ids = new Map(members.map((member) => [member, new Map<string, string>()]));
  for (const group of groupIdenticalAssets(members)) {
    const best = pickBestDescription(group);
    if (!best) continue;
    const id = findFreeId(best.asset.id, taken);
    taken.add(id);
    assets.push(createCombinedAsset(id, best, group, getCategoryNameMapping));
    for (const { member, asset } of group) ids.get(member)?.set(asset.id, id);
  }
  const getAssetIdMapping = (member: MemberPortfolio): ((id: string) => string) => {
    const ownIds = ids.get(member);
    return (id) => ownIds?.get(id) ?? id;
  };
  return { assets, getAssetIdMapping };
}
