/**
 * Registers the sheets that change the diary, and functions that belong to them, on `QZ.forms`. Other folders add their
 * own sheets to the same object.
 */
import { QZ } from '../foundation/qz';
import { openAssetForm } from './asset/asset-form';
import { openAssetList } from './asset/asset-list';
import { isSaleWithResult } from './operation/closed-trade';
import { openOperationDeletionSheet } from './operation/delete-operation-sheet';
import { guessCategory, DEFAULT_ASSET_CATEGORY } from './category/guess-category';
import { openOperationEditor } from './operation/operation-form';
import type { DiaryForms } from './types';
import { renderHoldingsByExchange, renderMarketListing } from './asset/market-listing';
import { mountAssetBody } from './asset-sheet/asset-body';
import { openAssetSheet } from './asset-sheet/asset-sheet';
import { moveAssetAction } from './asset-sheet/tile-order';
import { renderAssetActions, runAssetAction } from './asset-sheet/asset-actions';
import { findFirstMissedSplit } from './missed-splits';
import { openCategoriesSheet } from './plan/categories-sheet';
import { openCategoryEditor } from './plan/category-editor';
import { openPlannedSharesSheet } from './plan/shares-sheet';
import { openAssetDeletionSheet } from './removal/delete-asset-sheet';
import { openCategoryDeletionSheet } from './removal/delete-category-sheet';
import { openMoveAssetSheet } from './removal/move-asset-sheet';
import { openRemoveFromCategorySheet } from './removal/remove-from-category-sheet';
import { getAmountsShownOnTradeCard, getTradeCardData, getTradeCardResult } from './trade-card/trade-card-data';
import { shareImage } from './trade-card/share-image';
import { drawTradeCard } from './trade-card/trade-card-view';
import { getCachedTradeCardImages, loadAssetLogo, loadTradeCardImages } from './trade-card/trade-card-images';
import { openTradeCard } from './trade-card/trade-card-sheet';
import './forms.css';

const diaryForms: DiaryForms = {
  opForm: openOperationEditor,
  deleteOp: openOperationDeletionSheet,
  closedTrade: isSaleWithResult,
  assetForm: openAssetForm,
  assetsManager: openAssetList,
  guessCat: guessCategory,
  NO_CAT: DEFAULT_ASSET_CATEGORY,
  marketListingHtml: renderMarketListing,
  exSpread: renderHoldingsByExchange,
  assetDetail: openAssetSheet,
  missesSplit: (asset) => findFirstMissedSplit(asset) !== null,
  assetBody: mountAssetBody,
  assetActions: renderAssetActions,
  runAssetAction,
  moveAssetAction,
  moveAsset: openMoveAssetSheet,
  removeFromCat: openRemoveFromCategorySheet,
  deleteAsset: openAssetDeletionSheet,
  categoriesEditor: openCategoriesSheet,
  subPlanEditor: openPlannedSharesSheet,
  categoryEditor: openCategoryEditor,
  deleteCategory: openCategoryDeletionSheet,
};

/** Trade cards: pictures of a purchase or sale that users can share. */
export const cardForms = {
  tradeCard: openTradeCard,
  tradeCardData: getTradeCardData,
  tradeCardResult: getTradeCardResult,
  tradeCardCanvas: drawTradeCard,
  tradeCardCached: getCachedTradeCardImages,
  tradeCardLocal: loadTradeCardImages,
  tradeCardCoin: loadAssetLogo,
  cardShow: getAmountsShownOnTradeCard,
  shareImage,
};

export const forms = Object.assign(QZ.forms ?? {}, diaryForms, cardForms);
QZ.forms = forms;
