import type { Typed } from './deeds';

export function wordsOf({ type, d, asset, qty, price, fund, toAsset, toQty }: Typed): string {
  const paid = [price && `at ${price} $`, fund && `for ${fund}`, toAsset && `to ${toQty} ${toAsset}`].filter(Boolean);
  return [d, type, qty, asset, ...paid].join(' ');
}
