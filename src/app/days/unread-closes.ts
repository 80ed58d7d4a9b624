/**
 * A combined portfolio's members close a day one by one, each with what it holds: whoever wasn't opened since leaves it without the
 * prices of some coins. Until the exchanges were asked for them they are unread: today's change would count from an older day.
 */
import { onExchange } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import { SECOND } from '../../foundation/time/durations';
import { series } from '../../market/series';
import { state } from '../state';
import { isWorthWaiting } from '../worth-waiting';

export function areClosesAwaited(): boolean {
  const last = engine.lastClosed()?.d;
  const areMissing = engine.missingCloses().some(({ d, id, seen }) => {
    const coin = d === last && !seen ? engine.asset(id) : null;
    return onExchange(coin) && !series.isUntraded(engine.mk(coin), d);
  });
  return isWorthWaiting('closes', areMissing, { most: 15 * SECOND, refused: () => state.online === false });
}
