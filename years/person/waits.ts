/** A person who leaves alerts and orders of the demo account to wait for a price, and what must become of them. */
import type { Device } from '../device/device';
import { Chance } from '../life/chance';
import type { Difference } from '../life/checks/findings';
import { dayOf } from '../truth/days';
import { type Level, mayBeReached, mustBeReached } from '../truth/levels';
import { coinAt } from '../world/prices';
import { SHARES } from '../world/shares';
import type { Life } from './life';

const HOUR = 3_600_000;
/** So long an app has to notice a price. */
const NOTICES_MS = 60_000;
/** Dollars of an order. */
const SIZE = 1000;
/** Apart from its own price an order may get that of some seconds ago. */
const SAME = 0.003;
/** What was sold without being held is lost, with the money behind it, once it costs nearly twice as much. */
const LOST_AT = 1.98;

interface Wait extends Level {
  id: string;
  made: number;
  /** It has come about, or the person has called it off. */
  ended: boolean;
}

interface Order extends Wait {
  units: number;
}

const sideOf = ({ above }: Level): 'buy' | 'sell' => (above ? 'sell' : 'buy');
const wordsOf = ({ coin, above, price }: Level): string => `${coin} ${above ? 'above' : 'below'} ${price} $`;

export class Waits {
  private readonly alerts: Wait[] = [];
  private readonly orders: Order[] = [];

  constructor(
    private readonly life: Pick<Life, 'assets' | 'troubles'>,
    private readonly now: () => number,
  ) {}

  /** Every source told the truth meanwhile. */
  private isQuiet(from: number, to: number): boolean {
    return !this.life.troubles.some((trouble) => trouble.from < to && trouble.to > from);
  }

  /** Tells in words what was done. `mayChange`: nobody else has done something that this device doesn't know. */
  act({ app }: Device, mayChange: boolean): string | null {
    // By the moment, so that a visit keeps its waits when others are left out.
    const chance = new Chance(this.now() / HOUR);
    const coin = chance.of(this.life.assets.filter((asset) => !SHARES[asset]));
    const price = Number((coinAt(coin, this.now()) * (1 + chance.between(-0.03, 0.03))).toPrecision(5));
    const level = { coin, price, above: price > coinAt(coin, this.now()), made: this.now(), ended: false };
    const does = chance.next();
    if (!mayChange || !app.QZ.engine?.asset(coin) || does > 0.5) return null;
    if (does < 0.2) {
      this.alerts.push({ ...level, id: app.setAlert(coin, level.above ? 'above' : 'below', price) });
      return `  wants to hear of ${wordsOf(level)}`;
    }
    if (does < 0.4) {
      const units = Number((SIZE / price).toPrecision(4));
      const id = app.placeOrder(coin, sideOf(level), units, price);
      this.orders.push({ ...level, id, units });
      return `  orders to ${sideOf(level)} ${units} ${wordsOf(level)}`;
    }
    const open = [...this.alerts, ...this.orders].filter((wait) => !wait.ended);
    const one = open.length > 0 && chance.of(open);
    if (!one) return null;
    one.ended = true;
    if ('units' in one) app.cancelOrder(one.id);
    else app.removeAlert(one.id);
    return `  calls off ${wordsOf(one)}`;
  }

  /** On a device that knows everything, and that was looked at for a while. */
  first(device: Device): Difference | null {
    return this.alerted(device) ?? this.traded(device);
  }

  private difference(figure: string, app: unknown, truth: unknown): Difference {
    return { day: dayOf(this.now()), figure, app, truth };
  }

  private isOverdue(level: Level): boolean {
    const [from, to] = [this.now() - NOTICES_MS, this.now()];
    return this.isQuiet(from, to) && mustBeReached(level, from, to);
  }

  /** At a moment of which the app knew the prices. */
  private hasCause(level: Level, at: number): boolean {
    return !this.isQuiet(at - HOUR, at) || mayBeReached(level, at);
  }

  private alerted({ app }: Device): Difference | null {
    const there = app.alerts();
    for (const alert of this.alerts) {
      const name = `alert of ${wordsOf(alert)}`;
      const told = app.told().filter((entry) => entry.alert === alert.id);
      const [entry] = told;
      if (told.length > 1) return this.difference(name, `told ${told.length} times`, 'told once');
      if (entry && !this.hasCause(alert, entry.t))
        return this.difference(name, `told at ${coinAt(alert.coin, entry.t)} $`, 'not reached');
      if (!alert.ended && !there.includes(alert.id)) return this.difference(name, 'gone', 'there');
      if (entry) alert.ended = true;
      if (!alert.ended && this.isOverdue(alert)) return this.difference(name, 'silent', 'reached');
    }
    return null;
  }

  /** The lowest price at which somebody wanted to sell it. */
  private soldFrom(coin: string): number {
    return Math.min(...this.orders.filter((order) => order.above && order.coin === coin).map(({ price }) => price));
  }

  private traded({ app }: Device): Difference | null {
    const held = new Map<string, number>();
    for (const order of this.orders) {
      const name = `order to ${sideOf(order)} ${wordsOf(order)}`;
      const { orders, fills } = app.traded(order.coin);
      const made = fills.filter((fill) => fill.id === order.id);
      const [fill] = made;
      const status = orders.find(({ id }) => id === order.id)?.status ?? 'gone';
      if (made.length > 1) return this.difference(name, `filled ${made.length} times`, 'filled once');
      if (!fill && !order.ended && status !== 'open') return this.difference(name, status, 'open');
      if (fill) {
        const isBetter = (fill.price - order.price) * (order.above ? 1 : -1) >= -1e-9 * order.price;
        const seen = coinAt(order.coin, fill.at);
        if (!this.hasCause(order, fill.at) || !isBetter || fill.qty !== order.units)
          return this.difference(name, `${fill.qty} at ${fill.price} $`, `${order.units} while it costs ${seen} $`);
        const saw = this.isQuiet(fill.at - HOUR, fill.at);
        if (saw && Math.abs(fill.price / order.price - 1) > SAME && Math.abs(fill.price / seen - 1) > SAME)
          return this.difference(name, `at ${fill.price} $`, `at ${order.price} $`);
        held.set(order.coin, (held.get(order.coin) ?? 0) + fill.qty * (order.above ? -1 : 1));
        order.ended = true;
      }
      if (!order.ended && this.isOverdue(order)) return this.difference(name, 'open', 'reached');
    }
    for (const [coin, traded] of held) {
      const { held: app_, fills } = app.traded(coin);
      const lost = fills.filter(({ title, liq }) => liq && title === coin);
      const wrong = lost.find(({ side, price }) => side === 'sell' || price < LOST_AT * this.soldFrom(coin));
      if (wrong) return this.difference(`${coin} in the demo account`, `lost at ${wrong.price} $`, 'there');
      const units = lost.reduce((sum, { qty }) => sum + qty, traded);
      if (Math.abs(app_ - units) > 1e-6 * SIZE) return this.difference(`${coin} in the demo account`, app_, units);
    }
    return null;
  }
}
