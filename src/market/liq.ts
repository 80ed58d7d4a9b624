/**
 * The module `liq`: what pages, tiles, charts, alerts and bots need for liquidations. The implementation is in
 * `liquidations/`.
 */
import { QZ } from '../foundation/qz';
import { coinIcon, exIcon, iconMiss, iconOk } from './liquidations/badges';
import { refreshTile, tileLine } from './liquidations/total-24-hours';
import { activeOf, filt, query, sumQuery } from './liquidations/filter';
import { feed, summary } from './liquidations/requests';
import { alertText, matches } from './liquidations/rules';
import { exName, EXS, sideText, timeOf, usd, usdS } from './liquidations/texts';

export const liq = {
  feed,
  summary,
  refreshTile,
  tileLine,
  EXS,
  usd,
  usdS,
  exName,
  sideText,
  timeOf,
  exIcon,
  coinIcon,
  iconMiss,
  iconOk,
  filt,
  activeOf,
  query,
  sumQuery,
  matches,
  alertText,
};
QZ.liq = liq;
