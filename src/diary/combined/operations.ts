/**
 * Converts the members' operations, stakes and corrections to the asset ids and category names of the combined
 * portfolio.
 */
import { createAmounts } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { ASSET_FIELDS, CATEGORY_FIELDS, PRICE_FIELDS, UNIT_FIELDS } from '../document/operation-fields';
import type { MappedMember, MemberNameMapping } from './members';
import type { Amounts, Asset, Day, Diary, InflowEdits, HoldingMove, Operation, OperationMoves, Stake } from '../types';

/**
 * Renames the keys of `amounts` and adds the values to `sums`, which is returned. Values whose keys become equal are
 * added up.
 */
export function renameAndSumAmounts(
  amounts: Readonly<Amounts>,
  getNewName: (name: string) => string,
  sums = createAmounts(),
): Amounts {
  for (const [name, value] of Object.entries(amounts)) {
    const key = getNewName(name);
    sums[key] = (sums[key] ?? 0) + (Number(value) || 0);
  }
  return sums;
}

/** Renames the keys of a record. When keys become equal, the first value is kept. */
function renameAmountsKeepingFirst(values: Readonly<Amounts>, getNewName: (name: string) => string): Amounts {
  const renamed = createAmounts();
  for (const [name, value] of Object.entries(values)) renamed[getNewName(name)] ??= value;
  return renamed;
}

function mapMoves({ flow, moves }: OperationMoves, { asset, cat }: MemberNameMapping): OperationMoves {
  return {
    flow,
    moves: moves.map(({ id, units, from, to }): HoldingMove => ({
      id: asset(id),
      units,
      from: from === null ? null : cat(from),
      to: to === null ? null : cat(to),
    })),
  };
}

/**
 * The exchange on which all coins of a linked exchange account are. The account's operations don't name it, because its
 * own portfolio has no other one. Undefined for a wallet and for a portfolio that isn't linked.
 */
export const getExchangeOfLinkedAccount = ({ api }: Diary): string | undefined => (api?.chain ? undefined : api?.ex);

/**
 * Converts a member's operations to the ids and names of the combined portfolio. Each operation after
 * `lastDayWithoutMoves` also stores which units it moved in the member portfolio, because an operation such as "hold 3
 * BTC" would move other units in the combined one. Earlier operations are only shown in the journal.
 */
export function convertOperationsToCombinedPortfolio(
  { id: memberId, doc, ledger, names }: MappedMember,
  lastDayWithoutMoves: Day,
): Operation[] {
  const results = new Map<Operation, OperationMoves>();
  for (const { d, entries } of ledger.steps)
    if (d > lastDayWithoutMoves) for (const entry of entries) results.set(entry.op, entry);
  // The transfer of a deleted category's leftover units is generated, not stored. The combined portfolio can't generate
  // it, because another member may still have that category.
  const handedOver = [...results]
    .filter(([{ rest }]) => rest)
    .flatMap(([whole, { moves }]) =>
      moves.map((move, place) => {
        const op: Operation = { ...whole, id: `${whole.id}-${place}`, asset: move.id, qty: move.units };
        results.set(op, { flow: 0, moves: [move] });
        return op;
      }),
    );
  const exchange = getExchangeOfLinkedAccount(doc);
  return [...doc.ops, ...handedOver].map((stored) => {
    const result = results.get(stored);
    // The added fields come before the spread: adding them afterwards takes ten times as long.
    const op: Operation = {
      pf: memberId,
      ...(exchange && { ex: exchange }),
      ...(result && { did: mapMoves(result, names) }),
      ...stored,
      id: `${memberId}~${stored.id}`,
    };
    for (const field of ASSET_FIELDS) if (op[field] && op[field] !== 'ext') op[field] = names.asset(op[field]);
    for (const field of CATEGORY_FIELDS) if (op[field]) op[field] = names.cat(op[field]);
    for (const field of UNIT_FIELDS) if (op[field]) op[field] = renameAndSumAmounts(op[field], names.asset);
    for (const field of PRICE_FIELDS) if (op[field]) op[field] = renameAmountsKeepingFirst(op[field], names.asset);
    if (op.stake) op.stake = `${memberId}~${op.stake}`;
    return op;
  });
}

/**
 * Returns the former categories that received rewards of a stake, by the day of the reward. They were deleted, or an
 * asset has left them. The combined portfolio generates the rewards again and must add them to the same categories.
 * Otherwise the rewards would go to the category that took over the deleted category's units, and would be counted
 * twice there.
 */
function findDeletedRewardCategories({ doc, ledger, names }: MappedMember, stake: string): Stake['paidInto'] {
  const deletedCategories = new Set(doc.formerCats?.map(({ name }) => name));
  const payees: Record<Day, string> = {};
  for (const { op, moves } of ledger.steps.flatMap(({ entries }) => entries)) {
    const to = moves[0]?.to;
    if (op.gen && op.stake === stake && to && deletedCategories.has(to)) payees[op.d] = names.cat(to);
  }
  return payees;
}

/**
 * Converts the stakes of a member portfolio for the combined portfolio. Rewards still go to the category that the asset
 * has in the member portfolio. If the asset has another category in the combined portfolio, the stake's `cat` is set to
 * the member's category.
 */
export function convertStakesToCombinedPortfolio(
  mappedMember: MappedMember,
  combinedAssets: readonly Asset[],
): Stake[] {
  const { id: memberId, doc, names } = mappedMember;
  const index = new DiaryIndex(doc);
  return doc.stakes.map((stake) => {
    const asset = names.asset(stake.asset);
    const cat = names.cat(index.getAssetCategory(stake.asset));
    return {
      ...stake,
      ...(combinedAssets.some((one) => one.id === asset && one.cat !== cat) && { cat }),
      ...(doc.formerCats && { paidInto: findDeletedRewardCategories(mappedMember, stake.id) }),
      id: `${memberId}~${stake.id}`,
      asset,
      pf: memberId,
    };
  });
}

/**
 * Merges the target shares of assets within their categories. If several members have set one for the same asset, the
 * first member's share counts.
 */
export function mergePlannedAssetWeightsKeepingFirst(members: readonly MappedMember[]): Diary['subPlans'] {
  const plans = Object.create(null) as Diary['subPlans'];
  for (const {
    doc,
    names: { asset, cat },
  } of members) {
    for (const [name, shares] of Object.entries(doc.subPlans)) {
      const plan = (plans[cat(name)] ??= createAmounts());
      for (const [id, share] of Object.entries(shares)) plan[asset(id)] ??= share;
    }
  }
  return plans;
}

/**
 * Merges the corrections that users made to the inflows of the member portfolios, and the inflows that they added by
 * hand. Corrections to the inflow of a day imported from Excel, or of the baseline, are left out, because the combined
 * portfolio computes these inflows itself.
 */
export function mergeMemberInflowCorrections(members: readonly MappedMember[]): InflowEdits {
  const edits: InflowEdits = { items: {}, extra: [] };
  for (const {
    id: memberId,
    doc: { inflowEdits },
  } of members) {
    for (const [key, value] of Object.entries(inflowEdits?.items ?? {})) {
      if (key.startsWith('op:')) edits.items[`op:${memberId}~${key.slice(3)}`] = value;
    }
    for (const extra of inflowEdits?.extra ?? []) edits.extra.push({ ...extra, id: `${memberId}~${extra.id}` });
  }
  return edits;
}
