/**
 * The alerts of a simulated user. Checks that each is triggered when its condition is met, and as often as its setting
 * says.
 */
import type { Device } from '../device/device';
import type { SeededRandom } from '../life/seeded-random';
import type { Difference } from '../life/checks/findings';
import { dayAfter, dayOf } from '../truth/days';
import { type Level, mayBeReached, mustBeReached } from '../truth/levels';
import { coinAt, extremes } from '../world/prices';
import { digits, one } from './deeds';
import type { Glance, Watch } from './waits';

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
   * The times at which the alert was triggered correctly. They are stored because a change of the time zone changes the
   * days that the check depends on.
   */
  told: Set<number>;
  /** Whether the user has deleted the alert, or it was a single one and has been triggered. */
  ended: boolean;
}

interface Kind {
  fields(chance: SeededRandom, price: number): Omit<Fields, 'type' | 'repeat'>;
  /** The prices at which the alert must be triggered. Where there are several, the app may use any of them. */
  levels(alert: Alert, at: number, watch: Watch): number[];
}

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;
/** How long the app may take to notice a price. */
const NOTICES_MS = MINUTE;
/** The least number of minutes between two alerts about sharp moves. */
const LEAST_REST = 15;

const isUp = ({ cond, dir }: Fields): boolean => cond === 'above' || dir === 'up';
const changed = (price: number, fields: Fields): number =>
  price * (1 + ((isUp(fields) ? 1 : -1) * (fields.value ?? 0)) / 100);

const KINDS = {
  price: {
    fields: (chance, price) => {
      const value = digits(price * (1 + chance.between(-0.03, 0.03)), 5);
      return { cond: value > price ? 'above' : 'below', value };
    },
    levels: ({ fields: { value = NaN } }) => [value],
  },
  assetDay: {
    fields: (chance) => ({ dir: chance.of(['up', 'down']), value: chance.of([0.5, 1, 2, 4]) }),
    // For a coin that isn't held, the app uses the market's change within 24 hours.
    levels: ({ coin, fields }, at, { closes, travels }) => {
      // With changing time zones, the day of the alert may have been another one.
      const before = (travels ? [-2, -1, 0] : [-1]).flatMap((days) => closes(coin, dayAfter(dayOf(at), days)));
      return [...before, coinAt(coin, at - DAY)].map((close) => changed(close, fields));
    },
  },
  jump: {
    fields: (chance) => ({
      target: 'asset',
      dir: chance.of(['up', 'down']),
      value: chance.of([0.3, 0.6, 1]),
      window: chance.of([5, 15, 60]),
    }),
    levels: ({ coin, fields }, at) => {
      const { l, h } = extremes(coin, at - ((fields.window ?? 0) + 2) * MINUTE, at);
      return [changed(isUp(fields) ? l : h, fields)];
    },
  },
} satisfies Partial<Record<Fields['type'], Kind>>;

export class Alerts {
  private readonly alerts: Alert[] = [];

  constructor(private readonly watch: Watch) {}

  set({ chance, coin, price, device }: Glance, type: keyof typeof KINDS, repeat: Repeat): string {
    const fields: Fields = { type, repeat, asset: coin, ...KINDS[type].fields(chance, price) };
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

  callOff({ chance, device }: Glance): string | null {
    const alert = one(
      this.alerts.filter(({ ended }) => !ended),
      chance.next(),
    ) as Alert | undefined;
    if (!alert) return null;
    alert.ended = true;
    device.app.removeAlert(alert.id);
    return `no longer wants to hear of ${alert.words}`;
  }

  private mayTellAgain({ fields: { repeat, window = 0 } }: Alert, before: number, now: number): boolean {
    if (repeat === 'each') return now - before >= Math.max(LEAST_REST, window) * MINUTE;
    return repeat === 'daily' && (this.watch.travels || dayOf(before) !== dayOf(now));
  }

  private levels(alert: Alert, at: number): Level[] {
    const { coin, fields } = alert;
    const kind: Kind = KINDS[fields.type as keyof typeof KINDS];
    return kind.levels(alert, at, this.watch).map((price) => ({ coin, above: isUp(fields), price }));
  }

  /** Whether the alert's condition was met at this time, or data sources were failing, so that it can't be judged. */
  private hasCause(alert: Alert, at: number): boolean {
    return !this.watch.isQuiet(at - 60 * MINUTE, at) || this.levels(alert, at).some((level) => mayBeReached(level, at));
  }

  private isOverdue(alert: Alert, told: readonly number[]): boolean {
    const now = this.watch.now();
    const last = told.at(-1);
    const rests = alert.ended || (last !== undefined && (this.watch.travels || !this.mayTellAgain(alert, last, now)));
    // The app may lack the prices from before it was opened, so it may miss a sharp move.
    if (rests || alert.fields.type === 'jump' || !this.watch.isQuiet(now - 60 * MINUTE, now)) return false;
    const isNewDay = dayOf(now - 2 * NOTICES_MS) !== dayOf(now);
    return !isNewDay && this.levels(alert, now).every((level) => mustBeReached(level, now - NOTICES_MS, now));
  }

  private firstOf(alert: Alert, app: App): Omit<Difference, 'figure' | 'day'> | null {
    const told = app.told().flatMap((entry) => (entry.alert === alert.id ? [entry.t] : []));
    told.sort((a, b) => a - b);
    const again = told.find((at, place) => place > 0 && !this.mayTellAgain(alert, told[place - 1] ?? 0, at));
    if (again) return { app: `told again at ${new Date(again).toISOString()}`, truth: 'told before' };
    const wrong = told.find((at) => !alert.told.has(at) && !this.hasCause(alert, at));
    if (wrong) return { app: `told at ${coinAt(alert.coin, wrong)} $`, truth: 'not reached' };
    for (const at of told) alert.told.add(at);
    if (!alert.ended && !app.alerts().includes(alert.id)) return { app: 'gone', truth: 'there' };
    if (alert.fields.repeat === 'once' && told.length > 0) alert.ended = true;
    return this.isOverdue(alert, told) ? { app: 'silent', truth: 'reached' } : null;
  }

  first(app: App): Omit<Difference, 'day'> | null {
    for (const alert of this.alerts) {
      const found = this.firstOf(alert, app);
      if (found) return { figure: `alert of ${alert.words}`, ...found };
    }
    return null;
  }
}
