import { heldFiatCode } from '../../diary/document/quote-money';
import { engine } from '../../diary/engine';
import { type AmountKey, assetOf, type Draft, type OperationContext } from './draft';
import { fiatOf } from './national-money';
import { paidInCoins } from './payment';
import { tickerOf } from './tickers';

/** By field: the money that its amount counts in, whose sign may be typed with it. */
export function countedIn(ground: OperationContext, draft: Draft): Partial<Record<AmountKey, string | null>> {
  const moneyOf = (id: string | undefined): string | null => {
    const asset = assetOf(ground, id);
    // A share may be called like some money.
    return heldFiatCode(asset) ?? (engine.isTv(asset) ? null : (asset?.ticker ?? tickerOf(id)));
  };
  const [units, national] = [moneyOf(draft.asset), fiatOf(draft)];
  const paid = paidInCoins(draft) ? moneyOf(draft.fund) : '$';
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
