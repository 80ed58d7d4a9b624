/** Describes an operation in the log of a scenario. */
import type { TypedFields } from './operation-actions';

export function describeOperation(typed: TypedFields): string {
  const { type, d, asset, qty, price, fund, toAsset, toQty, fee, feeIn, cat, payCat, fromCat, toCat, value, rub } =
    typed;
  const more = [
    price && `at ${price} $`,
    fund && `for ${fund}`,
    toAsset && `to ${toQty} ${toAsset}`,
    fee && `with a fee of ${fee} in its ${feeIn}`,
    rub && `for ${rub} ${typed.cur} at ${typed.rubRate}, ${typed.rubFee} of it the fee`,
    value && `${value}${typed.asFlow ? ' as money' : ''}`,
    cat && `in ${cat}`,
    payCat && `with that of ${payCat}`,
    fromCat && `from ${fromCat} to ${toCat}`,
  ];
  return [d, type, qty, asset, ...more].filter(Boolean).join(' ');
}
