import type { Asset, Op, OpType } from '../diary/types';
import type { Markup } from '../foundation/text/markup';
import type { AverageQuote } from '../market/ex';
import type { Unsupported } from '../market/average/whole-lists';

/** What a new operation, or the edit of a stored one, begins with. */
export type OpPreset = Partial<Omit<Op, 'id' | 't' | 'type'>>;

export interface AssetFormOptions {
  /** The category to start with. */
  cat?: string;
  /** Begin without the first purchase. */
  noPosition?: boolean;
}

/** The sheets that write the diary, and the small answers that other screens need of them. */
export interface DiaryForms {
  /** A new operation of a type (a purchase when none is given), or the edit of a stored one. */
  opForm(type?: OpType | null, editId?: string | null, preset?: OpPreset): void;
  /** Shows what comes back, and asks, before it removes an operation. */
  deleteOp(id: string, done?: () => void): void;
  /** Is the operation a sale that ended a trade (its card can be shown)? */
  closedTrade(op: Op): boolean;
  /** The category that fits a kind of instrument; an empty text when the user has to pick one. */
  guessCat(kind: string): string;
  NO_CAT: string;
  /** A new asset, or the edit of one; `created` receives the new asset. */
  assetForm(id?: string | null, created?: ((asset: Asset) => void) | null, options?: AssetFormOptions): void;
  assetsManager(): void;
  /** Where the pair of an asset is quoted; an empty markup for money and TradingView's instruments. */
  marketListingHtml(asset: Partial<Asset> & { src?: string }, info: AverageQuote | Unsupported | null): Markup;
  /** An asset's units by exchange, when they lie on more than one. */
  exSpread(asset: Asset): Markup;
}
