/**
 * What the fields of an operation hold. Whoever renames, deletes or joins assets and categories asks here what names them,
 * and an edit what it replaces.
 */
import type { Operation } from '../types';

/** `units` and `prices` stand by asset. */
type Named = 'asset' | 'category' | 'units' | 'prices';

/** Any other field is the form's, which also clears it, or the app's, and stays whatever a person edits. */
type Held = Named | 'form' | 'app';

const HELD = {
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

  id: 'app',
  d: 'form',
  t: 'form',
  time: 'form',
  type: 'form',
  note: 'form',
  ex: 'form',
  imported: 'app',
  auto: 'app',
  gen: 'app',
  pf: 'app',
  api: 'app',
  run: 'app',
  // Made in the names of the sum that alone has it.
  did: 'app',
  qty: 'form',
  price: 'form',
  found: 'form',
  cost: 'app',
  fee: 'form',
  feeIn: 'form',
  fundPrice: 'form',
  cur: 'form',
  rub: 'form',
  rubRate: 'form',
  rubFee: 'form',
  toQty: 'form',
  rest: 'app',
  value: 'form',
  stablePrice: 'form',
  income: 'form',
  keepValue: 'app',
  source: 'form',
  m180: 'app',
  asFlow: 'form',
  times: 'form',
  stake: 'app',
} as const satisfies Record<keyof Operation, Held>;

type Holding<K extends Held> = {
  [Field in keyof typeof HELD]: (typeof HELD)[Field] extends K ? Field : never;
}[keyof typeof HELD];

function holding<K extends Held>(...kinds: K[]): readonly Holding<K>[] {
  return Object.entries(HELD).flatMap(([field, held]) =>
    (kinds as Held[]).includes(held) ? [field as Holding<K>] : [],
  );
}

/** `fund` may also say "ext": money from outside. */
export const ASSET_FIELDS = holding('asset');
export const CATEGORY_FIELDS = holding('category');
export const UNIT_FIELDS = holding('units');
export const PRICE_FIELDS = holding('prices');
/** All that a form writes or clears. */
export const FORM_FIELDS = holding('asset', 'category', 'units', 'prices', 'form');
