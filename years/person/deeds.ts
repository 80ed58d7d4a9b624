/** What somebody does with money: each deed as it is typed into the app, and as it is. */
import type { Device } from '../device/device';
import { dayOf } from '../truth/days';
import type { Entry, Ledger } from '../truth/ledger';
import type { Market } from '../truth/market';
import type { Act, Deed } from './life';

export const MONEY = 'USDT';

export type Typed = Parameters<Device['app']['enter']>[0];

/** Null when there is nothing to do it with. */
export type Told = { typed: Typed; true: Entry } | null;

/** What there is at that moment. */
export interface Scene {
  truth: Ledger;
  /** What this person trades. */
  assets: readonly string[];
  market: Market;
  now: number;
  day: string;
}

const digits = (value: number, count: number): number => Number(value.toPrecision(count));

/** Without a typed price it counts at that of the moment, or, on an earlier day, at that of its end. */
function brought(
  { day, now, market }: Scene,
  asset: string,
  qty: number,
  typed: number | null,
): Pick<Entry, 'money' | 'unpriced'> {
  if (typed !== null || asset === MONEY || day === dayOf(now))
    return { money: qty * (typed ?? market.price(asset, day)) };
  return { money: 0, unpriced: { [asset]: qty } };
}

function held({ truth, day }: Scene, from: readonly string[], pick: number): [asset: string, units: number] | null {
  const all = from.map((asset) => [asset, truth.leastSince(asset, day)] as const).filter(([, units]) => units > 1e-6);
  const one = all[Math.floor(pick * all.length)];
  return one ? [...one] : null;
}

export const DEEDS: Record<Exclude<Deed, 'correct' | 'delete'>, (act: Act, scene: Scene) => Told> = {
  bring: ({ which, size, priced }, scene) => {
    const { assets, market, day } = scene;
    const asset = which < 0.5 ? MONEY : (assets[Math.floor(which * 2 * assets.length) % assets.length] as string);
    const price = market.price(asset, day);
    const qty = digits((1000 + 20_000 * size) / price, 4);
    const typedPrice = priced && asset !== MONEY ? digits(price, 6) : null;
    return {
      typed: { type: 'deposit', d: day, asset, qty, price: typedPrice },
      true: { day, moves: { [asset]: qty }, ...brought(scene, asset, qty, typedPrice) },
    };
  },
  buy: ({ which, size, other }, { truth, assets, market, day }) => {
    const asset = assets[Math.floor(which * assets.length)] as string;
    const price = digits(market.price(asset, day), 6);
    const money = truth.leastSince(MONEY, day);
    const inside = other < 0.8 && money > 10;
    const qty = digits(((inside ? money * 0.9 : 5000) * (0.05 + 0.9 * size)) / price, 4);
    const cost = qty * price;
    return {
      typed: { type: 'buy', d: day, asset, qty, price, fund: inside ? MONEY : 'ext' },
      true: { day, moves: { [asset]: qty, ...(inside && { [MONEY]: -cost }) }, money: inside ? 0 : cost },
    };
  },
  sell: ({ which, size, other }, scene) => {
    const { assets, market, day } = scene;
    const one = held(scene, assets, which);
    if (!one) return null;
    const [asset, units] = one;
    const price = digits(market.price(asset, day), 6);
    const qty = digits(units * (0.1 + 0.8 * size), 4);
    const inside = other < 0.8;
    return {
      typed: { type: 'sell', d: day, asset, qty, price, fund: inside ? MONEY : 'ext' },
      true: {
        day,
        moves: { [asset]: -qty, ...(inside && { [MONEY]: qty * price }) },
        money: inside ? 0 : -qty * price,
      },
    };
  },
  take: ({ which, size, priced }, scene) => {
    const { assets, market, day } = scene;
    const one = held(scene, [MONEY, ...assets], which);
    if (!one) return null;
    const [asset, units] = one;
    const qty = digits(units * 0.8 * size + 1e-6, 4);
    const price = priced && asset !== MONEY ? digits(market.price(asset, day), 6) : null;
    return {
      typed: { type: 'withdraw', d: day, asset, qty, price },
      true: { day, moves: { [asset]: -qty }, ...brought(scene, asset, -qty, price) },
    };
  },
  gift: ({ which, size }, { assets, market, day }) => {
    const asset = assets[Math.floor(which * assets.length)] as string;
    const qty = digits((1 + 300 * size) / market.price(asset, day), 4);
    return { typed: { type: 'income', d: day, asset, qty }, true: { day, moves: { [asset]: qty }, money: 0 } };
  },
  lose: ({ which, size }, scene) => {
    const one = held(scene, [MONEY, ...scene.assets], which);
    if (!one) return null;
    const { day } = scene;
    const [asset, units] = one;
    const qty = digits(units * 0.1 * size + 1e-6, 4);
    return { typed: { type: 'loss', d: day, asset, qty }, true: { day, moves: { [asset]: -qty }, money: 0 } };
  },
  swap: ({ which, size, other }, scene) => {
    const { assets, market, day } = scene;
    const one = held(scene, assets, which);
    const toAsset = assets[Math.floor(other * assets.length)] as string;
    if (!one || one[0] === toAsset) return null;
    const [asset, units] = one;
    const qty = digits(units * (0.1 + 0.8 * size), 4);
    const toQty = digits((qty * market.price(asset, day)) / market.price(toAsset, day), 5);
    return {
      typed: { type: 'transfer', d: day, asset, qty, toAsset, toQty },
      true: { day, moves: { [asset]: -qty, [toAsset]: toQty }, money: 0 },
    };
  },
};
