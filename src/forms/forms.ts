/**
 * The module with the sheets that change the diary, on `QZ.forms`. Other folders add their own sheets to the same
 * object.
 */
import { QZ } from '../foundation/qz';
import { assetForm } from './asset/form';
import { assetsManager } from './asset/manager';
import { closedTrade } from './operation/closed-trade';
import { deleteOp } from './operation/delete';
import { guessCat, NO_CAT } from './category/guess';
import { opForm } from './operation/form';
import type { DiaryForms } from './types';
import { exSpread, marketListingHtml } from './asset/where-quoted';
import { assetBody } from './asset-sheet/body';
import { assetDetail } from './asset-sheet/sheet';
import { moveAssetAction } from './asset-sheet/tile-order';
import { assetActions, runAssetAction } from './asset-sheet/tiles';
import { findFirstMissedSplit } from './split';
import { categoriesEditor } from './plan/categories-sheet';
import { categoryEditor } from './plan/category-editor';
import { subPlanEditor } from './plan/shares-sheet';
import { deleteAsset } from './removal/delete-asset';
import { deleteCategory } from './removal/delete-category';
import { moveAsset } from './removal/move-asset';
import { removeFromCat } from './removal/remove-from-category';
import { cardShow, tradeCardData, tradeCardResult } from './trade-card/data';
import { shareImage } from './trade-card/share-image';
import { tradeCardCanvas } from './trade-card/view';
import { tradeCardCached, tradeCardCoin, tradeCardLocal } from './trade-card/pictures';
import { tradeCard } from './trade-card/sheet';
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
