/**
 * Sets the alerts of a simulated user. Checks that each alert is triggered when its condition is met, and repeated only
 * as often as its setting allows.
 */
import type { Device } from '../device/device';
import type { SeededRandom } from '../life/seeded-random';
import type { Difference } from '../life/checks/findings';
import { dayAfter, dayOf } from '../reference/days';
import { type PriceLevel, canHaveReached, mustHaveReached } from '../reference/price-levels';
import { getCoinPrice, getPriceRange } from '../world/prices';
import { roundToDigits, pickByFraction } from './operation-actions';
import type { CoinContext, MarketObserver } from './alerts-and-orders';

type App = Device['app'];
type Fields = Parameters<App['setAlert']>[0];
type Repeat = Fields['repeat'];

interface Alert {
  id: string;
  coin: string;
  fields: Fields;
  words: string;
  made: number;
  /**
   * The times at which the alert was triggered and the check found this correct. They aren't checked again, because a
   * later change of the time zone would change the days that the check depends on.
   */
  told: Set<number>;
  /**
   * Whether the alert can't be triggered any more, because the user has deleted it or because it was set to be
   * triggered only once and has been.
   */
  ended: boolean;
}

interface AlertKind {
  fields(chance: SeededRandom, price: number): Omit<Fields, 'type' | 'repeat'>;
  /**
   * Returns the prices at which the alert must be triggered at the time `at`. If there are several, the app may use any
   * of them.
   */
  levels(alert: Alert, at: number, watch: MarketObserver): number[];
}

const MINUTE_MS = 60_000;
const DAY_MS = 1440 * MINUTE_MS;
/** How long the app may take to notice that a price has reached an alert's level. */
const REACTION_MS = MINUTE_MS;
/** The least number of minutes before the same alert about a sharp price move may be triggered again. */
const MIN_REPEAT_MINUTES = 15;

const isUp = ({ cond, dir }: Fields): boolean => cond === 'above' || dir === 'up';
const applyPercentChange = (price: number, fields: Fields): number =>
  price * (1 + ((isUp(fields) ? 1 : -1) * (fields.value ?? 0)) / 100);

const ALERT_KINDS = {
  price: {
    fields: (chance, price) => {
      const value = roundToDigits(price * (1 + chance.between(-0.03, 0.03)), 5);
      return { cond: value > price ? 'above' : 'below', value };
    },
    levels: ({ fields: { value = NaN } }) => [value],
  },
  assetDay: {
    fields: (chance) => ({ dir: chance.pick(['up', 'down']), value: chance.pick([0.5, 1, 2, 4]) }),
    // For a coin that isn't held, the app uses the market's change within 24 hours.
    levels: ({ coin, fields }, at, { closes, travels }) => {
      // With changing time zones, the day of the alert may have been another one.
      const before = (travels ? [-2, -1, 0] : [-1]).flatMap((days) => closes(coin, dayAfter(dayOf(at), days)));
      return [...before, getCoinPrice(coin, at - DAY_MS)].map((close) => applyPercentChange(close, fields));
    },
  },
  jump: {
    fields: (chance) => ({
      target: 'asset',
      dir: chance.pick(['up', 'down']),
      value: chance.pick([0.3, 0.6, 1]),
      window: chance.pick([5, 15, 60]),
    }),
    levels: ({ coin, fields }, at) => {
      const { l, h } = getPriceRange(coin, at - ((fields.window ?? 0) + 2) * MINUTE_MS, at);
      return [applyPercentChange(isUp(fields) ? l : h, fields)];
    },
  },
} satisfies Partial<Record<Fields['type'], AlertKind>>;

export class UserAlerts {
  private readonly alerts: Alert[] = [];

  constructor(private readonly watch: MarketObserver) {}

  addAlert({ chance, coin, price, device }: CoinContext, type: keyof typeof ALERT_KINDS, repeat: Repeat): string {
    const fields: Fields = { type, repeat, asset: coin, ...ALERT_KINDS[type].fields(chance, price) };
    const { cond = '', dir = '', value, window } = fields;
    const level = type === 'price' ? `${value} $` : `${value} %`;
    const words = [coin, cond, dir, level, window && `within ${window} minutes`, repeat !== 'once' && repeat];
    const alert = {
      coin,
      fields,
      words: words.filter(Boolean).join(' '),
      made: this.watch.now(),
      told: new Set<number>(),
      ended: false,
    };
    this.alerts.push({ ...alert, id: device.app.setAlert(fields) });
    return `wants to hear of ${alert.words}`;
  }

  removeRandomAlert({ chance, device }: CoinContext): string | null {
    const alert = pickByFraction(
      this.alerts.filter(({ ended }) => !ended),
      chance.next(),
    ) as Alert | undefined;
    if (!alert) return null;
    alert.ended = true;
    device.app.removeAlert(alert.id);
    return `no longer wants to hear of ${alert.words}`;
  }

  private canRepeat({ fields: { repeat, window = 0 } }: Alert, before: number, now: number): boolean {
    if (repeat === 'each') return now - before >= Math.max(MIN_REPEAT_MINUTES, window) * MINUTE_MS;
    return repeat === 'daily' && (this.watch.travels || dayOf(before) !== dayOf(now));
  }

  private levels(alert: Alert, at: number): PriceLevel[] {
    const { coin, fields } = alert;
    const kind: AlertKind = ALERT_KINDS[fields.type as keyof typeof ALERT_KINDS];
    return kind.levels(alert, at, this.watch).map((price) => ({ coin, above: isUp(fields), price }));
  }

  /**
   * Returns whether the app had a reason to trigger the alert at the time `at`. This is also assumed if data sources
   * failed within the hour before, because the app may have had wrong prices.
   */
  private hasCause(alert: Alert, at: number): boolean {
    return (
      !this.watch.isQuiet(at - 60 * MINUTE_MS, at) || this.levels(alert, at).some((level) => canHaveReached(level, at))
    );
  }

  private isOverdue(alert: Alert, told: readonly number[]): boolean {
    const now = this.watch.now();
    const last = told.at(-1);
    const rests = alert.ended || (last !== undefined && (this.watch.travels || !this.canRepeat(alert, last, now)));
    // The app may lack the prices from before it was opened, so it may miss a sharp move.
    if (rests || alert.fields.type === 'jump' || !this.watch.isQuiet(now - 60 * MINUTE_MS, now)) return false;
    const isNewDay = dayOf(now - 2 * REACTION_MS) !== dayOf(now);
    return !isNewDay && this.levels(alert, now).every((level) => mustHaveReached(level, now - REACTION_MS, now));
  }

  private checkAlert(alert: Alert, app: App): Omit<Difference, 'figure' | 'day'> | null {
    const told = app.listAlertHistory().flatMap((entry) => (entry.alert === alert.id ? [entry.t] : []));
    told.sort((a, b) => a - b);
    const again = told.find((at, place) => place > 0 && !this.canRepeat(alert, told[place - 1] ?? 0, at));
    if (again) return { app: `told again at ${new Date(again).toISOString()}`, truth: 'told before' };
    const wrong = told.find((at) => !alert.told.has(at) && !this.hasCause(alert, at));
    if (wrong) return { app: `told at ${getCoinPrice(alert.coin, wrong)} $`, truth: 'not reached' };
    for (const at of told) alert.told.add(at);
    if (!alert.ended && !app.listAlertIds().includes(alert.id)) return { app: 'gone', truth: 'there' };
    if (alert.fields.repeat === 'once' && told.length > 0) alert.ended = true;
    return this.isOverdue(alert, told) ? { app: 'silent', truth: 'reached' } : null;
  }

  findFirstDifference(app: App): Omit<Difference, 'day'> | null {
    for (const alert of this.alerts) {
      const found = this.checkAlert(alert, app);
      if (found) return { figure: `alert of ${alert.words}`, ...found };
    }
    return null;
  }
}
