/** Finds the first figure in which the app and the truth differ. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import { type Counted, counted, moneyOf, type View } from './counted';
import type { Unknown } from './unknown';
import type { Measure } from './waiting';

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

/** Of a price: exchanges stand a little apart, so their average is no single one's price. */
const SAME = 0.0015;
/** Of a share in a third currency: its rate is the bank's in one place and the market's in another. */
const SAME_ABROAD = 0.015;

/** Of a price of now: it may be some seconds old. */
const SAME_NOW = 0.005;

class Comparison {
  first: Difference | null = null;

  constructor(
    private readonly day: string,
    private readonly measure: Measure,
    readonly same: number,
  ) {}

  /** `scale`: what the figure is a part of, where it may be near nothing itself. */
  figure(
    figure: string,
    app: number | null | undefined,
    truth: number,
    same = this.same,
    scale = Math.abs(truth),
  ): void {
    if (Math.abs((app ?? 0) - truth) <= same * scale + 1e-9 || this.first) return;
    if (!this.measure.counts(figure)) return;
    this.first = { day: this.day, figure, app, truth };
  }
}

function holdings(found: Comparison, view: View, { units, prices }: Counted): void {
  for (const [asset, held] of Object.entries(units)) {
    const told = view.a?.[asset];
    found.figure(`units of ${asset}`, told?.q, held, 1e-6, Math.abs(held) + 1);
    if (Math.abs(held) > 1e-6)
      found.figure(`price of ${asset}`, told?.p, prices[asset] ?? 0, asset === 'SHEL' ? SAME_ABROAD : found.same);
  }
}

export class Comparer {
  constructor(
    private readonly measure: Measure,
    private readonly unknown: Unknown,
  ) {}

  /** Closed days, then today. A day that isn't closed counts with the next one. */
  first({ QZ: { cloud, engine, app }, asked }: Device['app'], days: readonly TrueDay[]): Difference | null {
    const today = days.at(-1)?.day ?? '';
    if (cloud?.status().conflict) asked.push('Which data shall stay?');
    if (asked[0]) return { day: today, figure: 'a question', app: asked[0], truth: 'nothing to ask' };
    if (!engine) throw new Error('The app has no diary');
    const views = new Map<string, View | null>(engine.views().map((view) => [view.d, view]));
    const stored = new Map(engine.get()?.days.map((record) => [record.d, record]));
    views.set(today, app?.live ?? null);
    let before: Counted | null = null;
    let money = 0;
    for (const one of days) {
      const view = views.get(one.day);
      if (!view) {
        if (one.day === today || !this.mayBeOpen(one.day))
          return { day: one.day, figure: 'the day itself', app: 'missing', truth: 'known' };
        if (before) money += moneyOf(one);
        continue;
      }
      const day = counted(one, view, stored.get(one.day), this.unknown);
      if (before) money += day.money;
      const found = new Comparison(day.day, this.measure, day.day === today ? SAME_NOW : SAME);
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

  private compare(found: Comparison, view: View, day: Counted, before: Counted | null, money: number): void {
    const abroad = Math.abs((day.units['SHEL'] ?? 0) * (day.prices['SHEL'] ?? 0));
    const scale = Math.max(day.worth, before?.worth ?? 0, Math.abs(money)) + 10 * abroad;
    holdings(found, view, day);
    found.figure('worth', view.usd, day.worth, found.same, scale);
    if (this.measure.holds(57))
      found.figure(found.same === SAME_NOW ? 'roubles now' : 'roubles for a dollar', view.fx, day.roubles);
    if (!before) return;
    found.figure('money brought in', view.flow, money, found.same, scale);
    found.figure('income', view.pnl, day.worth - before.worth - money, found.same, scale);
  }
}
