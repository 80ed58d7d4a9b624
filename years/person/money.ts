/** What comes from outside and leaves again, with or without its money, and what moves within. */
import { dayAfter, dayOf } from '../truth/days';
import type { Act } from './acts';
import { isSplitUntold } from './splits';
import { isMoney } from '../world/shares';
import { type Deeds, digits, held, MONEY, one, ownIn, type Scene, type TypedEntry, typedPrice, worthOf } from './deeds';

/** Roubles, or another country's money, were paid, with the bank's fee. */
function paidFor(asset: string, { which, size, other }: Act, { cats, market, day }: Scene): TypedEntry {
  const cat = one(cats, other);
  const cur = one(['RUB', 'RUB', 'EUR', 'KZT'], which);
  const dollarRate = digits((market.rates(cur, day)[0] ?? 80) * (1 + 0.03 * other), 4);
  const rubRate = asset === MONEY ? dollarRate : digits(dollarRate * market.price(asset, day), 6);
  const rub = Math.round((625 + 6250 * size) * (cur === 'RUB' ? 80 : dollarRate));
  const rubFee = other < 0.5 ? Math.round(rub * 0.01) : null;
  const units = (rub - (rubFee ?? 0)) / rubRate;
  return {
    typed: { type: 'deposit', asset, cur, rub, rubRate, rubFee, cat },
    // Of a coin the money that came is what it was worth, whatever was paid for it.
    true: { moves: [{ asset, cat, units }], ...worthOf({ asset, units }, null) },
  };
}

export const MOVES = {
  bring: (act, scene) => {
    const { which, size, other, money = MONEY } = act;
    const asset = which < 0.5 ? money : one(scene.assets, which * 2);
    const cat = one(scene.cats, other);
    const units = digits((1000 + 20_000 * size) / scene.market.price(asset, scene.day), 4);
    const price = typedPrice(scene, asset, act);
    return {
      typed: { type: 'deposit', asset, qty: units, price, cat },
      true: { moves: [{ asset, cat, units }], ...worthOf({ asset, units }, price) },
    };
  },
  /** Roubles, tenge or złoty that somebody keeps, often new to the diary. Who types a dollar price knows it to two digits. */
  save: ({ which, size, other, priced }, { assets, cats, market, day }) => {
    const moneys = assets.filter(isMoney);
    if (moneys.length === 0) return null;
    const [asset, cat] = [one(moneys, which), one(cats, other)];
    const price = digits(market.price(asset, day), priced ? 2 : 6);
    const qty = digits((1000 + 20_000 * size) / price, 3);
    return {
      typed: { type: 'buy', asset, qty, price, cat, fund: 'ext' },
      isNew: true,
      isOpen: !priced,
      true: { moves: [{ asset, cat, units: qty }], money: qty * price, ...ownIn(asset, qty) },
    };
  },
  pay: (act, scene) => paidFor(MONEY, act, scene),
  payCoin: (act, scene) => paidFor(one(scene.coins, act.other), act, scene),
  take: (act, scene) => {
    const from = held(scene, [act.money ?? MONEY, ...scene.assets], act.which);
    if (!from) return null;
    const { asset, cat } = from;
    const qty = digits(from.units * 0.8 * act.size + 1e-6, 4);
    const price = typedPrice(scene, asset, act);
    return {
      typed: { type: 'withdraw', asset, qty, price, cat },
      true: { moves: [{ asset, cat, units: -qty }], ...worthOf({ asset, units: -qty }, price) },
    };
  },
  /** Interest, a dividend, a present. */
  gift: ({ which, size, other }, { assets, cats, market, day }) => {
    const asset = one([...assets, MONEY], which);
    const cat = one(cats, other);
    const qty = digits((1 + 300 * size) / market.price(asset, day), 4);
    return { typed: { type: 'income', asset, qty, cat }, true: { moves: [{ asset, cat, units: qty }], money: 0 } };
  },
  lose: ({ which, size }, scene) => {
    const from = held(scene, [MONEY, ...scene.assets], which);
    if (!from) return null;
    const { asset, cat } = from;
    const qty = digits(from.units * 0.1 * size + 1e-6, 4);
    return { typed: { type: 'loss', asset, qty, cat }, true: { moves: [{ asset, cat, units: -qty }], money: 0 } };
  },
  /** Dollars go to another category. */
  move: ({ which, size, other }, scene) => {
    const { day, now } = scene;
    // A traveller's evening of a past day may lie before another one's: what came on that day may not be there yet.
    const since = day < dayOf(now) ? dayAfter(day, -1) : day;
    const from = held({ ...scene, day: since }, [MONEY], which);
    const toCat = one(scene.cats, other);
    if (!from?.cat || !toCat || toCat === from.cat) return null;
    const { asset, cat } = from;
    const value = digits(from.units * (0.1 + 0.8 * size), 4);
    const moves = [
      { asset, cat, units: -value },
      { asset, cat: toCat, units: value },
    ];
    return { typed: { type: 'realloc', fromCat: cat, toCat, value }, true: { moves, money: 0 } };
  },
  /** Somebody counts, and finds a little more or less than was written down: money from outside, or a result. */
  count: (act, scene) => {
    const { which, size, other } = act;
    const there = held(scene, [MONEY, ...scene.assets], which);
    if (!there?.cat || isSplitUntold(scene.truth, there.asset, scene.day)) return null;
    const { asset, cat } = there;
    const value = digits(scene.truth.unitsOn(asset, scene.day, cat) + there.units * 0.1 * (2 * size - 1), 8);
    const asFlow = other < 0.5;
    return {
      typed: { type: 'adjust', asset, cat, value, asFlow },
      true: { moves: [], money: 0, counted: { asset, cat, units: value, asMoney: asFlow } },
    };
  },
} satisfies Deeds;
