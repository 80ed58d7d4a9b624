/**
 * Actions on whole categories: setting the holdings of a category, which the cash fund pays for, and deleting a
 * category.
 */
import type { Device } from '../device/device';
import { dayOf } from '../reference/days';
import {
  roundToDigits,
  MAIN_STABLECOIN,
  pickByFraction,
  OTHER_STABLECOINS,
  type ActionContext,
  FORM_OPEN_MS,
} from './operation-actions';
import type { Action } from './actions';
import type { Portfolio } from './user-portfolios';
import { isSplitMissing } from './splits';
import { endUncoveredStakes } from './stake-actions';

/** A category that is only changed by setting its holdings; no other operation belongs to it. */
const COUNTED_CATEGORY = 'Корзина';
/** A user with fewer categories deletes none. */
const MIN_CATEGORIES = 3;

export const CATEGORY_ACTIONS = {
  /** Sets how many units of an asset a category holds. The cash fund pays for the difference. */
  fill: async (act, { app, clock }, { truth, cats, homes, done }, { assets, coins, market, now, knows }) => {
    const { which, other, size } = act;
    const day = dayOf(now);
    const known = coins.filter((coin) => app.QZ.engine?.asset(coin));
    if (!knows || cats.length === 0 || known.length === 0) return 'has nothing to fill a category with';
    const cat = pickByFraction([COUNTED_CATEGORY, ...cats.filter((name) => name !== homes.fund)], other);
    const held = [...assets, MAIN_STABLECOIN, ...OTHER_STABLECOINS].filter((id) => truth.getUnits(id, day, cat));
    if (held.some((id) => isSplitMissing(truth, id, day))) return `leaves ${cat} as it is`;
    const asset = pickByFraction(known, which);
    const leaveForm = app.watchPrices([asset]);
    await clock.advance(FORM_OPEN_MS);
    leaveForm();
    const price = market.getPrice(asset, day);
    const there = truth.getUnits(asset, day, cat);
    const most = there + (0.9 * truth.getUnits(MAIN_STABLECOIN, day, homes.fund)) / price;
    const units = roundToDigits(most * size, 4);
    if (most * price < 1) return `has no money for ${cat}`;
    const stored = app.setCategoryUnits(cat, asset, units);
    if (!stored) return `finds as much in ${cat}`;
    const prices = Object.fromEntries(
      Object.entries(stored.prices ?? {}).map(([id, told]) => [id, market.getConfirmedPrice(id, day, told)]),
    );
    const filled = { cat, units: { [asset]: units }, prices, by: homes.fund };
    truth.entries.set(stored.id, { day, at: now, moves: [], money: 0, filled });
    done.push({ id: stored.id, typed: { type: 'compose', d: day, asset, cat } });
    return `wants ${units} ${asset} in ${cat}, for ${price} $ each from ${homes.fund}`;
  },
  giveUp: ({ which, other, priced }, { app }, portfolio, { market, now, knows }) => {
    const { truth, cats, done } = portfolio;
    if (cats.length < MIN_CATEGORIES) return 'keeps its categories';
    const day = dayOf(now);
    const cat = pickByFraction(cats, which);
    const others = cats.filter((name) => name !== cat);
    const heir = pickByFraction(others, other);
    const leaves = !priced && knows;
    const written = app.deleteCategory(cat, heir, leaves ? 'drop' : 'move');
    if (!written) return `finds no ${cat}`;
    for (const { asset = '' } of leaves ? written : [])
      endUncoveredStakes(portfolio, asset, truth.getUnitsOutside(asset, day, cat), day);
    for (const { id, type, asset = '', price = 0 } of written) {
      const qty = truth.getUnits(asset, day, cat);
      const gone = { asset, cat, units: -qty };
      const money = { unpriced: { [asset]: -qty }, prices: { [asset]: market.getNearestPrice(asset, day, price) } };
      const moves = leaves ? [gone] : [gone, { asset, cat: heir, units: qty }];
      truth.entries.set(id, { day, at: now, moves, money: 0, ...(leaves && money) });
      done.push({ id, typed: { type, d: day, asset, qty, ...(leaves ? { cat } : { fromCat: cat, toCat: heir }) } });
    }
    truth.entries.set(`closing of ${cat}`, { day, at: now, moves: [], money: 0, closed: { cat, heir } });
    cats.splice(cats.indexOf(cat), 1);
    portfolio.replaceCategory(cat, heir);
    return `gives up ${cat}, and ${leaves ? 'takes out what lies there, for' : 'puts what lies there into'} ${heir}`;
  },
} satisfies Record<
  string,
  (act: Action, device: Device, portfolio: Portfolio, scene: ActionContext) => string | Promise<string>
>;
