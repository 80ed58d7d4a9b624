/**
 * Describes what each field of an operation contains, for example an asset or a category. Code that renames, deletes or
 * merges assets and categories uses this to find the references to them. The operation form uses it to find the fields
 * that it replaces when an edited operation is saved.
 */
import type { Operation } from '../types';

/**
 * What a field of an operation contains if it refers to assets or categories: an asset, a category, or a record of
 * units or prices by asset id.
 */
type NamedContent = 'asset' | 'category' | 'units' | 'prices';

/**
 * The kind of data that a field of an operation contains. `NamedContent` lists the kinds for assets, categories, units
 * and prices. For all other fields, "form" means that the operation form writes or clears the field. "app" means that
 * the app sets the field, and that it stays when the user edits the operation.
 */
type FieldContent = NamedContent | 'form' | 'app';

const FIELD_CONTENTS = {
  asset: 'asset',
  toAsset: 'asset',
  fund: 'asset',
  stable: 'asset',
  cat: 'category',
  payCat: 'category',
  fromCat: 'category',
  toCat: 'category',
  parts: 'units',
  changed: 'units',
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
  cost: 'form',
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
} as const satisfies Record<keyof Operation, FieldContent>;

type FieldsHolding<K extends FieldContent> = {
  [Field in keyof typeof FIELD_CONTENTS]: (typeof FIELD_CONTENTS)[Field] extends K ? Field : never;
}[keyof typeof FIELD_CONTENTS];

function listFieldsHolding<K extends FieldContent>(...kinds: K[]): readonly FieldsHolding<K>[] {
  return Object.entries(FIELD_CONTENTS).flatMap(([field, content]) =>
    (kinds as FieldContent[]).includes(content) ? [field as FieldsHolding<K>] : [],
  );
}

/** The fields that contain an asset id. `fund` may also be "ext", which means money from outside the portfolio. */
export const ASSET_FIELDS = listFieldsHolding('asset');
export const CATEGORY_FIELDS = listFieldsHolding('category');
export const UNIT_FIELDS = listFieldsHolding('units');
export const PRICE_FIELDS = listFieldsHolding('prices');
/** All fields of an operation that the operation form writes or clears. */
export const FORM_FIELDS = listFieldsHolding('asset', 'category', 'units', 'prices', 'form');
