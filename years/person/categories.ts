/** Actions on whole categories: one gets new holdings that the cash fund pays for, and one is deleted. */
import type { Device } from '../device/device';
import { dayOf } from '../truth/days';
import { digits, MONEY, one, OTHER_MONEY, type Scene, TYPING_MS } from './deeds';
import type { Act } from './acts';
import type { Portfolio } from './portfolios';
import { isSplitUntold } from './splits';
import { endWithout } from './stakes';

/** A category that is only changed by setting its holdings; no other operation belongs to it. */
const BASKET = 'Корзина';
/** A user with fewer categories deletes none. */
const FEWEST = 3;

export const CATEGORIES = {
  /** The user sets the holdings of a category. The cash fund pays for the difference. */
  fill: async (act, { app, clock }, { truth, cats, homes, done }, { assets, coins, market, now, knows }) => {
    const { which, other, size } = act;
    const day = dayOf(now);
    const known = coins.filter((coin) => app.QZ.engine?.asset(coin));
    if (!knows || cats.length === 0 || known.length === 0) return 'has nothing to fill a category with';
    const cat = one([BASKET, ...cats.filter((name) => name !== homes.fund)], other);
    const held = [...assets, MONEY, ...OTHER_MONEY].map((id) => [id, truth.unitsOn(id, day, cat)] as const);
    if (held.some(([id, units]) => units && isSplitUntold(truth, id, day))) return `leaves ${cat} as it is`;
    const asset = one(known, which);
    const leaveForm = app.watchPrices([asset]);
    await clock.pass(TYPING_MS);
    leaveForm();
    const price = market.price(asset, day);
    const there = truth.unitsOn(asset, day, cat);
    const most = there + (0.9 * truth.unitsOn(MONEY, day, homes.fund)) / price;
    const units = digits(most * size, 4);
    if (most * price < 1) return `has no money for ${cat}`;
    const stored = app.compose(cat, asset, units);
    if (!stored) return `finds as much in ${cat}`;
    const prices = Object.fromEntries(
      Object.entries(stored.prices ?? {}).map(([id, told]) => [id, market.seen(id, day, told)]),
    );
    const filled = { cat, units: { ...Object.fromEntries(held), [asset]: units }, prices, by: homes.fund };
    truth.entries.set(stored.id, { day, at: now, moves: [], money: 0, filled });
    done.push({ id: stored.id, typed: { type: 'compose', d: day, asset, cat } });
    return `wants ${units} ${asset} in ${cat}, for ${price} $ each from ${homes.fund}`;
  },
  giveUp: ({ which, other, priced }, { app }, portfolio, { market, now, knows }) => {
    const { truth, cats, done } = portfolio;
    if (cats.length < FEWEST) return 'keeps its categories';
    const day = dayOf(now);
    const cat = one(cats, which);
    const others = cats.filter((name) => name !== cat);
    const heir = one(others, other);
    const leaves = !priced && knows;
    const written = app.deleteCategory(cat, heir, leaves ? 'drop' : 'move');
    if (!written) return `finds no ${cat}`;
    for (const { asset = '' } of leaves ? written : [])
      endWithout(portfolio, asset, truth.unitsBeside(asset, day, cat), day);
    for (const { id, type, asset = '', price = 0 } of written) {
      const qty = truth.unitsOn(asset, day, cat);
      const gone = { asset, cat, units: -qty };
      const money = { unpriced: { [asset]: -qty }, prices: { [asset]: market.nearest(asset, day, price) } };
      const moves = leaves ? [gone] : [gone, { asset, cat: heir, units: qty }];
      truth.entries.set(id, { day, at: now, moves, money: 0, ...(leaves && money) });
      done.push({ id, typed: { type, d: day, asset, qty, ...(leaves ? { cat } : { fromCat: cat, toCat: heir }) } });
    }
    truth.entries.set(`closing of ${cat}`, { day, at: now, moves: [], money: 0, closed: { cat, heir } });
    cats.splice(cats.indexOf(cat), 1);
    portfolio.replace(cat, heir);
    return `gives up ${cat}, and ${leaves ? 'takes out what lies there, for' : 'puts what lies there into'} ${heir}`;
  },
} satisfies Record<string, (act: Act, device: Device, portfolio: Portfolio, scene: Scene) => string | Promise<string>>;
