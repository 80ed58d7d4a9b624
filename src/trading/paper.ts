/**
 * The module `QZ.paper`: paper accounts (`account/`), the demo account and its prices (`demo/`), and the trading panel
 * (`panel/`). Orders from the panel or from a chart go through `demo/trading-service.ts` to the demo account or to the
 * account of a replay. The demo account is stored in the diary's setting `paper`, and only the leader tab fills its
 * pending orders.
 */
import { on as onEvent } from '../foundation/bus';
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
  onEvent(event, () => {
    watch();
    check();
  });
// New daily candles can confirm a share split, after which a price that was on hold is accepted.
onEvent('candles', check);
