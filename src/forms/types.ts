import type { Asset, Operation, OperationType } from '../diary/types';
import type { Markup } from '../foundation/text/markup';
import type { AverageQuote } from '../market/ex';
import type { UnsupportedPair } from '../market/average/average-pairs';
import type { InstrumentMatch } from './asset/instrument-search';

/** What a new operation, or the edit of a stored one, begins with. */
export type OpPreset = Partial<Omit<Operation, 'id' | 't' | 'type'>>;

export interface AssetFormOptions {
  /** The category to start with. */
  cat?: string;
  /** What it is, so that nobody has to look for it. */
  instrument?: InstrumentMatch;
  /** Begin without the first purchase. */
  noPosition?: boolean;
  /** The person has had it before the diary: nothing that stands there has paid for it. */
  heldBefore?: boolean;
}

/** The category in which an asset was found: its sheet and its actions then work inside it. */
export interface AssetContext {
  cat?: string;
}

export interface AssetBodyOptions {
  chart?: boolean;
  /** Closes what holds the body: before an action opens its own sheet, and after the asset was deleted. */
  close?(): void;
  /** Draws what holds the body anew. */
  reopen?(): void;
  /** All figures follow the ticks, not only the price. */
  live?: boolean;
  /** False when the host polls the asset's market itself. */
  watch?: boolean;
}

export interface AssetBody {
  refresh(): void;
  destroy(): void;
}

/** The sheets that write the diary, and the small answers that other screens need of them. */
export interface DiaryForms {
  /** A new operation of a type (a purchase when none is given), or the edit of a stored one. */
  opForm(type?: OperationType | null, editId?: string | null, preset?: OpPreset): void;
  /** Shows what comes back, and asks, before it removes an operation. */
  deleteOp(id: string, done?: () => void): void;
  /** Is the operation a sale that ended a trade (its card can be shown)? */
  closedTrade(op: Operation): boolean;
  /** The category that fits a kind of instrument; an empty text when the user has to pick one. */
  guessCat(kind: string): string;
  NO_CAT: string;
  /** A new asset, or the edit of one; `created` receives the new asset. */
  assetForm(id?: string | null, created?: ((asset: Asset) => void) | null, options?: AssetFormOptions): void;
  assetsManager(): void;
  /** Where the pair of an asset is quoted; an empty markup for money and TradingView's instruments. */
  marketListingHtml(asset: Partial<Asset> & { src?: string }, info: AverageQuote | UnsupportedPair | null): Markup;
  /** An asset's units by exchange, when they lie on more than one. */
  exSpread(asset: Asset): Markup;
  /** An asset's sheet, or its tab where the charts' workspace is on. */
  assetDetail(id: string, context?: AssetContext | null): void;
  /** Whether a share is still counted in the units of before a split: its loss is none, and its sheet offers to mend that. */
  missesSplit(asset: Asset): boolean;
  /** The same content inside any element. */
  assetBody(host: HTMLElement, id: string, context?: AssetContext | null, options?: AssetBodyOptions): AssetBody;
  assetActions(asset: Asset, cat: string | null, extraOpen: boolean): Markup;
  runAssetAction(action: string, asset: Asset, cat: string | null): void;
  /** One tile takes the place of another; answers whether the order changed. */
  moveAssetAction(asset: Asset, dragged: string, target: string): boolean;
  moveAsset(cat: string, id: string): void;
  removeFromCat(cat: string, id: string): void;
  deleteAsset(id: string, done?: () => void): void;
  /** All categories with their shares of the portfolio. */
  categoriesEditor(): void;
  /** The shares of the assets inside one category. */
  subPlanEditor(cat: string): void;
  /** One category's name, colour and composition. */
  categoryEditor(cat: string): void;
  deleteCategory(cat: string, done?: () => void): void;
}
