/**
 * Registers the sheets that change the diary, and functions that belong to them, on `QZ.forms`. Other folders add their
 * own sheets to the same object.
 */
import { QZ } from '../foundation/qz';
import { assetForm } from './asset/asset-form';
import { assetsManager } from './asset/asset-list';
import { closedTrade } from './operation/closed-trade';
import { deleteOp } from './operation/delete-operation-sheet';
import { guessCat, NO_CAT } from './category/guess-category';
import { opForm } from './operation/operation-form';
import type { DiaryForms } from './types';
import { exSpread, marketListingHtml } from './asset/market-listing';
import { assetBody } from './asset-sheet/asset-body';
import { assetDetail } from './asset-sheet/asset-sheet';
import { moveAssetAction } from './asset-sheet/tile-order';
import { assetActions, runAssetAction } from './asset-sheet/asset-actions';
import { findFirstMissedSplit } from './missed-splits';
import { categoriesEditor } from './plan/categories-sheet';
import { categoryEditor } from './plan/category-editor';
import { subPlanEditor } from './plan/shares-sheet';
import { deleteAsset } from './removal/delete-asset-sheet';
import { deleteCategory } from './removal/delete-category-sheet';
import { moveAsset } from './removal/move-asset-sheet';
import { removeFromCat } from './removal/remove-from-category-sheet';
import { cardShow, tradeCardData, tradeCardResult } from './trade-card/trade-card-data';
import { shareImage } from './trade-card/share-image';
import { tradeCardCanvas } from './trade-card/trade-card-view';
import { tradeCardCached, tradeCardCoin, tradeCardLocal } from './trade-card/trade-card-images';
import { tradeCard } from './trade-card/trade-card-sheet';
import './forms.css';

const diaryForms: DiaryForms = {
  opForm,
  deleteOp,
  closedTrade,
  assetForm,
  assetsManager,
  guessCat,
  NO_CAT,
  marketListingHtml,
  exSpread,
  assetDetail,
  missesSplit: (asset) => findFirstMissedSplit(asset) !== null,
  assetBody,
  assetActions,
  runAssetAction,
  moveAssetAction,
  moveAsset,
  removeFromCat,
  deleteAsset,
  categoriesEditor,
  subPlanEditor,
  categoryEditor,
  deleteCategory,
};

/** Trade cards: pictures of a purchase or sale that users can share. */
export const cardForms = {
  tradeCard,
  tradeCardData,
  tradeCardResult,
  tradeCardCanvas,
  tradeCardCached,
  tradeCardLocal,
  tradeCardCoin,
  cardShow,
  shareImage,
};

export const forms = Object.assign(QZ.forms ?? {}, diaryForms, cardForms);
QZ.forms = forms;
