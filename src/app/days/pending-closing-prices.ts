/**
 * Whether the last closed day lacks closing prices of coins that may still arrive in a moment. Without these prices,
 * today's change would be calculated from the prices of an older day. Prices can be missing in a combined portfolio,
 * for example, if one of its members hasn't closed the day yet.
 */
import { isPricedByCryptoExchange } from '../../diary/document/price-sources';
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
