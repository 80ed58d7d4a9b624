/** Does in the app what a life says, and writes into the truth what really happened. */
import type { Device } from '../device/device';
import { dayAfter, dayOf } from '../truth/days';
import type { Entry, Ledger } from '../truth/ledger';
import type { Market } from '../truth/market';
import { SHARES } from '../world/shares';
import type { Act, Deed } from './life';

const MONEY = 'USDT';
const TYPING_MS = 8000;

type Typed = Parameters<Device['app']['enter']>[0];
/** The same deed twice: as it is typed into the app, and as it is. Null when there is nothing to do it with. */
type Told = { typed: Typed; true: Entry } | null;

function wordsOf({ type, d, asset, qty, price, fund, toAsset, toQty }: Typed): string {
  const paid = [price && `at ${price} $`, fund && `for ${fund}`, toAsset && `to ${toQty} ${toAsset}`].filter(Boolean);
  return [d, type, qty, asset, ...paid].join(' ');
}

function timesAsMuch({ day, moves, money, unpriced }: Entry, share: number): Entry {
  const times = (units: Entry['moves']) =>
    Object.fromEntries(Object.entries(units).map(([id, moved]) => [id, moved * share]));
  return { day, moves: times(moves), money: money * share, ...(unpriced && { unpriced: times(unpriced) }) };
}

const digits = (value: number, count: number): number => Number(value.toPrecision(count));

export class Person {
  private readonly done: { id: string; typed: Typed }[] = [];

  constructor(
    private readonly truth: Ledger,
    private readonly assets: readonly string[],
    private readonly market: Market,
    private readonly now: () => number,
  ) {}

  /** Without a typed price it counts at that of the moment, or, on an earlier day, at that of its end. */
  private brought(asset: string, qty: number, day: string, typed: number | null): Pick<Entry, 'money' | 'unpriced'> {
    if (typed !== null || asset === MONEY || day === dayOf(this.now()))
      return { money: qty * (typed ?? this.market.price(asset, day)) };
    return { money: 0, unpriced: { [asset]: qty } };
  }

  private heldOn(day: string, from: readonly string[], pick: number): [asset: string, units: number] | null {
    const held = from
      .map((asset) => [asset, this.truth.leastSince(asset, day)] as const)
      .filter(([, units]) => units > 1e-6);
    const one = held[Math.floor(pick * held.length)];
    return one ? [...one] : null;
  }

  private readonly deeds: Record<Exclude<Deed, 'correct' | 'delete'>, (act: Act, day: string) => Told> = {
    bring: ({ which, size, priced }, day) => {
      const asset =
        which < 0.5 ? MONEY : (this.assets[Math.floor(which * 2 * this.assets.length) % this.assets.length] as string);
      const price = this.market.price(asset, day);
      const qty = digits((1000 + 20_000 * size) / price, 4);
      const typedPrice = priced && asset !== MONEY ? digits(price, 6) : null;
      return {
        typed: { type: 'deposit', d: day, asset, qty, price: typedPrice },
        true: { day, moves: { [asset]: qty }, ...this.brought(asset, qty, day, typedPrice) },
      };
    },
    buy: ({ which, size, other }, day) => {
      const asset = this.assets[Math.floor(which * this.assets.length)] as string;
      const price = digits(this.market.price(asset, day), 6);
      const money = this.truth.leastSince(MONEY, day);
      const inside = other < 0.8 && money > 10;
      const qty = digits(((inside ? money * 0.9 : 5000) * (0.05 + 0.9 * size)) / price, 4);
      const cost = qty * price;
      return {
        typed: { type: 'buy', d: day, asset, qty, price, fund: inside ? MONEY : 'ext' },
        true: { day, moves: { [asset]: qty, ...(inside && { [MONEY]: -cost }) }, money: inside ? 0 : cost },
      };
    },
    sell: ({ which, size, other }, day) => {
      const held = this.heldOn(day, this.assets, which);
      if (!held) return null;
      const [asset, units] = held;
      const price = digits(this.market.price(asset, day), 6);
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
    take: ({ which, size, priced }, day) => {
      const held = this.heldOn(day, [MONEY, ...this.assets], which);
      if (!held) return null;
      const [asset, units] = held;
      const qty = digits(units * 0.8 * size + 1e-6, 4);
      const price = priced && asset !== MONEY ? digits(this.market.price(asset, day), 6) : null;
      return {
        typed: { type: 'withdraw', d: day, asset, qty, price },
        true: { day, moves: { [asset]: -qty }, ...this.brought(asset, -qty, day, price) },
      };
    },
    gift: ({ which, size }, day) => {
      const asset = this.assets[Math.floor(which * this.assets.length)] as string;
      const qty = digits((1 + 300 * size) / this.market.price(asset, day), 4);
      return { typed: { type: 'income', d: day, asset, qty }, true: { day, moves: { [asset]: qty }, money: 0 } };
    },
    lose: ({ which, size }, day) => {
      const held = this.heldOn(day, [MONEY, ...this.assets], which);
      if (!held) return null;
      const [asset, units] = held;
      const qty = digits(units * 0.1 * size + 1e-6, 4);
      return { typed: { type: 'loss', d: day, asset, qty }, true: { day, moves: { [asset]: -qty }, money: 0 } };
    },
    swap: ({ which, size, other }, day) => {
      const held = this.heldOn(day, this.assets, which);
      const toAsset = this.assets[Math.floor(other * this.assets.length)] as string;
      if (!held || held[0] === toAsset) return null;
      const [asset, units] = held;
      const qty = digits(units * (0.1 + 0.8 * size), 4);
      const toQty = digits((qty * this.market.price(asset, day)) / this.market.price(toAsset, day), 5);
      return {
        typed: { type: 'transfer', d: day, asset, qty, toAsset, toQty },
        true: { day, moves: { [asset]: -qty, [toAsset]: toQty }, money: 0 },
      };
    },
  };

  /** Tells in words what was done. */
  async act(act: Act, device: Device, mayChange: boolean): Promise<string> {
    if (act.does === 'correct') return mayChange ? this.correct(act, device) : 'leaves it as it is';
    if (act.does === 'delete') return mayChange ? this.delete(act, device) : 'leaves it as it is';
    const day = dayAfter(dayOf(this.now()), -act.back);
    // Without a connection nobody else can tell a price.
    const told = this.deeds[act.does](device.online ? act : { ...act, priced: true }, day);
    if (!told) return `has nothing to ${act.does}`;
    this.knowAssets(told.true, device);
    const leaveForm = device.app.openForm(Object.keys(told.true.moves));
    await device.clock.pass(TYPING_MS);
    leaveForm();
    // Late enough for whatever came on that day.
    const stored = device.app.enter({ ...told.typed, ...(act.back > 0 && { time: '23:59' }) });
    if (typeof stored === 'string') return `is refused "${stored}": ${wordsOf(told.typed)}`;
    this.truth.entries.set(stored.id, told.true);
    this.done.push({ id: stored.id, typed: told.typed });
    return `enters ${wordsOf(told.typed)}`;
  }

  /** Nobody can have owned less than nothing: such a change of the past isn't made. */
  private couldBe(id: string, instead: Entry | null): boolean {
    const { entries } = this.truth;
    const before = entries.get(id);
    if (!before) return false;
    if (instead) entries.set(id, instead);
    else entries.delete(id);
    if (!this.truth.owes()) return true;
    entries.set(id, before);
    return false;
  }

  private correct({ which, size }: Act, { app }: Device): string {
    const one = this.done[Math.floor(which * this.done.length)];
    const before = one && this.truth.entries.get(one.id);
    if (!one || !before || !app.shows(one.id)) return 'has nothing to correct';
    const share = 0.5 + size;
    const typed = {
      ...one.typed,
      qty: (one.typed.qty ?? 0) * share,
      toQty: one.typed.toQty && one.typed.toQty * share,
    };
    if (!this.couldBe(one.id, timesAsMuch(before, share))) return 'has no other way to correct it';
    const { qty, toQty } = typed;
    const stored = app.change(one.id, toQty ? { qty, toQty } : { qty });
    one.typed = typed;
    if (typeof stored !== 'string') return `corrects it to ${wordsOf(typed)}`;
    this.truth.entries.set(one.id, before);
    return `is refused "${stored}": ${wordsOf(typed)}`;
  }

  private delete({ which }: Act, { app }: Device): string {
    const place = Math.floor(which * this.done.length);
    const one = this.done[place];
    if (!one || !app.shows(one.id) || !this.couldBe(one.id, null)) return 'has nothing to delete';
    this.done.splice(place, 1);
    app.remove(one.id);
    return `deletes ${wordsOf(one.typed)}`;
  }

  private knowAssets({ moves }: Entry, { app }: Device): void {
    const fresh = Object.keys(moves).filter((asset) => !app.QZ.engine?.asset(asset));
    for (const asset of fresh) {
      if (asset === MONEY) app.QZ.engine?.ensureBuiltin(MONEY);
      else if (SHARES[asset])
        app.addAsset({ ticker: asset, source: 'tv', tvType: 'stock', cat: 'Акции', ...SHARES[asset] });
      else app.addAsset({ ticker: asset, sym: `${asset}USDT`, source: 'aggregate', cat: 'Монеты' });
    }
  }
}
