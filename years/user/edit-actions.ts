/** Edits and deletes operations, and changes the names and target shares of categories. */
import type { Device } from '../device/device';
import { scaleEntry } from '../reference/reference-ledger';
import { dayAfter, dayOf, endOf } from '../reference/days';
import { scaleToPrice, roundToDigits, pickByFraction, type ActionContext, type TypedFields } from './operation-actions';
import type { Action } from './actions';
import type { Portfolio } from './user-portfolios';
import { SHARE_SPLITS } from '../world/listed-assets';
import { describeOperation } from './describe-operation';

type EditAction = (act: Action, device: Device, portfolio: Portfolio, scene: ActionContext) => string;

/**
 * The category for the holdings of a trading bot, which the user enters now and then. No other operation uses this
 * category.
 */
const BOT_CATEGORY = 'Торговый бот';

/** The fields that grow in proportion with the size of an operation. */
const AMOUNTS = ['qty', 'toQty', 'fee', 'value', 'rub', 'rubFee'] as const;

function scaleAmounts(typed: TypedFields, share: number): Partial<TypedFields> {
  return Object.fromEntries(AMOUNTS.flatMap((field) => (typed[field] ? [[field, typed[field] * share]] : [])));
}

export const EDIT_ACTIONS = {
  correct: ({ which, size }, { app }, { truth, done }) => {
    const one = done[Math.floor(which * done.length)];
    const before = one && truth.entries.get(one.id);
    if (!one || !before || !app.hasOperation(one.id) || one.typed.type === 'compose') return 'has nothing to correct';
    const share = 0.5 + size;
    if (!truth.tryReplace(one.id, scaleEntry(before, share))) return 'has no other way to correct it';
    const amounts = scaleAmounts(one.typed, share);
    const stored = app.editOperation(one.id, amounts);
    const typed = { ...one.typed, ...amounts };
    if (typeof stored !== 'string') {
      one.typed = typed;
      return `corrects it to ${describeOperation(typed)}`;
    }
    truth.entries.set(one.id, before);
    return `is refused "${stored}": ${describeOperation(typed)}`;
  },
  /** Moves an operation to another day. */
  redate: ({ which, back }, { app }, { truth, done, cats }, { market, now }) => {
    const one = done[Math.floor(which * done.length)];
    const before = one && truth.entries.get(one.id);
    if (!one || !before || !app.hasOperation(one.id) || one.typed.type === 'compose') return 'has no day to correct';
    const { cat } = before.counted ?? {};
    if (cat && !cats.includes(cat)) return 'leaves what was counted in a category that is gone';
    const d = dayAfter(dayOf(now), -Math.max(1, back));
    // The simulated user moves no operation across a share split, because its quantity and price are in the units from
    // before or after that split.
    const ends = [one.typed.d, d].toSorted();
    const crosses = SHARE_SPLITS.some(({ asset, at }) => {
      const day = new Date(at).toISOString().slice(0, 10);
      return [one.typed.asset, one.typed.toAsset].includes(asset) && (ends[0] ?? '') < day && day <= (ends[1] ?? '');
    });
    if (crosses) return 'leaves what was before a split on its side of it';
    let moved = { ...before, day: d, at: endOf(d) };
    const { price: cost, fundPrice: paid = 1 } = app.getOperationPrices(one.id);
    // The app may replace the price by that of the new day, so that a purchase costs more or a sale brings less. The
    // category that pays must have enough money then, too, even if the app's price is slightly different.
    const { asset: traded = '' } = one.typed;
    const change = cost ? market.getPrice(traded, d) / cost : 1;
    const possible = [1, 0.99 * change, 1.01 * change].map((factor) => scaleToPrice(moved, traded, factor));
    if (!possible.every((entry) => truth.tryReplace(one.id, entry))) {
      truth.entries.set(one.id, before);
      return 'has no other day for it';
    }
    const from = one.typed.d;
    const stored = app.editOperation(one.id, { d, time: '23:59' });
    if (typeof stored !== 'string') {
      const { asset = '', price, fund, fundPrice = 1 } = stored;
      // When an operation is moved to another past day, the app stores no price of the coin that paid, so this coin
      // counts as a dollar.
      const moves = moved.moves.map((move) =>
        move.asset === fund ? { ...move, units: (move.units * paid) / fundPrice } : move,
      );
      moved = { ...moved, moves };
      truth.entries.set(one.id, moved);
      // An operation without a typed price gets the price of its new day, and one in a currency gets the exchange
      // rate of that day.
      if (!price) truth.entries.set(one.id, { ...moved, prices: undefined });
      else if (cost && price !== cost) {
        const then = market.getConfirmedPrice(asset, d, price);
        const prices = before.prices && { prices: { [asset]: then } };
        truth.entries.set(one.id, { ...scaleToPrice(moved, asset, then / cost), ...prices });
      }
      one.typed = { ...one.typed, d };
      return `puts what was on ${from} on its day: ${describeOperation(one.typed)}`;
    }
    truth.entries.set(one.id, before);
    return `is refused "${stored}" on ${d}: ${describeOperation(one.typed)}`;
  },
  compose: ({ which, size }, { app }, { truth, cats }, { coins, market, day, now }) => {
    const asset = pickByFraction(coins, which);
    if (cats.length === 0 || !app.QZ.engine?.asset(asset)) return 'has nothing to count in the bot';
    const units = roundToDigits((100 + 3000 * size) / market.getPrice(asset, day), 4);
    const id = app.setCategoryUnits(BOT_CATEGORY, asset, units)?.id;
    if (!id) return 'finds as much in the bot';
    const counted = { asset, cat: BOT_CATEGORY, units };
    truth.entries.set(id, { day: dayOf(now), at: now, moves: [], money: 0, counted });
    return `counts ${units} ${asset} in the bot`;
  },
  delete: ({ which }, { app }, { truth, done }) => {
    const place = Math.floor(which * done.length);
    const one = done[place];
    if (!one || !app.hasOperation(one.id) || !truth.tryReplace(one.id, null)) return 'has nothing to delete';
    done.splice(place, 1);
    app.removeOperation(one.id);
    return `deletes ${describeOperation(one.typed)}`;
  },
  rename: ({ which, size }, { app }, portfolio) => {
    const { truth, cats, plans } = portfolio;
    const place = Math.floor(which * cats.length);
    const before = cats[place];
    if (!before) return 'has no categories';
    const name = `${before.split(' ')[0]} ${Math.floor(size * 100)}`;
    if (cats.includes(name) || !app.renameCategory(before, name)) return `can't call ${before} ${name}`;
    cats[place] = name;
    truth.renameCategory(before, name);
    const share = plans.get(before);
    if (share !== undefined) plans.set(name, share);
    portfolio.replaceCategory(before, name);
    return `calls ${before} ${name}`;
  },
  /** Sets a category's target share, which leaves its holdings unchanged. */
  plan: ({ which, size }, { app }, { cats, plans }) => {
    const cat = cats[Math.floor(which * cats.length)];
    if (!cat) return 'has no categories';
    app.setCategoryPlan(cat, size);
    plans.set(cat, size);
    return `wants ${Math.round(100 * size)} % in ${cat}`;
  },
} satisfies Record<string, EditAction>;
