import { getHeldFiatCode } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { type AmountKey, findAsset, type OperationDraft, type OperationContext } from './draft';
import { fiatOf } from './fiat-deposit';
import { isPaidFromPortfolio } from './payment';
import { tickerOf } from './tickers';

/** Returns the currency of each amount field. The user may type its sign with the amount. */
export function getAmountCurrencies(
  ground: OperationContext,
  draft: OperationDraft,
): Partial<Record<AmountKey, string | null>> {
  const moneyOf = (id: string | undefined): string | null => {
    const asset = findAsset(ground, id);
    // A share's ticker may be the same as a currency's code.
    return getHeldFiatCode(asset) ?? (engine.isTv(asset) ? null : (asset?.ticker ?? tickerOf(id)));
  };
  const [units, national] = [moneyOf(draft.asset), fiatOf(draft)];
  const paid = isPaidFromPortfolio(draft) ? moneyOf(draft.fund) : '$';
  return {
    qty: units,
    toQty: moneyOf(draft.toAsset),
    price: '$',
    sum: '$',
    value: draft.type === 'adjust' ? units : '$',
    fee: draft.feeIn === 'asset' ? units : paid,
    rub: national,
    rubRate: national,
    rubFee: national,
  };
}
