/** The module `apiui`: the sheets and the card of linked portfolios. */
import { QZ } from '../foundation/qz';
import { cardHtml, refresh } from './sheets/card/connection-card';
import { catSheet } from './sheets/categories/category-sheet';
import { assetCatHtml, pickCat, setCat } from './sheets/categories/coin-category';
import { connect } from './sheets/connect/key-sheet';
import { forgetUnused } from './sheets/connect/device-connections';
import { looksSecret } from './sheets/connect/secret';
import { openWalletSheet } from './sheets/connect/wallet-sheet';
import { listenToConnectionCards } from './sheets/listen-to-cards';
import { menu } from './sheets/connection-menu';
import { opSheet } from './sheets/operation-sheet';
import { earnSheet } from './sheets/trade/earn-sheet';
import { tradeIntro, tradeSafeHtml } from './sheets/trade/trading-intro';
import { tradeSheet } from './sheets/trade/order-sheet';
import { OKX_HOSTS } from './vault/detect-exchange';
import './sheets/sheets.css';

export const apiui = {
  // These members connect an account or a wallet.
  OKX_HOSTS,
  connect,
  wallet: openWalletSheet,
  looksSecret,
  forgetUnused,
  // These members belong to the card with the state of the connection.
  cardHtml,
  refresh,
  menu,
  // These members are for trading.
  tradeIntro,
  tradeSafeHtml,
  tradeSheet,
  earnSheet,
  // These members show operations and the categories of coins.
  opSheet,
  assetCatHtml,
  pickCat,
  setCat,
  catSheet,
};

QZ.apiui = apiui;
if (typeof document !== 'undefined') listenToConnectionCards();
