/** Purchases, sales and conversions, some with a fee. */
import { dayOf } from '../truth/days';
import { isMoney } from '../world/shares';
import { type Deeds, digits, held, MONEY, one, ownIn, type Scene } from './deeds';
import type { Act } from './acts';

/** The exchange takes its fee in dollars or in units of the traded asset. */
function feeOf({ fee = 0 }: Act, qty: number, price: number) {
  if (!fee) return { typed: {}, units: 0, dollars: 0 };
  const inAsset = fee < 0.001;
  const paid = digits(fee * qty * (inAsset ? 1 : price), 3);
  return {
    typed: { fee: paid, feeIn: inAsset ? 'asset' : 'quote' } as const,
    units: inAsset ? paid : 0,
    dollars: inAsset ? 0 : paid,
  };
}

function priceOf({ market, day }: Scene, asset: string): number {
  return digits(market.price(asset, day), 6);
}

/** Whether the price is left to the form, which knows the current prices and all exchange rates. */
function isOpen({ priced, fee }: Act, { day, now }: Scene, asset: string): boolean {
  return !priced && !fee && (day === dayOf(now) || isMoney(asset));
}

export const TRADES = {
  buy: (act, scene) => {
    const { which, size, other, money: coin = MONEY } = act;
    const asset = one(scene.assets, which);
    const cat = one(scene.cats, other);
    const price = priceOf(scene, asset);
    const money = held(scene, [coin], size);
    const inside = other < 0.8 && money && money.units > 10 ? money : null;
    const qty = digits(((inside ? inside.units * 0.9 : 5000) * (0.05 + 0.9 * size)) / price, 4);
    const fee = feeOf(act, qty, price);
    const cost = qty * price + fee.dollars;
    const paid = inside ? [{ asset: coin, cat: inside.cat, units: -cost }] : [];
    return {
      typed: {
        type: 'buy',
        asset,
        qty,
        price,
        cat,
        ...fee.typed,
        ...(inside ? { fund: coin, payCat: inside.cat } : { fund: 'ext' }),
      },
      isOpen: isOpen(act, scene, asset),
      true: {
        moves: [{ asset, cat, units: qty - fee.units }, ...paid],
        money: inside ? 0 : cost,
        ...(!inside && ownIn(asset, cost / price)),
      },
    };
  },
  sell: (act, scene) => {
    const { which, size, other, money: coin = MONEY } = act;
    const from = held(scene, scene.assets, which);
    if (!from) return null;
    const { asset, cat } = from;
    const price = priceOf(scene, asset);
    const qty = digits(from.units * (0.1 + 0.8 * size), 4);
    const fee = feeOf(act, qty, price);
    const brings = qty * price - fee.dollars;
    const sold = { asset, cat, units: -qty - fee.units };
    const typed = { type: 'sell', asset, qty, price, cat, ...fee.typed } as const;
    const open = { isOpen: isOpen(act, scene, asset) };
    if (other >= 0.8) {
      const went = { money: -brings, ...ownIn(asset, -brings / price) };
      return { ...open, typed: { ...typed, fund: 'ext' }, true: { moves: [sold], ...went } };
    }
    const payCat = one(scene.cats, other);
    return {
      ...open,
      typed: { ...typed, fund: coin, payCat },
      true: { moves: [sold, { asset: coin, cat: payCat, units: brings }], money: 0 },
    };
  },
  /** The fee reduces the units that are received. */
  swap: ({ which, size, other, fee = 0, money }, scene) => {
    const from = held(scene, money ? [MONEY, money] : scene.assets, which);
    const toAsset = one([...scene.assets, money ?? MONEY], other);
    if (!from || from.asset === toAsset) return null;
    const { asset, cat } = from;
    const { market, day } = scene;
    const qty = digits(from.units * (0.1 + 0.8 * size), 4);
    const worth = qty * market.price(asset, day) * (1 - fee);
    const toQty = digits(worth / market.price(toAsset, day), 5);
    const moves = [
      { asset, cat, units: -qty },
      { asset: toAsset, cat, units: toQty },
    ];
    return { typed: { type: 'transfer', asset, qty, toAsset, toQty, cat }, true: { moves, money: 0 } };
  },
} satisfies Deeds;
