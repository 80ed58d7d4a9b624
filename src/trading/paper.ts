/**
 * The module `QZ.paper`: paper accounts (`account/`), the demo account and its prices (`demo/`), and the trading panel
 * (`panel/`).
 *
 * An order goes from the panel or from a chart (`chart/`) through `demo/trading-service.ts` to the account of the
 * chart: the demo account, or that of a replay. `account/` has all rules of trading, and works on a plain record. The
 * demo account's record is the setting `paper` of the diary. Only the leader tab fills its pending orders when prices
 * change. `account/account-events.ts` announces changes to panels and charts.
 */
import { QZ } from '../foundation/qz';
import { onRealTimePrice } from '../market/ticks/real-time-price';
import { Account } from './account/account';
import { MAX_FILLS } from './account/fill';
import { marginOf, MMR } from './account/margin';
import { on } from './account/account-events';
import { mergePaperRecords } from './account/merge-records';
import { FEE, FEES, LEVERAGES } from './account/record';
import { fillText, lines } from './account/texts';
import { demo, session, simSettings, START } from './demo/accounts';
import { check, feed, getDemoAccountStockTickers, watch } from './demo/price-feed';
import { livePrice } from './demo/prices';
import { panel } from './panel/trading-panel';
import { tradeSheet } from './panel/trading-sheet';
import { saveXlsx, xlsx } from './panel/account-workbook';

export const paperModule = {
  Account,
  START,
  FEE,
  FEES,
  LEVERAGES,
  MAX_FILLS,
  MMR,
  marginOf,
  joined: mergePaperRecords,
  on,
  demo,
  session,
  simSettings,
  livePrice,
  feed,
  check,
  watch,
  shares: getDemoAccountStockTickers,
  fillText,
  lines,
  panel,
  tradeSheet,
  xlsx,
  saveXlsx,
};
QZ.paper = paperModule;

onRealTimePrice(feed);

for (const event of ['live', 'quotes'] as const)
  QZ.on(event, () => {
    watch();
    check();
  });
// New daily candles can confirm a share split, after which a price that was on hold is accepted.
QZ.on('candles', check);
