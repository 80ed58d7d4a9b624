/** The members' operations, stakes and corrections, under names of the sum. The members were read for it alone. */
import { createAmounts } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { ASSET_FIELDS, CATEGORY_FIELDS, PRICE_FIELDS, UNIT_FIELDS } from '../document/operation-fields';
import type { MappedMember, MemberNameMapping } from './members';
import type { Amounts, Asset, Day, Diary, InflowEdits, HoldingMove, Operation, OperationMoves, Stake } from '../types';

/** Two assets that became one: their units add up. */
export function sumRenamedAmounts(
  units: Readonly<Amounts>,
  nameOf: (name: string) => string,
  into = createAmounts(),
): Amounts {
  for (const [name, value] of Object.entries(units)) {
    const key = nameOf(name);
    into[key] = (into[key] ?? 0) + (Number(value) || 0);
  }
  return into;
}

/** Two that became one keep the first's. */
function firstOf(values: Readonly<Amounts>, nameOf: (name: string) => string): Amounts {
  const kept = createAmounts();
  for (const [name, value] of Object.entries(values)) kept[nameOf(name)] ??= value;
  return kept;
}

function movesIn({ flow, moves }: OperationMoves, { asset, cat }: MemberNameMapping): OperationMoves {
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
 * An operation that names an absolute amount ("hold 3 BTC") means those of its own portfolio, so every one
 * of them brings what it did there. Up to the baseline they only stand in the journal.
 */
export function convertMemberOperations({ id: member, doc, walk, names }: MappedMember, after: Day): Operation[] {
  const results = new Map<Operation, OperationMoves>();
  for (const { d, entries } of walk.steps) if (d > after) for (const entry of entries) results.set(entry.op, entry);
  // What a deleted category handed to its heir is in no journal, and the sum can't work it out: it may still have that category.
  const handedOver = [...results]
    .filter(([{ rest }]) => rest)
    .flatMap(([whole, { moves }]) =>
      moves.map((move, place) => {
        const op: Operation = { ...whole, id: `${whole.id}-${place}`, asset: move.id, qty: move.units };
        results.set(op, { flow: 0, moves: [move] });
        return op;
      }),
    );
  return [...doc.ops, ...handedOver].map((stored) => {
    const result = results.get(stored);
    // What a copy adds stands first: behind the rest it would take ten times as long.
    const op: Operation = {
      pf: member,
      ...(result && { did: movesIn(result, names) }),
      ...stored,
      id: `${member}~${stored.id}`,
    };
    for (const field of ASSET_FIELDS) if (op[field] && op[field] !== 'ext') op[field] = names.asset(op[field]);
    for (const field of CATEGORY_FIELDS) if (op[field]) op[field] = names.cat(op[field]);
    for (const field of UNIT_FIELDS) if (op[field]) op[field] = sumRenamedAmounts(op[field], names.asset);
    for (const field of PRICE_FIELDS) if (op[field]) op[field] = firstOf(op[field], names.asset);
    if (op.stake) op.stake = `${member}~${op.stake}`;
    return op;
  });
}

/** The sum makes rewards anew, and would put those of a deleted category into the heir, who got them already. */
function formerPayees({ doc, walk, names }: MappedMember, stake: string): Stake['paidInto'] {
  const gone = new Set(doc.formerCats?.map(({ name }) => name));
  const payees: Record<Day, string> = {};
  for (const { op, moves } of walk.steps.flatMap(({ entries }) => entries)) {
    const to = moves[0]?.to;
    if (op.gen && op.stake === stake && to && gone.has(to)) payees[op.d] = names.cat(to);
  }
  return payees;
}

/** `assets`: those of the sum. Each of them lies in one category there, whatever the other members call theirs. */
export function convertMemberStakes(named: MappedMember, assets: readonly Asset[]): Stake[] {
  const { id: member, doc, names } = named;
  const index = new DiaryIndex(doc);
  return doc.stakes.map((stake) => {
    const asset = names.asset(stake.asset);
    const cat = names.cat(index.home(stake.asset));
    return {
      ...stake,
      ...(assets.some((one) => one.id === asset && one.cat !== cat) && { cat }),
      ...(doc.formerCats && { paidInto: formerPayees(named, stake.id) }),
      id: `${member}~${stake.id}`,
      asset,
      pf: member,
    };
  });
}

/** Shares inside categories: those of the first member that has them. */
export function mergeMemberSubPlans(members: readonly MappedMember[]): Diary['subPlans'] {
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

/** Corrections of days and baselines belong to figures that the sum makes anew. */
export function mergeMemberInflowEdits(members: readonly MappedMember[]): InflowEdits {
  const edits: InflowEdits = { items: {}, extra: [] };
  for (const {
    id: member,
    doc: { inflowEdits },
  } of members) {
    for (const [key, value] of Object.entries(inflowEdits?.items ?? {})) {
      if (key.startsWith('op:')) edits.items[`op:${member}~${key.slice(3)}`] = value;
    }
    for (const extra of inflowEdits?.extra ?? []) edits.extra.push({ ...extra, id: `${member}~${extra.id}` });
  }
  return edits;
}
