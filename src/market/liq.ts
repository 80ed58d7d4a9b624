/**
 * The module `liq`: what pages, tiles, charts, alerts and bots need for liquidations. The implementation is in
 * `liquidations/`.
 */
import { QZ } from '../foundation/qz';
import { formatTimeWithDayUnlessToday } from './datasets/texts';
import {
  renderLiquidatedCoinIcon,
  renderExchangeIcon,
  tryNextExchangeIcon,
  showLoadedExchangeIcon,
} from './liquidations/badges';
import { refreshLiquidationTotal, renderLiquidationTotal } from './liquidations/total-24-hours';
import {
  describeActiveFilters,
  getLiquidationFilter,
  buildLiquidationQuery,
  buildSummaryPeriodQuery,
} from './liquidations/filter';
import { fetchLiquidationFeed, fetchLiquidationSummary } from './liquidations/requests';
import { createLiquidationAlertText, shouldReportLiquidation } from './liquidations/rules';
import {
  getLiquidationExchangeName,
  LIQUIDATION_EXCHANGE_OPTIONS,
  getPositionSideText,
  formatLiquidationAmount,
  formatShortLiquidationAmount,
} from './liquidations/texts';

export const liq = {
  feed: fetchLiquidationFeed,
  summary: fetchLiquidationSummary,
  refreshTile: refreshLiquidationTotal,
  tileLine: renderLiquidationTotal,
  EXS: LIQUIDATION_EXCHANGE_OPTIONS,
  usd: formatLiquidationAmount,
  usdS: formatShortLiquidationAmount,
  exName: getLiquidationExchangeName,
  sideText: getPositionSideText,
  timeOf: formatTimeWithDayUnlessToday,
  exIcon: renderExchangeIcon,
  coinIcon: renderLiquidatedCoinIcon,
  iconMiss: tryNextExchangeIcon,
  iconOk: showLoadedExchangeIcon,
  filt: getLiquidationFilter,
  activeOf: describeActiveFilters,
  query: buildLiquidationQuery,
  sumQuery: buildSummaryPeriodQuery,
  matches: shouldReportLiquidation,
  alertText: createLiquidationAlertText,
};
QZ.liq = liq;
