import { vc } from '../../app/vc';
import { highlightLiquidationPrice } from '../../charts/widgets/annotations/reference-lines';
import { QZ } from '../../foundation/qz';
import { formatTimeWithDayUnlessToday } from '../../market/datasets/texts';
import { ex } from '../../market/ex';
import {
  getCoinWithoutContractSize,
  getPricePerCoin,
  getLiquidationExchangeName,
  formatLiquidationTitle,
} from '../../market/liquidations/texts';
import type { Liquidation } from '../../market/liquidations/types';
import { toast } from '../../foundation/ui/toasts';
import { formatPrice } from '../../foundation/text/numbers';

/** Opens the coin's one-minute chart and marks the liquidation with a line. */
export function openLiquidationOnChart(
  liquidation: Omit<Liquidation, 'id'> | null | undefined,
  event?: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>,
): void {
  if (!liquidation) return;
  const ticker = getCoinWithoutContractSize(liquidation.sym);
  const exchange = ex.is(liquidation.ex) ? liquidation.ex : 'binance';
  const quote = { src: exchange, sym: ex.symFor(exchange, ticker, 'USDT'), name: ticker };
  const price = getPricePerCoin(liquidation);
  highlightLiquidationPrice({ ...liquidation, sym: ticker, price });
  toast(
    [
      formatLiquidationTitle({ ...liquidation, sym: ticker }),
      getLiquidationExchangeName(liquidation.ex),
      formatPrice(price),
      formatTimeWithDayUnlessToday(liquidation.at),
    ].join(' · '),
    '',
    5000,
  );
  if (QZ.term?.enabled())
    QZ.term.open({ q: quote, tf: '1m' }, { newTab: Boolean(event?.ctrlKey || event?.metaKey), tf: true });
  else vc.quoteSheet({ ...quote, tf: '1m' });
}
