/** What the fields of an operation name. Whoever renames, deletes or joins assets and categories asks here. */
import type { Op } from '../types';

/** `units` and `prices` stand by asset. */
type Named = 'asset' | 'category' | 'units' | 'prices';

const NAMED = {
  asset: 'asset',
  toAsset: 'asset',
  fund: 'asset',
  stable: 'asset',
  cat: 'category',
  payCat: 'category',
  fromCat: 'category',
  toCat: 'category',
  parts: 'units',
  prices: 'prices',

  id: null,
  d: null,
  t: null,
  time: null,
  type: null,
  note: null,
  ex: null,
  imported: null,
  auto: null,
  gen: null,
  pf: null,
  api: null,
  run: null,
  // Made in the names of the sum that alone has it.
  did: null,
  qty: null,
  price: null,
  cost: null,
  fee: null,
  feeIn: null,
  fundPrice: null,
  cur: null,
  rub: null,
  rubRate: null,
  rubFee: null,
  toQty: null,
  rest: null,
  value: null,
  stablePrice: null,
  income: null,
  keepValue: null,
  source: null,
  m180: null,
  asFlow: null,
  times: null,
  stake: null,
} as const satisfies Record<keyof Op, Named | null>;

type Naming<K extends Named> = {
  [Field in keyof typeof NAMED]: (typeof NAMED)[Field] extends K ? Field : never;
}[keyof typeof NAMED];

function naming<K extends Named>(kind: K): readonly Naming<K>[] {
  return Object.entries(NAMED).flatMap(([field, named]) => (named === kind ? [field as Naming<K>] : []));
}

/** `fund` may also say "ext": money from outside. */
export const ASSET_FIELDS = naming('asset');
export const CATEGORY_FIELDS = naming('category');
export const UNIT_FIELDS = naming('units');
export const PRICE_FIELDS = naming('prices');
