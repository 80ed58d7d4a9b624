/** The module `apiui`: the sheets and the card of linked portfolios. */
import { QZ } from '../foundation/qz';
import { renderAccountConnectionCard, redrawConnectionCards } from './sheets/card/connection-card';
import { openLinkedCategorySheet } from './sheets/categories/category-sheet';
import { renderAssetCategory, openAssetCategoryPicker, changeAssetCategory } from './sheets/categories/coin-category';
import { openExchangeKeySheet } from './sheets/connect/key-sheet';
import { removeUnusedKeys } from './sheets/connect/device-connections';
import { isLikelySecret } from './sheets/connect/secret';
import { openWalletSheet } from './sheets/connect/wallet-sheet';
import { listenToConnectionCards } from './sheets/listen-to-cards';
import { openConnectionMenu } from './sheets/connection-menu';
import { openLinkedOperationSheet } from './sheets/operation-sheet';
import { openEarnSheet } from './sheets/trade/earn-sheet';
import { openTradingIntro, renderTradingSafetyAdvice } from './sheets/trade/trading-intro';
import { openOrderSheet } from './sheets/trade/order-sheet';
import { OKX_HOSTS } from './vault/detect-exchange';
import './sheets/sheets.css';

export const apiui = {
  // These members connect an account or a wallet.
  OKX_HOSTS,
  connect: openExchangeKeySheet,
  wallet: openWalletSheet,
  looksSecret: isLikelySecret,
  forgetUnused: removeUnusedKeys,
  // These members belong to the card with the state of the connection.
  cardHtml: renderAccountConnectionCard,
  refresh: redrawConnectionCards,
  menu: openConnectionMenu,
  // These members are for trading.
  tradeIntro: openTradingIntro,
  tradeSafeHtml: renderTradingSafetyAdvice,
  tradeSheet: openOrderSheet,
  earnSheet: openEarnSheet,
  // These members show operations and the categories of coins.
  opSheet: openLinkedOperationSheet,
  assetCatHtml: renderAssetCategory,
  pickCat: openAssetCategoryPicker,
  setCat: changeAssetCategory,
  catSheet: openLinkedCategorySheet,
};

QZ.apiui = apiui;
if (typeof document !== 'undefined') listenToConnectionCards();
