/**
 * The module `QZ.paper`: paper accounts (`account/`), the demo account and its prices (`demo/`), and the trading panel
 * (`panel/`). Orders from the panel or from a chart go through `demo/trading-service.ts` to the demo account or to the
 * account of a replay. The demo account is stored in the diary's setting `paper`, and only the leader tab fills its
 * pending orders.
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { onRealTimePrice } from '../market/ticks/real-time-price';
import { PaperAccount } from './account/account';
import { MAX_FILLS } from './account/fill';
import { getPositionMargin, MAINTENANCE_MARGIN_RATE } from './account/margin';
import { listenForPaperAccountChanges } from './account/account-events';
import { mergePaperRecords } from './account/merge-records';
import { DEFAULT_FEE, FEE_OPTIONS, LEVERAGES } from './account/record';
import { createFillMessage, createPaperAccountLines } from './account/texts';
import {
  getDemoAccount,
  createReplayAccount,
  readLastReplaySettings,
  TEMPORARY_ACCOUNT_DEPOSIT,
} from './demo/accounts';
import {
  recheckDemoAccountPrices,
  passPriceToDemoAccount,
  getDemoAccountStockTickers,
  pollTradedInstruments,
} from './demo/price-feed';
import { getTradablePrice } from './demo/prices';
import { mountTradingPanel } from './panel/trading-panel';
import { openTradingSheet } from './panel/trading-sheet';
import { saveAccountWorkbook, createAccountWorkbook } from './panel/account-workbook';

export const paperModule = {
  Account: PaperAccount,
  START: TEMPORARY_ACCOUNT_DEPOSIT,
  FEE: DEFAULT_FEE,
  FEES: FEE_OPTIONS,
  LEVERAGES,
  MAX_FILLS,
  MMR: MAINTENANCE_MARGIN_RATE,
  marginOf: getPositionMargin,
  joined: mergePaperRecords,
  on: listenForPaperAccountChanges,
  demo: getDemoAccount,
  session: createReplayAccount,
  simSettings: readLastReplaySettings,
  livePrice: getTradablePrice,
  feed: passPriceToDemoAccount,
  check: recheckDemoAccountPrices,
  watch: pollTradedInstruments,
  shares: getDemoAccountStockTickers,
  fillText: createFillMessage,
  lines: createPaperAccountLines,
  panel: mountTradingPanel,
  tradeSheet: openTradingSheet,
  xlsx: createAccountWorkbook,
  saveXlsx: saveAccountWorkbook,
};
QZ.paper = paperModule;

onRealTimePrice(passPriceToDemoAccount);

for (const event of ['live', 'quotes'] as const)
  on(event, () => {
    pollTradedInstruments();
    recheckDemoAccountPrices();
  });
// New daily candles can confirm a share split, after which a price that was on hold is accepted.
on('candles', recheckDemoAccountPrices);
