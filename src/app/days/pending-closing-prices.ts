/**
 * Whether the last closed day lacks closing prices that an exchange may still report. This happens, for example, in a
 * combined portfolio: its members close days one by one, and the coins of a member that hasn't closed the day yet may
 * have no price. Without these prices, today's change would count from an older day.
 */
import { isPricedByCryptoExchange } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import { SECOND } from '../../foundation/time/durations';
import { series } from '../../market/series';
import { state } from '../state';
import { shouldKeepWaitingForValue } from '../keep-waiting';
import { listMissingPricesOfLastClosedDay } from './missing-closing-prices';

export function areClosingPricesPending(): boolean {
  const last = engine.get()?.days.at(-1)?.d ?? '';
  const areMissing = listMissingPricesOfLastClosedDay().some(({ id, hasLivePrice: seen }) => {
    const coin = seen ? null : engine.asset(id);
    return isPricedByCryptoExchange(coin) && !series.isUntraded(engine.mk(coin), last);
  });
  return shouldKeepWaitingForValue('closes', areMissing, {
    timeout: 15 * SECOND,
    hasFailedSince: () => state.online === false,
  });
}
