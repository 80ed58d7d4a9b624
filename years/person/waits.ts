/** A person who leaves alerts and orders of the demo account to wait for a price, and what must become of them. */
import type { Device } from '../device/device';
import { SeededRandom } from '../life/seeded-random';
import type { Difference } from '../life/checks/findings';
import { dayOf } from '../truth/days';
import type { Market } from '../truth/market';
import { coinAt } from '../world/prices';
import { SHARES } from '../world/shares';
import { isQuiet } from '../world/troubles';
import { Alerts } from './alerts';
import type { Life } from './life';
import { Orders } from './orders';

const HOUR = 3_600_000;

/** What those who wait know of the world. */
export interface Watch {
  now(): number;
  /** Every source told the truth meanwhile. */
  isQuiet(from: number, to: number): boolean;
  /** Dollars for a unit at the end of a day: several for whoever has travelled. */
  closes(coin: string, day: string): readonly number[];
  /** Somebody who travels has days of their own length. */
  travels: boolean;
}

/** What there is to do when somebody looks at a coin. */
export interface Glance {
  chance: SeededRandom;
  coin: string;
  /** What it costs. */
  price: number;
  device: Device;
}

type Does = (waits: Waits, glance: Glance) => string | null | Promise<string | null>;

/** How often each is done, in per cent. */
const DEEDS: readonly (readonly [often: number, does: Does])[] = [
  [20, ({ alerts }, glance) => alerts.set(glance, 'price', 'once')],
  [20, ({ orders }, glance) => orders.place(glance, 'limit')],
  [10, ({ alerts, orders }, glance) => orders.callOff(glance) ?? alerts.callOff(glance)],
  [4, ({ alerts }, glance) => alerts.set(glance, 'price', 'daily')],
  [4, ({ alerts }, glance) => alerts.set(glance, 'assetDay', 'once')],
  [6, ({ alerts }, glance) => alerts.set(glance, 'assetDay', 'daily')],
  [6, ({ alerts }, glance) => alerts.set(glance, 'jump', 'each')],
  [7, ({ orders }, glance) => orders.place(glance, 'stop')],
  [8, ({ orders }, glance) => orders.place(glance, 'market')],
];

export class Waits {
  readonly alerts: Alerts;
  readonly orders: Orders;

  constructor(
    private readonly life: Pick<Life, 'assets' | 'troubles' | 'visits'>,
    private readonly now: () => number,
    market: Pick<Market, 'prices'>,
  ) {
    const watch: Watch = {
      now,
      isQuiet: (from, to) => isQuiet(life.troubles, from, to),
      closes: (coin, day) => market.prices(coin, day),
      travels: life.visits.some(({ zone }) => zone),
    };
    this.alerts = new Alerts(watch);
    this.orders = new Orders(watch);
  }

  /** Tells in words what was done. `mayChange`: nobody else has done something that this device doesn't know. */
  async act(device: Device, mayChange: boolean): Promise<string | null> {
    // By the moment, so that a visit keeps its waits when others are left out.
    const chance = new SeededRandom(this.now() / HOUR);
    const coin = chance.of(this.life.assets.filter((asset) => !SHARES[asset]));
    let does = 100 * chance.next();
    if (!mayChange || !device.app.QZ.engine?.asset(coin)) return null;
    const deed = DEEDS.find(([often]) => (does -= often) < 0);
    const told = await deed?.[1](this, { chance, coin, device, price: coinAt(coin, this.now()) });
    return told ? `  ${told}` : null;
  }

  /** On a device that knows everything, and that was looked at for a while. */
  first({ app }: Device): Difference | null {
    const found = this.alerts.first(app) ?? this.orders.first(app);
    return found && { day: dayOf(this.now()), ...found };
  }
}
