/** Deposits, withdrawals, income, losses, moves between categories and corrections. */
import { dayAfter, dayOf } from '../reference/days';
import type { Action } from './actions';
import { isSplitMissing } from './splits';
import { isCurrency } from '../world/listed-assets';
import {
  type OperationActions,
  roundToDigits,
  findHolding,
  MAIN_STABLECOIN,
  pickByFraction,
  getOwnCurrencyFlow,
  type ActionContext,
  type TypedEntry,
  getTypedPrice,
  getFlow,
} from './operation-actions';

/**
 * Returns the deposit of a coin or stablecoin that was bought with a national currency. Some of these purchases have a
 * bank fee.
 */
function createFiatDeposit(
  asset: string,
  { which, size, other }: Action,
  { cats, market, day }: ActionContext,
): TypedEntry {
  const cat = pickByFraction(cats, other);
  const cur = pickByFraction(['RUB', 'RUB', 'EUR', 'KZT'], which);
  const dollarRate = roundToDigits((market.rates(cur, day)[0] ?? 80) * (1 + 0.03 * other), 4);
  const rubRate = asset === MAIN_STABLECOIN ? dollarRate : roundToDigits(dollarRate * market.getPrice(asset, day), 6);
  const rub = Math.round((625 + 6250 * size) * (cur === 'RUB' ? 80 : dollarRate));
  const rubFee = other < 0.5 ? Math.round(rub * 0.01) : null;
  const units = (rub - (rubFee ?? 0)) / rubRate;
  return {
    typed: { type: 'deposit', asset, cur, rub, rubRate, rubFee, cat },
    // The inflow is the value of the coin, whatever was paid for it.
    true: { moves: [{ asset, cat, units }], ...getFlow({ asset, units }, null) },
  };
}

export const TRANSFER_ACTIONS = {
  bring: (act, scene) => {
    const { which, size, other, money = MAIN_STABLECOIN } = act;
    const asset = which < 0.5 ? money : pickByFraction(scene.assets, which * 2);
    const cat = pickByFraction(scene.cats, other);
    const units = roundToDigits((1000 + 20_000 * size) / scene.market.getPrice(asset, scene.day), 4);
    const price = getTypedPrice(scene, asset, act);
    return {
      typed: { type: 'deposit', asset, qty: units, price, cat },
      true: { moves: [{ asset, cat, units }], ...getFlow({ asset, units }, price) },
    };
  },
  /**
   * Buys a national currency that the diary may not have yet. If the user types its price in dollars, the price is
   * rounded to two significant digits.
   */
  save: ({ which, size, other, priced }, { assets, cats, market, day }) => {
    const moneys = assets.filter(isCurrency);
    if (moneys.length === 0) return null;
    const [asset, cat] = [pickByFraction(moneys, which), pickByFraction(cats, other)];
    const price = roundToDigits(market.getPrice(asset, day), priced ? 2 : 6);
    const qty = roundToDigits((1000 + 20_000 * size) / price, 3);
    return {
      typed: { type: 'buy', asset, qty, price, cat, fund: 'ext' },
      isNew: true,
      isOpen: !priced,
      true: { moves: [{ asset, cat, units: qty }], money: qty * price, ...getOwnCurrencyFlow(asset, qty) },
    };
  },
  pay: (act, scene) => createFiatDeposit(MAIN_STABLECOIN, act, scene),
  payCoin: (act, scene) => createFiatDeposit(pickByFraction(scene.coins, act.other), act, scene),
  take: (act, scene) => {
    const from = findHolding(scene, [act.money ?? MAIN_STABLECOIN, ...scene.assets], act.which);
    if (!from) return null;
    const { asset, cat } = from;
    const qty = roundToDigits(from.units * 0.8 * act.size + 1e-6, 4);
    const price = getTypedPrice(scene, asset, act);
    return {
      typed: { type: 'withdraw', asset, qty, price, cat },
      true: { moves: [{ asset, cat, units: -qty }], ...getFlow({ asset, units: -qty }, price) },
    };
  },
  /** Adds units as income, such as interest, dividends or gifts. */
  gift: ({ which, size, other }, { assets, cats, market, day }) => {
    const asset = pickByFraction([...assets, MAIN_STABLECOIN], which);
    const cat = pickByFraction(cats, other);
    const qty = roundToDigits((1 + 300 * size) / market.getPrice(asset, day), 4);
    return { typed: { type: 'income', asset, qty, cat }, true: { moves: [{ asset, cat, units: qty }], money: 0 } };
  },
  lose: ({ which, size }, scene) => {
    const from = findHolding(scene, [MAIN_STABLECOIN, ...scene.assets], which);
    if (!from) return null;
    const { asset, cat } = from;
    const qty = roundToDigits(from.units * 0.1 * size + 1e-6, 4);
    return { typed: { type: 'loss', asset, qty, cat }, true: { moves: [{ asset, cat, units: -qty }], money: 0 } };
  },
  /** Moves USDT to another category. */
  move: ({ which, size, other }, scene) => {
    const { day, now } = scene;
    // After a change of the time zone, an operation of that day may be later than this one, so only units from the
    // day before are used.
    const since = day < dayOf(now) ? dayAfter(day, -1) : day;
    const from = findHolding({ ...scene, day: since }, [MAIN_STABLECOIN], which);
    const toCat = pickByFraction(scene.cats, other);
    if (!from?.cat || !toCat || toCat === from.cat) return null;
    const { asset, cat } = from;
    const value = roundToDigits(from.units * (0.1 + 0.8 * size), 4);
    const moves = [
      { asset, cat, units: -value },
      { asset, cat: toCat, units: value },
    ];
    return { typed: { type: 'realloc', fromCat: cat, toCat, value }, true: { moves, money: 0 } };
  },
  /** Corrects the quantity of an asset. The difference counts either as an inflow or outflow, or as a gain or loss. */
  count: (act, scene) => {
    const { which, size, other } = act;
    const there = findHolding(scene, [MAIN_STABLECOIN, ...scene.assets], which);
    if (!there?.cat || isSplitMissing(scene.truth, there.asset, scene.day)) return null;
    const { asset, cat } = there;
    const value = roundToDigits(scene.truth.getUnits(asset, scene.day, cat) + there.units * 0.1 * (2 * size - 1), 8);
    const asFlow = other < 0.5;
    return {
      typed: { type: 'adjust', asset, cat, value, asFlow },
      true: { moves: [], money: 0, counted: { asset, cat, units: value, asMoney: asFlow } },
    };
  },
} satisfies OperationActions;
