/** Purchases, sales and conversions, some with a fee. */
import { dayOf } from '../reference/days';
import { isCurrency } from '../world/listed-assets';
import {
  type OperationActions,
  roundToDigits,
  findHolding,
  MAIN_STABLECOIN,
  pickByFraction,
  getOwnCurrencyFlow,
  type ActionContext,
} from './operation-actions';
import type { Action } from './actions';

/**
 * Returns the fee of a trade as the user types it, and what it costs in units of the traded asset or in dollars. Fees
 * below 0.1 % are taken in the asset, others in dollars.
 */
function createFee({ fee = 0 }: Action, qty: number, price: number) {
  if (!fee) return { typed: {}, units: 0, dollars: 0 };
  const inAsset = fee < 0.001;
  const paid = roundToDigits(fee * qty * (inAsset ? 1 : price), 3);
  return {
    typed: { fee: paid, feeIn: inAsset ? 'asset' : 'quote' } as const,
    units: inAsset ? paid : 0,
    dollars: inAsset ? 0 : paid,
  };
}

function getTradePrice({ market, day }: ActionContext, asset: string): number {
  return roundToDigits(market.getPrice(asset, day), 6);
}

/**
 * Returns whether the user leaves the price to the form. The form can find today's prices, and those of national
 * currencies for past days too.
 */
function isPriceLeftToForm({ priced, fee }: Action, { day, now }: ActionContext, asset: string): boolean {
  return !priced && !fee && (day === dayOf(now) || isCurrency(asset));
}

export const TRADE_ACTIONS = {
  buy: (act, scene) => {
    const { which, size, other, money: coin = MAIN_STABLECOIN } = act;
    const asset = pickByFraction(scene.assets, which);
    const cat = pickByFraction(scene.cats, other);
    const price = getTradePrice(scene, asset);
    const money = findHolding(scene, [coin], size);
    const inside = other < 0.8 && money && money.units > 10 ? money : null;
    const qty = roundToDigits(((inside ? inside.units * 0.9 : 5000) * (0.05 + 0.9 * size)) / price, 4);
    const fee = createFee(act, qty, price);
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
      isOpen: isPriceLeftToForm(act, scene, asset),
      true: {
        moves: [{ asset, cat, units: qty - fee.units }, ...paid],
        money: inside ? 0 : cost,
        ...(!inside && getOwnCurrencyFlow(asset, cost / price)),
      },
    };
  },
  sell: (act, scene) => {
    const { which, size, other, money: coin = MAIN_STABLECOIN } = act;
    const from = findHolding(scene, scene.assets, which);
    if (!from) return null;
    const { asset, cat } = from;
    const price = getTradePrice(scene, asset);
    const qty = roundToDigits(from.units * (0.1 + 0.8 * size), 4);
    const fee = createFee(act, qty, price);
    const brings = qty * price - fee.dollars;
    const sold = { asset, cat, units: -qty - fee.units };
    const typed = { type: 'sell', asset, qty, price, cat, ...fee.typed } as const;
    const open = { isOpen: isPriceLeftToForm(act, scene, asset) };
    if (other >= 0.8) {
      const went = { money: -brings, ...getOwnCurrencyFlow(asset, -brings / price) };
      return { ...open, typed: { ...typed, fund: 'ext' }, true: { moves: [sold], ...went } };
    }
    const payCat = pickByFraction(scene.cats, other);
    return {
      ...open,
      typed: { ...typed, fund: coin, payCat },
      true: { moves: [sold, { asset: coin, cat: payCat, units: brings }], money: 0 },
    };
  },
  /** Converts one asset into another. The fee reduces the units that are received. */
  swap: ({ which, size, other, fee = 0, money }, scene) => {
    const from = findHolding(scene, money ? [MAIN_STABLECOIN, money] : scene.assets, which);
    const toAsset = pickByFraction([...scene.assets, money ?? MAIN_STABLECOIN], other);
    if (!from || from.asset === toAsset) return null;
    const { asset, cat } = from;
    const { market, day } = scene;
    const qty = roundToDigits(from.units * (0.1 + 0.8 * size), 4);
    const worth = qty * market.getPrice(asset, day) * (1 - fee);
    const toQty = roundToDigits(worth / market.getPrice(toAsset, day), 5);
    const moves = [
      { asset, cat, units: -qty },
      { asset: toAsset, cat, units: toQty },
    ];
    return { typed: { type: 'transfer', asset, qty, toAsset, toQty, cat }, true: { moves, money: 0 } };
  },
} satisfies OperationActions;
