/** What is done to whole categories: one is filled at the fund's expense, and one is given up. */
import type { Device } from '../device/device';
import type { Entry } from '../truth/ledger';
import { dayOf } from '../truth/days';
import { digits, MONEY, one, SAME, type Scene } from './deeds';
import type { Act } from './life';
import type { Portfolio } from './portfolios';

/** Nothing is entered into it: all that lies there was counted. */
const BASKET = 'Корзина';
/** Whoever has fewer keeps them. */
const FEWEST = 3;

export const CATEGORIES = {
  /** Somebody says how much lies there, and the category that pays for purchases has paid for it. */
  fill: ({ which, size }, { app }, { truth, cats, homes }, { coins, market, now, knows }) => {
    const day = dayOf(now);
    const known = coins.filter((coin) => app.QZ.engine?.asset(coin));
    if (!knows || cats.length === 0 || known.length === 0) return 'has nothing to put into the basket';
    const asset = one(known, which);
    const price = market.price(asset, day);
    const there = truth.unitsOn(asset, day, BASKET);
    const most = there + (0.9 * truth.unitsOn(MONEY, day, homes.fund)) / price;
    const units = digits(most * size, 4);
    if (most * price < 1) return 'has no money for the basket';
    const stored = app.compose(BASKET, asset, units);
    if (!stored) return 'finds as much in the basket';
    // What a unit cost is what the app saw, if that was true.
    const told = stored.prices?.[asset] ?? 0;
    const paid = Math.abs(told / market.nearest(asset, day, told) - 1) < SAME ? told : price;
    const counted = { asset, cat: BASKET, units, paidWith: { asset: MONEY, cat: homes.fund, units: paid } };
    truth.entries.set(stored.id, { day, at: now, moves: [], money: 0, counted });
    return `wants ${units} ${asset} in the basket, for ${paid} $ each from ${homes.fund}`;
  },
  giveUp: ({ which, other, priced }, { app }, portfolio, { market, now, knows }) => {
    const { truth, cats, stakes } = portfolio;
    if (cats.length < FEWEST) return 'keeps its categories';
    const day = dayOf(now);
    const cat = one(cats, which);
    const heir = one(
      cats.filter((name) => name !== cat),
      other,
    );
    const earning = stakes.flatMap((id) => truth.entries.get(id)?.moves ?? []);
    // What earns would stop.
    const isEarning = earning.some(({ asset }) => truth.unitsOn(asset, day, cat) > 0);
    const mode = priced || isEarning || !knows ? 'move' : 'drop';
    for (const { id, asset = '', qty = 0, price = 0 } of app.deleteCategory(cat, heir, mode)) {
      if (mode === 'move') continue;
      const gone: Entry = {
        day,
        at: now,
        moves: [{ asset, cat, units: -qty }],
        money: 0,
        unpriced: { [asset]: -qty },
        prices: { [asset]: market.nearest(asset, day, price) },
      };
      truth.entries.set(id, gone);
    }
    truth.entries.set(`closing of ${cat}`, { day, at: now, moves: [], money: 0, closed: { cat, heir } });
    cats.splice(cats.indexOf(cat), 1);
    portfolio.replace(cat, heir);
    return `gives up ${cat}, and ${mode === 'move' ? 'puts what lies there into' : 'takes out what lies there, for'} ${heir}`;
  },
} satisfies Record<string, (act: Act, device: Device, portfolio: Portfolio, scene: Scene) => string>;
