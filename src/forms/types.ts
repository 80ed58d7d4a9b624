/**
 * The types of the functions in `QZ.forms` that deal with operations, assets and categories, for example those that
 * open a form.
 */
import type { Asset, Operation, OperationType } from '../diary/types';
import type { Markup } from '../foundation/text/markup';
import type { AverageQuote } from '../market/ex';
import type { UnsupportedPair } from '../market/average/average-pairs';
import type { InstrumentMatch } from './asset/instrument-search';

/**
 * Values with which the form of an operation opens. For a stored operation, they replace the stored values in the form.
 */
export type OperationPreset = Partial<Omit<Operation, 'id' | 't' | 'type'>>;

export interface AssetFormOptions {
  /** The category that is selected when the form opens. */
  cat?: string;
  /** The instrument of the new asset. The form then opens without a search. */
  instrument?: InstrumentMatch;
  /** Opens the form without the fields for a first purchase. */
  noPosition?: boolean;
  /** Whether the user had the asset before the diary began. Its purchase then isn't paid from the portfolio. */
  heldBefore?: boolean;
}

/** The category from which the asset's sheet was opened. The sheet's actions then apply to this category. */
export interface AssetContext {
  cat?: string;
}

export interface AssetBodyOptions {
  chart?: boolean;
  /**
   * Closes the sheet that contains the asset. Called before an action opens its own sheet, and after the asset was
   * deleted.
   */
  close?(): void;
  /**
   * Renders the sheet or panel that contains the asset again, for example after one of the asset's operations was
   * deleted.
   */
  reopen?(): void;
  /** Whether each price update renders all figures of the asset again, and not only its price. */
  live?: boolean;
  /** Whether the asset's view polls the asset's price, which is the default. False if the caller polls it already. */
  watch?: boolean;
}

export interface AssetBody {
  refresh(): void;
  destroy(): void;
}

/** The sheets that change the diary, and some functions that other screens need. They are available as `QZ.forms`. */
export interface DiaryForms {
  /** Opens the form of a new operation, by default a purchase, or of the stored operation with the id `editId`. */
  opForm(type?: OperationType | null, editId?: string | null, preset?: OperationPreset): void;
  /** Shows how the holdings will change, and deletes the operation when the user confirms. */
  deleteOp(id: string, done?: () => void): void;
  /** Whether the operation is a sale for which a trade card with a result can be shown. */
  closedTrade(op: Operation): boolean;
  /** Returns the category that suits a kind of instrument, or an empty text if the user has to choose one. */
  guessCat(kind: string): string;
  /** The name of the default category for assets, which is used if the portfolio has no other suitable category. */
  NO_CAT: string;
  /** Opens the form of a new asset, or of the stored asset with this id. `created` is called with the new asset. */
  assetForm(id?: string | null, created?: ((asset: Asset) => void) | null, options?: AssetFormOptions): void;
  /** Opens the list of all assets. */
  assetsManager(): void;
  /**
   * Renders the names of the exchanges that list the asset's pair. `info` is null until the exchanges have responded.
   * The markup is empty for assets that have no such pair, for example currencies and instruments quoted on
   * TradingView.
   */
  marketListingHtml(asset: Partial<Asset> & { src?: string }, info: AverageQuote | UnsupportedPair | null): Markup;
  /** Renders how many units of the asset are held on each exchange. The markup is empty if all are in one place. */
  exSpread(asset: Asset): Markup;
  /** Opens an asset's sheet, or a tab of the charts workspace if the workspace can show the asset. */
  assetDetail(id: string, context?: AssetContext | null): void;
  /**
   * Whether a split of the share seems to be missing in the diary, so that the diary counts a wrong number of units.
   */
  missesSplit(asset: Asset): boolean;
  /**
   * Renders the content of an asset's sheet into `host` and keeps its prices current. The caller must call `destroy` on
   * the result when the content is no longer shown.
   */
  assetBody(host: HTMLElement, id: string, context?: AssetContext | null, options?: AssetBodyOptions): AssetBody;
  /**
   * Renders the buttons for the main actions on an asset, and also those for the other actions if `extraOpen` is set.
   */
  assetActions(asset: Asset, cat: string | null, extraOpen: boolean): Markup;
  runAssetAction(action: string, asset: Asset, cat: string | null): void;
  /** Moves an action to the place of another one. Returns whether the order has changed. */
  moveAssetAction(asset: Asset, dragged: string, target: string): boolean;
  moveAsset(cat: string, id: string): void;
  removeFromCat(cat: string, id: string): void;
  deleteAsset(id: string, done?: () => void): void;
  /** Opens the sheet with all categories and their planned shares of the portfolio. */
  categoriesEditor(): void;
  /** Opens the sheet with the planned shares of the assets in a category. */
  subPlanEditor(cat: string): void;
  /** Opens the sheet with a category's name, colour and composition. */
  categoryEditor(cat: string): void;
  deleteCategory(cat: string, done?: () => void): void;
}
