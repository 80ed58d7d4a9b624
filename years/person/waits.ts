/** Alerts and demo orders that a simulated user sets, and the checks whether the app handles them correctly. */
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

/** What the checks need to know about the market. */
export interface Watch {
  now(): number;
  /** Whether all data sources worked without failures in this time. */
  isQuiet(from: number, to: number): boolean;
  /** Closing prices in dollars. There are several if the user has changed the time zone. */
  closes(coin: string, day: string): readonly number[];
  /** Whether the user changes the time zone, so that some days are longer or shorter. */
  travels: boolean;
}

/** What the user sees when looking at a coin. */
export interface Glance {
  chance: SeededRandom;
  coin: string;
  /** The current price in dollars. */
  price: number;
  device: Device;
}

type Does = (waits: Waits, glance: Glance) => string | null | Promise<string | null>;

/** The actions with their probabilities in per cent. */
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

  /**
   * Maybe performs an action and returns its description. `mayChange` is false if this device lacks changes of another
   * one.
   */
  async act(device: Device, mayChange: boolean): Promise<string | null> {
    // The choice depends on the time, so that a shortened scenario keeps the actions of the visits that remain.
    const chance = new SeededRandom(this.now() / HOUR);
    const coin = chance.of(this.life.assets.filter((asset) => !SHARES[asset]));
    let does = 100 * chance.next();
    if (!mayChange || !device.app.QZ.engine?.asset(coin)) return null;
    const deed = DEEDS.find(([percent]) => (does -= percent) < 0);
    const told = await deed?.[1](this, { chance, coin, device, price: coinAt(coin, this.now()) });
    return told ? `  ${told}` : null;
  }

  /** Only for a device that has all data and has been open for a while. */
  first({ app }: Device): Difference | null {
    const found = this.alerts.first(app) ?? this.orders.first(app);
    return found && { day: dayOf(this.now()), ...found };
  }
}
