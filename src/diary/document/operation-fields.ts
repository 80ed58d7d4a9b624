/**
 * Describes what each field of an operation contains. Code that renames, deletes or merges assets and categories finds
 * the references here, and the form finds the fields that it replaces.
 */
import type { Operation } from '../types';

/** References to assets and categories. "units" and "prices" are records by asset id. */
type Named = 'asset' | 'category' | 'units' | 'prices';

/**
 * All other fields belong to the form, which may also clear them, or to the app, which keeps them when the user edits
 * the operation.
 */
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
  // `did` exists only in a combined portfolio and already contains its asset ids and category names.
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
  return Object.entries(HELD).flatMap(([field, content]) =>
    (kinds as Held[]).includes(content) ? [field as Holding<K>] : [],
  );
}

/** The fields that contain an asset id. `fund` may also be "ext", which means money from outside the portfolio. */
export const ASSET_FIELDS = holding('asset');
export const CATEGORY_FIELDS = holding('category');
export const UNIT_FIELDS = holding('units');
export const PRICE_FIELDS = holding('prices');
/** All fields that the form writes or clears. */
export const FORM_FIELDS = holding('asset', 'category', 'units', 'prices', 'form');
