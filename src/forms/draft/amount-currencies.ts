import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { type AmountField, findAsset, type OperationDraft, type OperationContext } from './operation-draft';
import { getFiatDepositCurrency } from './fiat-deposit';
import { isPaidWithPortfolioAsset } from './payment';
import { getAssetTickerOrId } from './asset-ticker';

/** Returns for each amount field the currency or coin that the user may type beside the number, as in "PLN 20". */
export function getAmountCurrencies(
  context: OperationContext,
  draft: OperationDraft,
): Partial<Record<AmountField, string | null>> {
  const getCurrency = (id: string | undefined): string | null => {
    const asset = findAsset(context, id);
    // A share's ticker may be the same as a currency's code, so the ticker of a share isn't used.
    return getNonDollarFiatCurrency(asset) ?? (engine.isTv(asset) ? null : (asset?.ticker ?? getAssetTickerOrId(id)));
  };
  const [assetCurrency, depositCurrency] = [getCurrency(draft.asset), getFiatDepositCurrency(draft)];
  const paymentCurrency = isPaidWithPortfolioAsset(draft) ? getCurrency(draft.fund) : '$';
  return {
    qty: assetCurrency,
    toQty: getCurrency(draft.toAsset),
    price: '$',
    sum: '$',
    value: draft.type === 'adjust' ? assetCurrency : '$',
    fee: draft.feeIn === 'asset' ? assetCurrency : paymentCurrency,
    rub: depositCurrency,
    rubRate: depositCurrency,
    rubFee: depositCurrency,
  };
}
