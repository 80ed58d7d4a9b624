/**
 * Places and cancels orders in the demo account. Checks that each order is filled only once, when its price is reached,
 * and at a price that occurred.
 */
import type { Device } from '../device/device';
import type { Difference } from '../life/checks/findings';
import { type PriceLevel, canHaveReached, mustHaveReached } from '../reference/price-levels';
import { getCoinPrice, getPriceRange } from '../world/prices';
import { roundToDigits, pickByFraction } from './operation-actions';
import type { CoinContext, MarketObserver } from './alerts-and-orders';

type App = Device['app'];
type Traded = ReturnType<App['getDemoTrades']>;
type Fill = Traded['fills'][number];
type Type = Fill['type'];
type OrderDifference = Omit<Difference, 'day'>;

interface Order extends PriceLevel {
  id: string;
  type: Type;
  side: 'buy' | 'sell';
  units: number;
  /** For a take-profit or stop-loss: the order whose position it closes. */
  closes?: Order;
  /** Whether the order is filled or cancelled. */
  ended: boolean;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** How long the app may take to notice that the price has reached an order's level. */
const REACTION_MS = MINUTE_MS;
/** How long the coin's chart is open before an order is placed, so that the app has a current price. */
const CHART_OPEN_MS = 8000;
/** The value of an order in dollars. */
const ORDER_DOLLARS = 1000;
const PRICE_TOLERANCE = 0.003;
/** The greatest age of a price at which an order may be filled. */
const MAX_PRICE_AGE_MS = 10_000;
/**
 * The app may liquidate a short position only when the coin's price is at least this multiple of the price at which the
 * coin was sold.
 */
const LIQUIDATION_FACTOR = 1.98;

const describeOrder = ({ coin, side, type, units, above, price }: Order): string =>
  `${side} ${units} ${coin} ${type === 'market' ? 'at once' : `${above ? 'above' : 'below'} ${price} $`}`;

/** Returns the position after these fills: positive for units held, negative for a short position. */
function sumPosition(fills: readonly Fill[]): number {
  return fills.reduce((held, { side, qty }) => held + (side === 'buy' ? qty : -qty), 0);
}

export class DemoOrders {
  private readonly orders: Order[] = [];

  constructor(private readonly watch: MarketObserver) {}

  async place({ chance, coin, price: now, device }: CoinContext, type: Type): Promise<string> {
    const price = roundToDigits(now * (1 + (type === 'market' ? 0 : chance.between(-0.03, 0.03))), 5);
    const above = price > now;
    const side =
      type === 'market' ? chance.pick(['buy', 'sell'] as const) : (type === 'limit') === above ? 'sell' : 'buy';
    const units = roundToDigits(ORDER_DOLLARS / price, 4);
    const [near, far] = [1, 2].map((steps) => 0.01 * steps * (side === 'buy' ? 1 : -1)) as [number, number];
    const ends = type !== 'limit' &&
      chance.is(0.7) && {
        tp: roundToDigits(price * (1 + far), 5),
        sl: roundToDigits(price * (1 - near), 5),
      };
    const wish = { side, type, qty: units, ...(type !== 'market' && { price }), ...ends };
    const leaveChart = device.app.watchPrices([coin]);
    await device.clock.advance(CHART_OPEN_MS);
    const id = await device.clock.advanceUntilDone(device.app.placeOrder(coin, wish));
    leaveChart();
    const mayLackPrice = !device.online || !this.watch.isQuiet(this.watch.now() - HOUR_MS, this.watch.now());
    if (id.startsWith('refused') && mayLackPrice) return `${id} to ${side} ${coin} at once`;
    const order: Order = { id, coin, type, side, units, above, price, ended: false };
    this.orders.push(order);
    if (!ends) return `orders to ${describeOrder(order)}`;
    const closes = { coin, units, side: side === 'buy' ? 'sell' : 'buy', closes: order, ended: false } as const;
    this.orders.push({ ...closes, id: `${id}-tp`, type: 'limit', above: side === 'buy', price: ends.tp });
    this.orders.push({ ...closes, id: `${id}-sl`, type: 'stop', above: side === 'sell', price: ends.sl });
    return `orders to ${describeOrder(order)}, and to end that at ${ends.tp} or ${ends.sl} $`;
  }

  cancelRandomOrder({ chance, device }: CoinContext): string | null {
    const open = this.orders.filter(({ ended, closes }) => !ended && !closes);
    const order = pickByFraction(open, chance.next()) as Order | undefined;
    if (!order) return null;
    order.ended = true;
    device.app.cancelOrder(order.id);
    return `no longer wants to ${describeOrder(order)}`;
  }

  private isOverdue(order: Order): boolean {
    const [from, to] = [this.watch.now() - REACTION_MS, this.watch.now()];
    return this.watch.isQuiet(from, to) && (order.type === 'market' || mustHaveReached(order, from, to));
  }

  /** Returns what the app did and what would have been right if a fill doesn't fit its order, otherwise null. */
  private findFillFault(order: Order, fill: Fill): Pick<OrderDifference, 'app' | 'truth'> | null {
    const isQuiet = this.watch.isQuiet(fill.at - HOUR_MS, fill.at);
    const seen = getCoinPrice(order.coin, fill.at);
    const told = `${fill.qty} at ${fill.price} $`;
    const isWhole = order.closes ? fill.qty <= order.units : fill.qty === order.units;
    const hasCause = order.type === 'market' || !isQuiet || canHaveReached(order, fill.at);
    // A limit order never gets a worse price than its limit.
    const isWorse = order.type === 'limit' && (fill.price / order.price - 1) * (order.above ? 1 : -1) < -1e-9;
    if (!isWhole || !hasCause || isWorse) return { app: told, truth: `${order.units} while it costs ${seen} $` };
    const { l, h } = getPriceRange(order.coin, fill.at - MAX_PRICE_AGE_MS, fill.at);
    const isOwn = order.type !== 'market' && Math.abs(fill.price / order.price - 1) <= PRICE_TOLERANCE;
    const isNear = isOwn || (fill.price >= l * (1 - PRICE_TOLERANCE) && fill.price <= h * (1 + PRICE_TOLERANCE));
    return isQuiet && !isNear ? { app: told, truth: `at ${order.price} $` } : null;
  }

  /**
   * Returns whether a take-profit or stop-loss still has its whole position to close. This is certain only if the
   * newest fill is the one that opened the position, and if that fill didn't reduce an opposite position. Also returns
   * true for any other order. The newest fill comes first.
   */
  private hasPositionToClose({ closes }: Order, [last, ...before]: readonly Fill[]): boolean {
    return !closes || (last?.id === closes.id && sumPosition(before) * sumPosition([last]) >= 0);
  }

  private checkOrder(order: Order, { orders, fills }: Traded): Pick<OrderDifference, 'app' | 'truth'> | null {
    const made = fills.filter(({ id }) => id === order.id);
    const [fill] = made;
    if (made.length > 1) return { app: `filled ${made.length} times`, truth: 'filled once' };
    if (fill) {
      order.ended = true;
      return this.findFillFault(order, fill);
    }
    if (order.ended || (order.closes && !this.hasPositionToClose(order, fills))) return null;
    const status = orders.find(({ id }) => id === order.id)?.status ?? 'gone';
    if (status !== 'open') return { app: status, truth: 'open' };
    return this.isOverdue(order) ? { app: 'open', truth: 'reached' } : null;
  }

  /** Checks that the position is the sum of all fills, and that every fill belongs to an order or a liquidation. */
  private checkPosition(coin: string, { held, fills }: Traded): OrderDifference | null {
    const figure = `${coin} in the demo account`;
    const known = new Set(this.orders.map(({ id }) => id));
    const soldFrom = Math.min(...fills.filter(({ side, liq }) => side === 'sell' && !liq).map(({ price }) => price));
    const isLost = ({ liq, side, price }: Fill): boolean =>
      liq === true && side === 'buy' && price >= LIQUIDATION_FACTOR * soldFrom;
    const strange = fills.find((fill) => !known.has(fill.id) && !isLost(fill));
    if (strange) return { figure, app: `${strange.side} at ${strange.price} $`, truth: 'nobody asked for it' };
    const units = sumPosition(fills);
    return Math.abs(held - units) > 1e-6 * ORDER_DOLLARS ? { figure, app: held, truth: units } : null;
  }

  findFirstDifference(app: App): OrderDifference | null {
    for (const order of this.orders) {
      const found = this.checkOrder(order, app.getDemoTrades(order.coin));
      if (found) return { figure: `order to ${describeOrder(order)}`, ...found };
    }
    for (const coin of new Set(this.orders.map((order) => order.coin))) {
      const found = this.checkPosition(coin, app.getDemoTrades(coin));
      if (found) return found;
    }
    return null;
  }
}
