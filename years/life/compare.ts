/** Finds the first figure in which the app and the truth differ. */
import type { Device } from '../device/device';
import { type TrueDay, worthOf } from '../truth/ledger';
import type { Unknown } from './unknown';
import type { Measure } from './waiting';

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

type Engine = NonNullable<Device['app']['QZ']['engine']>;
type View = Pick<ReturnType<Engine['views']>[number], 'a' | 'usd' | 'flow' | 'pnl' | 'fx'>;
type Stored = NonNullable<ReturnType<Engine['get']>>['days'][number];

/** Of a price: exchanges stand a little apart, so their average is no single one's price. */
const SAME = 0.0015;
/** Of a share in a third currency: its rate is the bank's in one place and the market's in another. */
const SAME_ABROAD = 0.015;

class Comparison {
  first: Difference | null = null;

  constructor(
    private readonly day: string,
    private readonly measure: Measure,
  ) {}

  /** `scale`: what the figure is a part of, where it may be near nothing itself. */
  figure(figure: string, app: number | null | undefined, truth: number, same = SAME, scale = Math.abs(truth)): void {
    if (Math.abs((app ?? 0) - truth) <= same * scale + 1e-9 || this.first) return;
    if (!this.measure.counts(figure)) return;
    this.first = { day: this.day, figure, app, truth };
  }
}

/** The day with the app's own price where it says that it doesn't know the true one yet. */
function asFarAsKnown(day: TrueDay, view: View, stored: Stored | undefined, unknown: Unknown): TrueDay {
  const prices = { ...day.prices };
  for (const asset of Object.keys(prices)) {
    const known = !stored || (stored.assets?.[asset]?.p && !stored.awaits?.includes(asset));
    if (asset !== 'USDT' && !known && unknown.mayBe(`${asset} ${day.day}`)) prices[asset] = view.a?.[asset]?.p ?? 0;
  }
  return { ...day, prices, worth: worthOf(day.units, prices) };
}

function holdings(found: Comparison, view: View, { units, prices }: TrueDay): void {
  for (const [asset, held] of Object.entries(units)) {
    const told = view.a?.[asset];
    found.figure(`units of ${asset}`, told?.q, held, 1e-6, Math.abs(held) + 1);
    if (Math.abs(held) > 1e-6)
      found.figure(`price of ${asset}`, told?.p, prices[asset] ?? 0, asset === 'SHEL' ? SAME_ABROAD : SAME);
  }
}

export class Comparer {
  constructor(
    private readonly measure: Measure,
    private readonly unknown: Unknown,
  ) {}

  /** Closed days, then today. A day that isn't closed counts with the next one. */
  first(engine: Engine, live: View | null, days: readonly TrueDay[]): Difference | null {
    const views = new Map<string, View | null>(engine.views().map((view) => [view.d, view]));
    const stored = new Map(engine.get()?.days.map((record) => [record.d, record]));
    const today = days.at(-1)?.day ?? '';
    views.set(today, live);
    let before: TrueDay | null = null;
    let money = 0;
    for (const one of days) {
      const view = views.get(one.day);
      if (before) money += one.money;
      if (!view) {
        if (this.mayBeOpen(one.day) && one.day !== today) continue;
        return { day: one.day, figure: 'the day itself', app: 'missing', truth: 'known' };
      }
      const day = one.day === today ? one : asFarAsKnown(one, view, stored.get(one.day), this.unknown);
      const found = new Comparison(day.day, this.measure);
      this.compare(found, view, day, before, money);
      if (found.first) return found.first;
      before = day;
      money = 0;
    }
    return null;
  }

  private mayBeOpen(day: string): boolean {
    return !this.measure.holds(57) || this.unknown.mayBe(day);
  }

  private compare(found: Comparison, view: View, day: TrueDay, before: TrueDay | null, money: number): void {
    const abroad = Math.abs((day.units['SHEL'] ?? 0) * (day.prices['SHEL'] ?? 0));
    const scale = Math.max(day.worth, before?.worth ?? 0, Math.abs(money)) + 10 * abroad;
    holdings(found, view, day);
    found.figure('worth', view.usd, day.worth, SAME, scale);
    if (this.measure.holds(57) && (view.fx || !this.unknown.mayBe(`roubles ${day.day}`)))
      found.figure('roubles for a dollar', view.fx, day.roubles);
    if (!before) return;
    found.figure('money brought in', view.flow, money, SAME, scale);
    found.figure('income', view.pnl, day.worth - before.worth - money, SAME, scale);
  }
}
