import { vc } from '../../app/vc';
import { setLiqFocus } from '../../charts/widgets/notes/lines';
import { QZ } from '../../foundation/qz';
import { ex } from '../../market/ex';
import { baseOf, getPricePerCoin, exName, formatLiquidationTitle, timeOf } from '../../market/liquidations/texts';
import type { Liquidation } from '../../market/liquidations/types';
import { toast } from '../../foundation/ui/toasts';
import { fmtPrice } from '../../foundation/text/numbers';

/** Opens the coin's one-minute chart and marks the liquidation with a line. */
export function openOnChart(
  one: Omit<Liquidation, 'id'> | null | undefined,
  event?: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>,
): void {
  if (!one) return;
  const sym = baseOf(one.sym);
  const src = ex.is(one.ex) ? one.ex : 'binance';
  const q = { src, sym: ex.symFor(src, sym, 'USDT'), name: sym };
  const price = getPricePerCoin(one);
  setLiqFocus({ ...one, sym, price });
  toast(
    [formatLiquidationTitle({ ...one, sym }), exName(one.ex), fmtPrice(price), timeOf(one.at)].join(' · '),
    '',
    5000,
  );
  if (QZ.term?.enabled())
    QZ.term.open({ q, tf: '1m' }, { newTab: Boolean(event?.ctrlKey || event?.metaKey), tf: true });
  else vc.quoteSheet({ ...q, tf: '1m' });
}
