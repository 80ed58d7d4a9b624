/** What a dollar costs while nobody tells: as much as the person has just paid. */
import { heldMoney } from '../../diary/document/quote-money';
import { engine } from '../../diary/engine';
import type { NewOp } from '../../diary/types';
import { addDays, dayNow } from '../../foundation/time/days';
import { above } from './draft';

/** For so many days a dollar costs about the same. */
const GOOD_FOR = 30;

/** The first price of such money becomes the person's own rate, so the portfolio has a worth. Whoever tells one later goes before it. */
export function keepNamedRate({ asset, price, d }: NewOp): void {
  const money = heldMoney(engine.asset(asset));
  if (!money || !above(price) || engine.rate(money) !== null || d < addDays(dayNow(), -GOOD_FOR)) return;
  engine.setFiatCfg(money, { manual: 1 / price });
  engine.rebuild();
}
