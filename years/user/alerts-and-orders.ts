/** Alerts and demo orders that a simulated user sets, and the checks whether the app handles them correctly. */
import type { Device } from '../device/device';
import { SeededRandom } from '../life/seeded-random';
import type { Difference } from '../life/checks/findings';
import { dayOf } from '../reference/days';
import type { ReferenceMarket } from '../reference/reference-market';
import { getCoinPrice } from '../world/prices';
import { LISTED_ASSETS } from '../world/listed-assets';
import { hasNoFailures } from '../world/source-failures';
import { UserAlerts } from './user-alerts';
import type { Scenario } from './scenario';
import { DemoOrders } from './demo-orders';

const HOUR_MS = 3_600_000;

/** What the checks need to know about the market. */
export interface MarketObserver {
  now(): number;
  /** Whether all data sources worked without failures in this time. */
  isQuiet(from: number, to: number): boolean;
  /**
   * Returns the right closing prices of a coin in dollars. There may be several, for example if the user has changed
   * the time zone.
   */
  closes(coin: string, day: string): readonly number[];
  /** Whether the user changes the time zone, so that some days are longer or shorter. */
  travels: boolean;
}

/** What an action with an alert or an order needs: the coin and its price, the user's device, and random numbers. */
export interface CoinContext {
  chance: SeededRandom;
  coin: string;
  /** The current price in dollars. */
  price: number;
  device: Device;
}

type AlertOrOrderAction = (waits: AlertsAndOrders, glance: CoinContext) => string | null | Promise<string | null>;

/**
 * The actions with their probabilities in per cent. The sum is less than 100, because some visits have no such action.
 */
const ACTIONS: readonly (readonly [often: number, does: AlertOrOrderAction])[] = [
  [20, ({ alerts }, glance) => alerts.addAlert(glance, 'price', 'once')],
  [20, ({ orders }, glance) => orders.place(glance, 'limit')],
  [10, ({ alerts, orders }, glance) => orders.cancelRandomOrder(glance) ?? alerts.removeRandomAlert(glance)],
  [4, ({ alerts }, glance) => alerts.addAlert(glance, 'price', 'daily')],
  [4, ({ alerts }, glance) => alerts.addAlert(glance, 'assetDay', 'once')],
  [6, ({ alerts }, glance) => alerts.addAlert(glance, 'assetDay', 'daily')],
  [6, ({ alerts }, glance) => alerts.addAlert(glance, 'jump', 'each')],
  [7, ({ orders }, glance) => orders.place(glance, 'stop')],
  [8, ({ orders }, glance) => orders.place(glance, 'market')],
];

export class AlertsAndOrders {
  readonly alerts: UserAlerts;
  readonly orders: DemoOrders;

  constructor(
    private readonly scenario: Pick<Scenario, 'assets' | 'troubles' | 'visits'>,
    private readonly now: () => number,
    market: Pick<ReferenceMarket, 'prices'>,
  ) {
    const watch: MarketObserver = {
      now,
      isQuiet: (from, to) => hasNoFailures(scenario.troubles, from, to),
      closes: (coin, day) => market.prices(coin, day),
      travels: scenario.visits.some(({ zone }) => zone),
    };
    this.alerts = new UserAlerts(watch);
    this.orders = new DemoOrders(watch);
  }

  /**
   * Performs a random action with an alert or an order and returns its description, or null if nothing was done.
   * Nothing is done if `mayChange` is false, which means that a change on this device could conflict with one on the
   * other device.
   */
  async performRandomAction(device: Device, mayChange: boolean): Promise<string | null> {
    // The choice depends on the time, so that a shortened scenario keeps the actions of the visits that remain.
    const chance = new SeededRandom(this.now() / HOUR_MS);
    const coin = chance.pick(this.scenario.assets.filter((asset) => !LISTED_ASSETS[asset]));
    let does = 100 * chance.next();
    if (!mayChange || !device.app.QZ.engine?.asset(coin)) return null;
    const deed = ACTIONS.find(([percent]) => (does -= percent) < 0);
    const told = await deed?.[1](this, { chance, coin, device, price: getCoinPrice(coin, this.now()) });
    return told ? `  ${told}` : null;
  }

  /**
   * Returns the first alert or order that the app handled wrongly, or null. The device must have all data and must have
   * been open for a while.
   */
  findFirstDifference({ app }: Device): Difference | null {
    const found = this.alerts.findFirstDifference(app) ?? this.orders.findFirstDifference(app);
    return found && { day: dayOf(this.now()), ...found };
  }
}
